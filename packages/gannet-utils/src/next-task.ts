const { setImmediate } = globalThis as { setImmediate?: (callback: () => void) => void };

/** Lets everything that waits have its turn. A timer would take 4 ms each time, and up to a second in a hidden window. */
export function nextTask(): Promise<void> {
	return new Promise(resolve => {
		if (setImmediate) return setImmediate(resolve);
		const { port1, port2 } = new MessageChannel();
		port1.addEventListener('message', () => {
			port1.close();
			resolve();
		});
		port1.start();
		port2.postMessage(null);
	});
}
