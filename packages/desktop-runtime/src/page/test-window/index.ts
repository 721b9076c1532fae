// The windows of the program that the runtime's own tests drive.
import { bootRecord } from '@gannet/desktop-runtime';
import {
	getPathForFile,
	openWindow,
	protectWindow,
	runEditCommand,
	showOpenDialog,
	showSaveDialog,
	writeClipboard,
} from '@gannet/desktop-runtime/page';
import { remote, windowEndpoint } from '@gannet/ferrule-ipc';
import { type TestGlobals, testServiceName } from '../../test-service';

await openWindow(async host => {
	const service = remote(host, testServiceName);
	const globals: TestGlobals = {
		service,
		protectWindow,
		writeClipboard,
		runEditCommand,
		showOpenDialog,
		showSaveDialog,
		getBootRecord: () => bootRecord,
		getWindowId: async () => windowEndpoint?.invoke('window-id'),
		getChosenPath: () => getPathForFile(document.querySelector<HTMLInputElement>('[type=file]')?.files?.[0] as File),
		// Tells whether a small call gets through while a large stream arrives: `order` begins
		// with 'small' if the echo is answered before the stream has been read to its end.
		async streamAndCall(megabytes) {
			const order: string[] = [];
			let received = 0;
			for await (const piece of await service.stream(megabytes)) {
				// Not awaited, as that would hold up the reading. Once bytes are counted, no
				// further echo is sent.
				if (received === 0) void service.echo(new Uint8Array(1)).then(() => order.push('small'));
				received += piece.length;
			}
			order.push('large');
			return { order, received };
		},
	};
	Object.assign(globalThis, globals);
	// Set after the globals, so that whoever waits for this mark finds them there.
	document.body.dataset.ready = 'true';
});
