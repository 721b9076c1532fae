const customInspect: unique symbol = Symbol.for('nodejs.util.inspect.custom');

/** Prints a value that stands inside another. */
export type Print = (value: unknown, options?: unknown) => string;

/**
 * What the classes of BSON values share. Values are compared by structure everywhere, so all that a value is stands in
 * own plain fields, the type's name among them: no private fields, nothing derived kept.
 */
export abstract class BSONValue {
	abstract readonly _bsontype: string;

	/** The code that makes this value. The arguments are those of the runtime's inspection hook. */
	abstract inspect(depth?: number, options?: unknown, print?: Print): string;

	/** What `JSON.stringify` writes: relaxed Extended JSON. */
	abstract toJSON(): unknown;

	toString(): string {
		return this.inspect().replace(/^new /, '');
	}

	[customInspect](depth: number, options: unknown, print: Print): string {
		return this.inspect(depth, options, print);
	}
}

export const printPlainly: Print = value => (value instanceof BSONValue ? value.inspect() : JSON.stringify(value));
