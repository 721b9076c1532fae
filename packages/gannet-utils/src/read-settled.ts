/**
 * For lists that change while they are fetched: reads again until nothing has changed in the meantime. `countChanges`
 * tells how many changes there have been so far.
 */
export async function readSettled<T>(countChanges: () => number, read: () => Promise<T>): Promise<T> {
	for (;;) {
		const changes = countChanges();
		const result = await read();
		if (countChanges() === changes) return result;
	}
}
