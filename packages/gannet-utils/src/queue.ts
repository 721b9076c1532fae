/** Gives a function that runs tasks one after the other, in the order in which it gets them, also after one that failed. */
export function createQueue(): <Result>(task: () => Result | Promise<Result>) => Promise<Result> {
	let last: Promise<unknown> = Promise.resolve();
	return task => {
		const result = last.then(task);
		last = result.catch(() => {});
		return result;
	};
}
