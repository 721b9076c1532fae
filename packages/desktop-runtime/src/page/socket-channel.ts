import type { Channel } from '@gannet/ferrule-ipc';

/** A channel to a process of the program; what is sent before it is open waits. */
export function createSocketChannel(path: string): Channel {
	const socket = new WebSocket(path);
	socket.binaryType = 'arraybuffer';
	const unsent: (string | Uint8Array<ArrayBuffer>)[] = [];
	socket.addEventListener('open', () => {
		for (const message of unsent.splice(0)) socket.send(message);
	});
	return {
		send(message) {
			if (socket.readyState === WebSocket.CONNECTING) unsent.push(message as string | Uint8Array<ArrayBuffer>);
			else socket.send(message as string | Uint8Array<ArrayBuffer>);
		},
		onMessage: listener =>
			socket.addEventListener('message', ({ data }) =>
				listener(typeof data === 'string' ? data : new Uint8Array(data)),
			),
		onClosed: listener => socket.addEventListener('close', listener),
	};
}
