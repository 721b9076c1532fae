import { Binary, Code } from '@gannet/bson';

/** A random choice of the values offered, each with the same chance, that never outgrows its capacity. */
export class Sample {
	readonly values: unknown[] = [];
	/** What tells texts that were cut from others with the same beginning, by their places. */
	cutTexts?: Record<number, string>;
	#offered = 0;
	readonly #capacity: number;

	constructor(capacity: number) {
		this.#capacity = capacity;
	}

	/** Longer texts and binaries are cut before they are kept. */
	offer(value: unknown, lengthLimit: number): void {
		this.#offered++;
		const { length } = this.values;
		const place = length < this.#capacity ? length : Math.floor(Math.random() * this.#offered);
		if (place >= this.#capacity) return;
		const kept = shorten(value, lengthLimit);
		this.values[place] = kept;
		if (typeof value === 'string' && kept !== value) {
			this.cutTexts ??= {};
			this.cutTexts[place] = markOf(value);
		} else if (this.cutTexts) {
			delete this.cutTexts[place];
		}
	}
}

function shorten(value: unknown, limit: number): unknown {
	if (typeof value === 'string') return shortenText(value, limit);
	if (value instanceof Binary && value.bytes.length > limit)
		return new Binary(value.bytes.slice(0, Math.max(0, limit)), value.subtype);
	if (value instanceof Code && !value.scope && value.code.length > limit)
		return new Code(shortenText(value.code, limit));
	return value;
}

/** Leaves no half of a character at the end. */
export function shortenText(text: string, limit: number): string {
	return text.length > limit ? text.slice(0, Math.max(0, limit)).replace(/[\ud800-\udbff]$/, '') : text;
}

/** Length and two sums over the whole text: two texts of one sample will hardly ever share them. */
export function markOf(text: string): string {
	let first = 17;
	let second = 23;
	for (let index = 0; index < text.length; index++) {
		const unit = text.charCodeAt(index);
		first = (Math.imul(first, 31) + unit) | 0;
		second = (Math.imul(second, 65_599) + unit) | 0;
	}
	return `${text.length}/${first}/${second}`;
}
