/** Gives its items back smallest first, without ever sorting them all. */
export class Heap<T> {
	/**
	 * A binary tree laid out by index: the children of i stand at 2i + 1 and 2i + 2. No item has a
	 * greater key than its children, so the smallest is at 0.
	 */
	readonly #items: T[] = [];

	constructor(private readonly keyOf: (item: T) => number) {}

	get size(): number {
		return this.#items.length;
	}

	push(item: T): void {
		let index = this.#items.length;
		while (index > 0) {
			const above = (index - 1) >> 1;
			if (this.keyOf(this.#items[above] as T) <= this.keyOf(item)) break;
			this.#items[index] = this.#items[above] as T;
			index = above;
		}
		this.#items[index] = item;
	}

	/** Only for a heap that isn't empty. */
	pop(): T {
		const smallest = this.#items[0] as T;
		const last = this.#items.pop() as T;
		const { length } = this.#items;
		// The only item was first and last at once and is off the array already; going on would
		// put it back.
		if (length === 0) return smallest;
		let index = 0;
		for (let below = 1; below < length; below = 2 * index + 1) {
			// The smaller child has to move up, or it would end below a greater sibling.
			if (below + 1 < length && this.#isBefore(below + 1, below)) below++;
			if (this.keyOf(last) <= this.keyOf(this.#items[below] as T)) break;
			this.#items[index] = this.#items[below] as T;
			index = below;
		}
		this.#items[index] = last;
		return smallest;
	}

	#isBefore(one: number, other: number) {
		return this.keyOf(this.#items[one] as T) < this.keyOf(this.#items[other] as T);
	}
}
