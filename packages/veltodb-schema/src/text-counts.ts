import { markOf, shortenText } from './sample';

export interface CountedText {
	/** Only the beginning of a long one. */
	text: string;
	isCut: boolean;
	count: number;
}

/** So many different texts are counted at once. */
const capacity = 300;

/** Tells which texts are frequent, and how much so: the sample of texts is too small for that. */
export class TextCounts {
	readonly #texts = new Map<string, CountedText>();

	add(value: string, lengthLimit: number): void {
		const beginning = shortenText(value, lengthLimit);
		const isCut = beginning !== value;
		// With its mark a text that was cut is longer than any whole one.
		const key = isCut ? beginning + markOf(value) : value;
		const known = this.#texts.get(key);
		if (known) {
			known.count++;
			return;
		}
		if (this.#texts.size === capacity) this.#forgetRarest();
		// Cut from the key: a part of the value would keep all of it in memory.
		this.#texts.set(key, { text: key.slice(0, beginning.length), isCut, count: 1 });
	}

	/** The most frequent first. */
	getMostFrequent(limit: number): CountedText[] {
		return [...this.#texts.values()].sort((a, b) => b.count - a.count).slice(0, limit);
	}

	/** Makes room for many at once, as a sample can consist of texts that are all different. */
	#forgetRarest(): void {
		const byCount = [...this.#texts].sort(([, a], [, b]) => a.count - b.count);
		for (const [key] of byCount.slice(0, capacity / 3)) this.#texts.delete(key);
	}
}
