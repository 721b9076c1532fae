/** What every failure of the transpilers has in common: a code that begins with E_SHELLTRANSPILERS_. */
export class ShellTranspilersError extends Error {
	readonly code: string;

	/**
	 * The kind 'Syntax' gives the name ShellTranspilersSyntaxError and the code
	 * E_SHELLTRANSPILERS_SYNTAX.
	 */
	constructor(kind: string, message: string, details: object = {}) {
		super(message);
		this.name = `ShellTranspilers${kind}Error`;
		this.code = `E_SHELLTRANSPILERS_${kind.toUpperCase()}`;
		// An Error's own `stack` isn't enumerable, so `Object.assign` would pass over it.
		if ('stack' in details) this.stack = String(details.stack);
		// Comes last, so details that hold a `name`, `code` or `message` replace what was set
		// above.
		Object.assign(this, details);
	}
}

/**
 * Makes a new class at each call, so `instanceof` tells the kinds apart while all of them remain a
 * ShellTranspilersError.
 */
const errorClass = (kind: string, defaultMessage: string) =>
	class extends ShellTranspilersError {
		constructor(message?: string, details?: object) {
			// An empty message gets the default too. Details left undefined become {} in the base
			// class, which the `in` test there needs.
			super(kind, message || defaultMessage, details);
		}
	};

/** Has the offending token as `symbol`, with its `line` (from 1) and `column` (from 0). */
export const ShellTranspilersSyntaxError = errorClass('Syntax', 'Invalid syntax');
export const ShellTranspilersTypeError = errorClass('Type', 'Unexpected type');
export const ShellTranspilersArgumentError = errorClass('Argument', 'Invalid argument');
export const ShellTranspilersRuntimeError = errorClass('Runtime', 'Generic error');
export const ShellTranspilersUnimplementedError = errorClass('Unimplemented', 'Functionality not implemented');
export const ShellTranspilersReferenceError = errorClass('Reference', 'Reference error');
export const ShellTranspilersAttributeError = errorClass('Attribute', 'Attribute error');
export const ShellTranspilersInternalError = errorClass('Internal', 'An internal error occurred');
export const ShellTranspilersRangeError = errorClass('Range', 'Value is out of range');
