import type { Document } from './document';
import { Double } from './numbers';
import { typeName } from './type-name';

/** What a record or a list held as doubles when it was read, by name or place, though the number itself is whole. */
export type WholeDoubles = Record<string | number, number>;

/** Its constructor gives the object that it was called with, so a derived class puts its private member there. */
const Attachment = class {
	constructor(object: object) {
		// biome-ignore lint/correctness/noConstructorReturn: this is what the class is for
		return object;
	}
} as new (
	object: object,
) => object;

/** A private member is seen by nobody, and much quicker than a `WeakMap`. */
class Memory extends Attachment {
	#wholeDoubles: WholeDoubles;

	constructor(object: object, wholeDoubles: WholeDoubles) {
		super(object);
		this.#wholeDoubles = wholeDoubles;
	}

	static of(object: object): WholeDoubles | undefined {
		return #wholeDoubles in object ? object.#wholeDoubles : undefined;
	}

	static set(object: object, wholeDoubles: WholeDoubles): void {
		if (#wholeDoubles in object) object.#wholeDoubles = wholeDoubles;
		else new Memory(object, wholeDoubles);
	}
}

export const wholeDoublesOf = Memory.of;

/** To a server and its validators 10.0 isn't 10, though the language has one number for both. */
export const rememberWholeDoubles = Memory.set;

/** Lets a record be written as the documents would be whose fields were copied into it. */
export function rememberSources(copy: object, sources: readonly unknown[]): void {
	const known = [copy, ...sources].map(source =>
		Object(source) === source ? wholeDoublesOf(source as object) : undefined,
	);
	if (known.some(Boolean))
		rememberWholeDoubles(copy, Object.fromEntries(known.flatMap(one => Object.entries(one ?? {}))));
}

/** A copy one level deep that is written as the document itself would be. */
export function copyDocument(document: Document): Document {
	if (typeName(document) === 'Map') return new Map(document as Map<unknown, unknown>);
	const copy = { ...document };
	rememberSources(copy, [document]);
	return copy;
}

/** A number that hasn't changed since it was read has the type that it had. */
export const asItWasRead = (wholeDoubles: WholeDoubles, name: string | number, value: unknown): unknown =>
	typeof value === 'number' && wholeDoubles[name] === value ? new Double(value) : value;
