/** Calls back for each item of a list that may be long, with pauses in which the window can answer its user. */
export async function forEachInParts<Item>(items: readonly Item[], callback: (item: Item) => void): Promise<void> {
	for (const [index, item] of items.entries()) {
		if (index % 1000 === 999) await nextTask();
		callback(item);
	}
}

/** A message to oneself comes at once, while timers wait up to a second in a window that is hidden. */
function nextTask(): Promise<void> {
	const { port1, port2 } = new MessageChannel();
	return new Promise(resolve => {
		port1.addEventListener('message', () => {
			port1.close();
			resolve();
		});
		port1.start();
		port2.postMessage(null);
	});
}
