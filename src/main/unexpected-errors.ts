import type { DesktopRuntime } from '@gannet/desktop-runtime/main';
import { dialogIcon } from '@gannet/gannet-build-settings';
import { askToQuit } from './quit';

/** Lets the user decide what an error that nobody caught means: the program goes on, or it quits. */
export function handleUnexpectedErrors(runtime: DesktopRuntime) {
	process.on('uncaughtException', error => handleUncaughtException(runtime, error));
	process.on('unhandledRejection', error => {
		console.error('handling unhandledRejection', error);
		return showUnexpectedErrorDialog(runtime, error);
	});
}

export function handleUncaughtException(runtime: DesktopRuntime, error: unknown) {
	console.error('handling uncaughtException', error);
	return showUnexpectedErrorDialog(runtime, error);
}

async function showUnexpectedErrorDialog(runtime: DesktopRuntime, thrown: unknown) {
	const { stack = '' } = thrown instanceof Error ? thrown : new Error(String(thrown));
	const ownFrames = stack
		.split('\n')
		.filter(line => !/^\s+at .*\(?node:/.test(line))
		.join('\n');
	const message = `${runtime.name} has encountered an unexpected error`;
	const detail = `${runtime.name} version ${runtime.version}\nStacktrace:\n${ownFrames}`;
	console.error(`${message}: ${detail}`);
	const { button } = await runtime.showMessageBox({
		type: 'error',
		icon: dialogIcon,
		message,
		detail,
		buttons: ['OK', process.platform === 'darwin' ? 'Copy Error' : 'Copy error'],
		cancelButton: 0,
	});
	if (button === 0) return askToQuit(runtime);
	// A failure here must not lead to the next box: without a window there is no clipboard.
	await runtime.writeClipboard(`${message}\n${ownFrames}`).catch(error => console.error(error.message));
}
