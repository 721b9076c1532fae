// A program that shows what the runtime does, and prints what happens to it. The runtime's own tests drive it.
import { setTimeout as wait } from 'node:timers/promises';
import { DesktopRuntime, type DesktopWindow } from '@gannet/desktop-runtime/main';

const runtime = new DesktopRuntime({
	name: 'Runtime Test',
	version: '1.2.3',
	browser: process.env.CHROMIUM_PATH,
});

async function ask() {
	const answer = await runtime.showMessageBox({
		type: 'warning',
		title: 'Quit Runtime Test',
		message: 'Are you sure you want to quit?',
		detail: 'Work that is under way will be lost.',
		buttons: ['Quit', 'Cancel'],
		checkbox: 'Do not ask me again',
	});
	// The prefix and the JSON on one line let a reader of the output pick out the answer.
	console.log('answer', JSON.stringify(answer));
}

/**
 * Decided once from the arguments, so every window of a run has the same size.
 */
const size = process.argv.includes('--huge') ? { width: 5000, height: 5000 } : { width: 1000, height: 700 };

/**
 * Builds a menu of its own for each window, since Reload, Close and Developer Tools concern that
 * window. New Window calls this function again.
 */
function openWindow() {
	const window = runtime.openWindow({ ...size, minWidth: 600, minHeight: 400 });
	// Gives a click handler that reads the level only when clicked, so steps add up: from 0, two
	// clicks on Zoom In lead to 1.
	const zoom = (step: number) => () => runtime.setZoomLevel(runtime.zoomLevel + step);
	// The item that is disabled prints a line if its handler runs all the same, which makes a
	// wrongly accepted click visible in the output.
	window.setMenu([
		{
			label: '&File',
			submenu: [
				{ label: '&New Window', accelerator: 'CmdOrCtrl+N', click: openWindow },
				{ label: '&Ask', accelerator: 'CmdOrCtrl+K', click: ask },
				{ type: 'separator' },
				{ label: 'Reload', click: () => window.reload() },
				{ label: 'Close', role: 'close' },
				{ label: 'E&xit', accelerator: 'CmdOrCtrl+Q', click: () => runtime.quit() },
			],
		},
		{
			label: 'Edit',
			submenu: [
				{ label: 'Undo', accelerator: 'Command+Z', role: 'undo' },
				{ label: 'Cut', accelerator: 'Command+X', role: 'cut' },
				{ label: 'Paste', accelerator: 'Command+V', role: 'paste' },
				{ label: 'Select All', accelerator: 'Command+A', role: 'selectAll' },
				{ label: 'Not Now', accelerator: 'CmdOrCtrl+J', enabled: false, click: () => console.log('disabled item') },
			],
		},
		{
			label: '&View',
			submenu: [
				{ label: 'Zoom In', accelerator: 'CmdOrCtrl+=', click: zoom(0.5) },
				{ label: 'Zoom Out', accelerator: 'CmdOrCtrl+-', click: zoom(-0.5) },
				{ label: 'Light', click: () => runtime.setThemeSource('light') },
				{ label: 'Developer Tools', click: () => window.toggleDevTools() },
			],
		},
	]);
	report(window);
}

function report(window: DesktopWindow) {
	window.on('closed', () => console.log('closed', window.id));
	// Registered again for each window under the same name. That changes nothing in the answer,
	// because the handler uses the id that comes with the call and not the window of this closure.
	runtime.endpoint.handle('window-id', ({ windowId }) => windowId);
}

runtime.on('quit-requested', () => console.log('quit-requested', runtime.windows.length));
runtime.on('all-closed', () => {
	console.log('all-closed');
	void runtime.quit();
});
/**
 * Work that outlasts the windows: "work done" is printed only once the message box has settled,
 * though no window may be left to show it.
 */
async function finish() {
	await wait(100);
	await runtime.showMessageBox({ message: 'Nobody can be asked any more' });
	console.log('work done');
}
runtime.on('will-quit', ({ waitFor }) => {
	console.log('will-quit');
	// The work starts at once, and its promise is handed over while the event is still being
	// handled.
	waitFor(finish());
});

// Set before the browser starts and before any window loads, as the page server reads the hosts
// for each document's policy.
runtime.outsideAccess = {
	hosts: ['service.example'],
	// Echoes what arrived, so that a page can check it: a GET without the header gives its method,
	// its address, null and an empty text. The header x-question makes a browser send OPTIONS
	// first, which gets the same permissions without a body.
	async answer(request) {
		const { method, url } = request;
		const headers = { 'access-control-allow-origin': '*', 'access-control-allow-headers': 'x-question, content-type' };
		if (method === 'OPTIONS') return new Response(null, { headers });
		return Response.json([method, url, request.headers.get('x-question'), await request.text()], { headers });
	},
};
await runtime.startBrowser();
await wait(500); // as long as a program needs to find out what to show
void runtime.setThemeSource('dark');
// No window exists yet at this point, and the first one opens only after the answer.
if (process.argv.includes('--ask-first')) await ask();
openWindow();
