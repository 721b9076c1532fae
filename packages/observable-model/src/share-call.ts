const running = new WeakMap<object, Map<string, Promise<unknown>>>();

/** While a call of a method runs, further calls of it on the same object get its result, whatever they ask for. */
export function shareCall<T>(owner: object, method: string, run: () => Promise<T>): Promise<T> {
	const calls = running.get(owner) ?? new Map<string, Promise<unknown>>();
	running.set(owner, calls);
	let call = calls.get(method) as Promise<T> | undefined;
	if (!call) {
		call = run().finally(() => calls.delete(method));
		calls.set(method, call);
	}
	return call;
}
