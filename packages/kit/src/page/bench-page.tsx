import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { PalisadeProvider } from './foundation/provider';

/** Draws at once, for benchmarks. */
export function drawOnPage(node: ReactNode) {
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	flushSync(() => root.render(<PalisadeProvider>{node}</PalisadeProvider>));
	return {
		place,
		remove() {
			root.unmount();
			place.remove();
		},
	};
}

/** The same elements with the same attributes, made by hand: what benchmarks measure the kit beside. */
export function plainCopy(element: Element): Element {
	const twin = document.createElementNS(element.namespaceURI, element.tagName.toLowerCase());
	for (const { name, value } of element.attributes) twin.setAttribute(name, value);
	for (const child of element.childNodes) {
		twin.append(child instanceof Element ? plainCopy(child) : document.createTextNode(child.textContent ?? ''));
	}
	return twin;
}
