import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { describeError } from '@gannet/gannet-utils';

/** The main process records what nobody in this window has caught. The window goes on. */
export function forwardErrors(endpoint: WindowEndpoint): void {
	const forward = (channel: string, event: Event, thrown: unknown) => {
		event.preventDefault();
		endpoint.callQuiet(channel, describeError(thrown));
	};
	addEventListener('error', event => {
		// The browser's notice that it draws the rest in the next frame. No error comes with it.
		if (event.message.startsWith('ResizeObserver loop')) return event.preventDefault();
		forward('gannet:error:fatal', event, event.error ?? event.message);
	});
	addEventListener('unhandledrejection', event => forward('gannet:rejection:fatal', event, event.reason));
}
