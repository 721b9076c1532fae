import createDebug from 'debug';

const debug = createDebug('veltodb-gannet:desktop-runtime');

/**
 * Keeps the page where it is: it shows the program, not the web. Addresses outside go to the system's own programs, and
 * what a browser offers for web pages is off.
 */
export function stayOnPage(openExternal: (url: string) => void) {
	window.open = url => {
		if (url) openExternal(new URL(url, location.href).href);
		return null;
	};
	const followLink = (event: MouseEvent) => {
		const link = event.composedPath().find(target => target instanceof HTMLAnchorElement);
		if (event.defaultPrevented || !link?.href || link.hasAttribute('download')) return;
		if (link.origin === location.origin && event.type === 'click') return; // stays in the page, or is stopped below
		event.preventDefault();
		if (link.origin !== location.origin && event.button < 2) openExternal(link.href);
	};
	addEventListener('click', followLink);
	addEventListener('auxclick', followLink);
	navigation.addEventListener('navigate', event => {
		const { sameDocument, url } = event.destination;
		if (sameDocument || event.navigationType === 'reload' || event.downloadRequest !== null || !event.cancelable)
			return;
		event.preventDefault();
		debug(`Blocked navigation to url ${url}`);
	});

	// A file that is dropped where nothing takes it would replace the page.
	for (const type of ['dragover', 'drop'] as const) addEventListener(type, event => event.preventDefault());
	addEventListener('contextmenu', event => event.preventDefault());
	addEventListener('wheel', event => event.ctrlKey && event.preventDefault(), { passive: false });
}
