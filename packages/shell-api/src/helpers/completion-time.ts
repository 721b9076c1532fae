const completionTimeMS = 200;

/** Completion can't wait long: it gets what is found in time, or else what is known from before. */
export async function inCompletionTime<T>(fresh: Promise<T>, getKnown: () => T): Promise<T> {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const known = new Promise<T>(resolve => {
		timer = setTimeout(() => resolve(getKnown()), completionTimeMS);
		Object(timer).unref?.(); // in Node, where a timer would keep the process alive
	});
	try {
		return await Promise.race([fresh, known]);
	} finally {
		clearTimeout(timer);
	}
}
