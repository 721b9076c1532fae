/** Items that arrive one by one and are read by one reader, who tells when it takes one and when it leaves early. */
export interface ItemQueue {
	items: AsyncIterable<unknown>;
	push(item: unknown): void;
	end(): void;
	fail(error: unknown): void;
}

export function createItemQueue(onTaken: () => void, onLeft: () => void): ItemQueue {
	const waiting: unknown[] = [];
	let ending: { error?: unknown } | undefined;
	let wake = () => {};

	async function* read() {
		try {
			while (true) {
				if (waiting.length) {
					onTaken();
					yield waiting.shift();
				} else if (!ending) {
					await new Promise<void>(resolve => {
						wake = resolve;
					});
				} else if ('error' in ending) {
					throw ending.error;
				} else {
					return;
				}
			}
		} finally {
			if (!ending) onLeft();
		}
	}

	const close = (how: { error?: unknown }) => {
		ending = how;
		wake();
	};
	return {
		items: read(),
		push(item) {
			waiting.push(item);
			wake();
		},
		end: () => close({}),
		fail: error => close({ error }),
	};
}
