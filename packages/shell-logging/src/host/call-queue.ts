/** Keeps items back until it is decided whether they are wanted. */
export class CallQueue<T> {
	#state: 'paused' | 'enabled' | 'disabled' = 'paused';
	#items: T[] = [];

	constructor(private readonly apply: (item: T) => void) {}

	getState() {
		return this.#state;
	}

	push(item: T): void {
		// A disabled queue matches neither branch and drops the item.
		if (this.#state === 'enabled') this.apply(item);
		else if (this.#state === 'paused') this.#items.push(item);
	}

	enable(): void {
		this.#state = 'enabled';
		// The list is emptied before the first item is applied, so enabling again can't repeat
		// any.
		for (const item of this.#items.splice(0)) this.apply(item);
	}

	disable(): void {
		this.#state = 'disabled';
		this.#items = [];
	}

	pause(): void {
		this.#state = 'paused';
	}
}
