/** Counts flat records; those with the same fields count as one, whatever their order. */
export class MultiSet<T extends Record<string, unknown>> {
	readonly #counts = new Map<string, number>();

	add(record: T): void {
		const key = JSON.stringify(Object.entries(record).sort());
		this.#counts.set(key, (this.#counts.get(key) ?? 0) + 1);
	}

	clear(): void {
		this.#counts.clear();
	}

	*[Symbol.iterator](): Generator<[record: T, count: number]> {
		for (const [key, count] of this.#counts) yield [Object.fromEntries(JSON.parse(key)) as T, count];
	}
}
