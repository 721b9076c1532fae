/** One end of an ordered connection between two processes. */
export interface Channel {
	send(message: string | Uint8Array): void;
	onMessage(listener: (message: string | Uint8Array) => void): void;
	onClosed(listener: () => void): void;
}

/** Both ends of a channel inside one process, and the function that closes it. */
export function createChannelPair(): { ends: [Channel, Channel]; close(): void } {
	const closeListeners: (() => void)[] = [];
	let open = true;
	const messageListeners: ((message: string | Uint8Array) => void)[][] = [[], []];
	const createEnd = (own: number): Channel => ({
		send: message =>
			queueMicrotask(() => {
				if (open) for (const listener of messageListeners[1 - own] ?? []) listener(message);
			}),
		onMessage: listener => void messageListeners[own]?.push(listener),
		onClosed: listener => void closeListeners.push(listener),
	});
	return {
		ends: [createEnd(0), createEnd(1)],
		close() {
			open = false;
			for (const listener of closeListeners.splice(0)) listener();
		},
	};
}
