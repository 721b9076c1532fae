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

/** The text of what a function gives. Scripts throw anything, also what fails when it is read. */
export function readText(read: () => unknown): string {
	try {
		return String(read());
	} catch {
		return '';
	}
}

/** `carry` gives the form in which a field's value is sent. It fails for one that can't be, and the field is left out. */
export function toErrorRecord(error: Error, carry: (value: unknown) => unknown): ErrorRecord {
	let prototype = Object.getPrototypeOf(error);
	while (prototype && !names.has(prototype)) prototype = Object.getPrototypeOf(prototype);
	const fields: ErrorRecord['fields'] = [];
	for (const name of Object.getOwnPropertyNames(error)) {
		if (['name', 'message', 'stack'].includes(name)) continue;
		try {
			fields.push([name, carry(error[name as keyof Error])]);
		} catch {
			// such as a function
		}
	}
	return {
		class: names.get(prototype),
		name: readText(() => error.name),
		message: readText(() => error.message),
		stack: readText(() => error.stack ?? ''),
		fields,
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
