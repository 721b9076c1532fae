import { standardGlobals } from './standard-globals';
import { waitingMethods } from './waiting-methods';

export const AsyncRewriterErrors = {
	SyntheticPromiseInAlwaysSyncContext: 'ASYNC-10012',
	SyntheticAsyncIterableInAlwaysSyncContext: 'ASYNC-10013',
} as const;

/** Begins every function body, so that the user's text of the function survives: servers and users get to see that. */
export const sourceMarker = (source: string) => `<async_rewriter>${encodeURIComponent(source)}</>`;

/**
 * What rewritten code calls.
 *
 * Answers of the database come as promises with a mark, "synthetic" ones; nothing else is waited for. Only promises are
 * asked for it: other objects may be proxies, which would run the user's code.
 */
const support = `
	const syntheticPromise = Symbol.for('@@veltosh.syntheticPromise');
	const syntheticIterable = Symbol.for('@@veltosh.syntheticAsyncIterable');
	const uncatchable = Symbol.for('@@veltosh.uncatchable');
	const types = globalThis.process?.getBuiltinModule?.('node:util').types;
	const { isPromise, isProxy } = types ?? { isPromise: () => true, isProxy: () => false };

	const isSynthetic = value =>
		typeof value === 'object' && value !== null && isPromise(value) && value[syntheticPromise];
	const isCursor = value =>
		typeof value === 'object' && value !== null && !isProxy(value) && value[syntheticIterable];
	const mark = promise => Object.defineProperty(promise, syntheticPromise, { value: true });

	/** What a function gives that goes on asynchronously. A constructor gives its instance. */
	const later = (promise, instance) =>
		mark(instance ? promise.then(value => (Object(value) === value ? value : instance)) : promise);

	function refuse(value, excerpt, isIterated) {
		if (isSynthetic(value)) {
			value.catch(() => {});
			throw new VeltoshAsyncWriterError(
				'Result of expression "' + excerpt + '" cannot be used in this context',
				'SyntheticPromiseInAlwaysSyncContext'
			);
		}
		if (isIterated && isCursor(value))
			throw new VeltoshAsyncWriterError(
				'Result of expression "' + excerpt + '" cannot be iterated in this context',
				'SyntheticAsyncIterableInAlwaysSyncContext'
			);
		return value;
	}
	/** The language calls the function, and wouldn't wait for its answer. */
	const refusing = callback =>
		function (...args) {
			return refuse(callback.apply(this, args), callback);
		};

	/**
	 * What the language asks of values, without waiting for them. An iterator would go on for ever if its steps came later, and
	 * a text would hold "[object Promise]".
	 */
	Object.defineProperties(Promise.prototype, {
		done: {
			get() {
				refuse(this, 'next()');
			},
			set(value) {
				Object.defineProperty(this, 'done', { value, writable: true, enumerable: true, configurable: true });
			},
			configurable: true,
		},
		toString: {
			value() {
				return Object.prototype.toString.call(refuse(this, 'toString()'));
			},
			writable: true,
			configurable: true,
		},
		toJSON: {
			value() {
				return refuse(this, 'toJSON()');
			},
			writable: true,
			configurable: true,
		},
	});

	/** The engine quotes code in its messages. This puts the user's own in its place. Methods behind \`?.\` run by \`call\`. */
	function readable(error) {
		if (Object.prototype.toString.call(error) === '[object Error]' && String(error.message).includes('\\ufeff'))
			error.message = error.message.replace(
				/\\(\\s*"\\ufeff(.+?)\\ufeff"\\s*,(?:[^(]|\\([^)]*\\))*\\)(?:\\.call(?= is not a function))?/gs,
				(quoted, excerpt) => excerpt
			);
		return error;
	}
	function caught(error) {
		if (error && error[uncatchable]) throw error;
		return readable(error);
	}

	/** Documents know more than their fields say. Whoever runs the scripts may hand that on to copies. */
	function copied(copy, ...sources) {
		globalThis[Symbol.for('@@veltosh.copied')]?.(copy, sources);
		return copy;
	}

	const interruptions = () => globalThis[Symbol.for('@@veltosh.interruptions')];
	function goOn(value, start) {
		if (interruptions() === start) return value;
		throw Object.assign(new Error('execution was interrupted'), { [uncatchable]: true });
	}

	function replaceGlobal(name, value) {
		if (value === globalThis[name]) return value;
		throw new TypeError('"' + name + '" can\\'t be replaced: the shell needs it itself');
	}

	function loop(value) {
		if (!isCursor(value)) return { items: value, waits: false };
		const iterator = value[Symbol.asyncIterator]();
		let isOpen = false;
		const next = async () => {
			isOpen = false;
			const result = await iterator.next();
			isOpen = !result.done;
			return result;
		};
		return {
			waits: true,
			items: { [Symbol.iterator]: () => ({ next: () => ({ done: false, value: next() }) }) },
			async close() {
				try {
					if (isOpen && iterator.return) await iterator.return();
				} catch {}
			},
		};
	}
`;

/**
 * Defines what rewritten code needs, and the error that it throws; lets functions show the text that the user wrote, and
 * keeps what the shell itself needs. It may run several times in one place.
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
})();
globalThis[Symbol.for('@@veltosh.support')] = (() => {
	'use strict';
	${support}
	${waitingMethods}
	return {
		...{ isSynthetic, later, refuse, readable, caught, uncatchable, interruptions, goOn, replaceGlobal },
		...{ loop, receiver, copied },
	};
})();
for (const name of ${JSON.stringify([...standardGlobals])})
	if (name in globalThis)
		Object.defineProperty(globalThis, name, { value: globalThis[name], writable: false, configurable: false });
`;
