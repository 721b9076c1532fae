export const AsyncRewriterErrors = {
	SyntheticPromiseInAlwaysSyncContext: 'ASYNC-10012',
	SyntheticAsyncIterableInAlwaysSyncContext: 'ASYNC-10013',
} as const;

/** Begins every function body, so that the user's text of the function survives: servers and users get to see that. */
export const sourceMarker = (source: string) => `<async_rewriter>${encodeURIComponent(source)}</>`;

/**
 * Defines the error of rewritten code, and lets functions show the text that the user wrote. It may run several times in
 * one place.
 */
export const runtimeSupportCode = `
var VeltoshAsyncWriterError = class VeltoshAsyncWriterError extends Error {
	constructor(message, codeIdentifier) {
		const code = (${JSON.stringify(AsyncRewriterErrors)})[codeIdentifier];
		super('[' + code + '] ' + message);
		this.code = code;
	}
	get name() {
		return 'VeltoshAsyncWriterError';
	}
};
(() => {
	const print = Function.prototype.toString;
	const marker = /"<async_rewriter>(.*?)<\\/>"/;
	const isClass = /^class\\b(?!\\s*\\()/;
	const { toString } = {
		toString() {
			const text = print.call(this);
			const source = isClass.test(text) ? null : marker.exec(text);
			return source ? decodeURIComponent(source[1]) : text;
		},
	};
	if (!print.call(print).includes('async_rewriter'))
		Object.defineProperty(Function.prototype, 'toString', { value: toString, writable: true, configurable: true });
})()`;
