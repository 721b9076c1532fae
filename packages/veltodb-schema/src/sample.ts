/** A random choice of the values offered, each with the same chance, that never outgrows its capacity. */
export class Sample {
	readonly values: unknown[] = [];
	#offered = 0;
	readonly #capacity: number;

	constructor(capacity: number) {
		this.#capacity = capacity;
	}

	offer(value: unknown): void {
		this.#offered++;
		if (this.values.length < this.#capacity) {
			this.values.push(value);
			return;
		}
		const place = Math.floor(Math.random() * this.#offered);
		if (place < this.#capacity) this.values[place] = value;
	}
}
