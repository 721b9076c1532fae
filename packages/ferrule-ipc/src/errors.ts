type ErrorClass = { prototype: Error };

const classes = new Map<string, ErrorClass>();
const names = new Map<unknown, string>();

/**
 * Lets errors of these classes arrive as what they are, wherever the same classes are registered under the same names.
 * Error classes are registered by the module that declares them.
 */
export function registerErrorClasses(record: Record<string, ErrorClass>) {
	for (const [name, errorClass] of Object.entries(record)) {
		classes.set(name, errorClass);
		names.set(errorClass.prototype, name);
	}
}

registerErrorClasses({ TypeError, RangeError, SyntaxError });

/** What of an error crosses between processes. */
export interface ErrorRecord {
	/** The nearest registered class; none for a plain error. */
	class?: string;
	name: string;
	message: string;
	stack?: string;
	/** The error's other own properties. */
	fields: [name: string, value: unknown][];
}

export function toErrorRecord(error: Error, isSendable: (value: unknown) => boolean): ErrorRecord {
	let prototype = Object.getPrototypeOf(error);
	while (prototype && !names.has(prototype)) prototype = Object.getPrototypeOf(prototype);
	return {
		class: names.get(prototype),
		name: String(error.name),
		message: String(error.message),
		stack: error.stack,
		fields: Object.getOwnPropertyNames(error)
			.filter(name => !['name', 'message', 'stack'].includes(name))
			.map((name): [string, unknown] => [name, error[name as keyof Error]])
			.filter(([, value]) => isSendable(value)),
	};
}

export function fromErrorRecord(record: ErrorRecord): Error {
	const error = new Error(record.message);
	const errorClass = classes.get(record.class ?? '');
	if (errorClass) Object.setPrototypeOf(error, errorClass.prototype);
	const define = (name: string, value: unknown, enumerable: boolean) =>
		Object.defineProperty(error, name, { value, enumerable, configurable: true, writable: true });
	if (error.name !== record.name) define('name', record.name, false);
	define('stack', record.stack, false);
	for (const [name, value] of record.fields) define(name, value, name !== 'cause');
	return error;
}
