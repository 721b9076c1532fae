/** Colours and type that the runtime's own elements share. They follow the page's colour scheme. */
const commonStyles = `
	:host { color-scheme: light dark; font: 13px/1.4 system-ui, sans-serif; }
	* { box-sizing: border-box; }
	dialog {
		padding: 24px;
		border: 1px solid light-dark(#c1c7c6, #3d4f58);
		border-radius: 12px;
		background: light-dark(#ffffff, #112733);
		color: light-dark(#001e2b, #e8edeb);
		box-shadow: 0 8px 24px rgb(0 0 0 / 30%);
	}
	dialog::backdrop { background: var(--backdrop, rgb(0 30 43 / 50%)); }
	button {
		padding: 6px 12px;
		border: 1px solid #889397;
		border-radius: 6px;
		background: light-dark(#f9fbfa, #3d4f58);
		color: inherit;
		font: inherit;
	}
	button.default { background: #00684a; border-color: #00593f; color: #ffffff; }
	button:disabled { opacity: 0.5; }
	:focus-visible { outline: 2px solid #0498ec; outline-offset: 2px; }
	@media (forced-colors: active) {
		.active, [aria-selected='true'] { outline: 2px solid Highlight !important; outline-offset: -2px; }
	}
`;

/** Adds an element beside the page's body whose content and styles are its own. */
export function addShadowElement(id: string, styles: string) {
	const element = createElement('div', { id });
	const root = element.attachShadow({ mode: 'open' });
	root.append(createElement('style', {}, commonStyles + styles));
	document.documentElement.append(element);
	return root;
}

/**
 * Keeps from the page the keys that are pressed in an element of the runtime: a modal below it would take Escape and Tab for
 * its own. Those that an input method takes aren't handled. Gives the function that ends it.
 */
export function handleOwnKeys(root: ShadowRoot, handle?: (event: KeyboardEvent) => void) {
	const listener = (event: KeyboardEvent) => {
		if (!event.composedPath().includes(root)) return;
		event.stopImmediatePropagation();
		if (!event.isComposing) handle?.(event);
	};
	addEventListener('keydown', listener, { capture: true });
	return () => removeEventListener('keydown', listener, { capture: true });
}

/** Makes an element with properties and children. */
export function createElement<Tag extends keyof HTMLElementTagNameMap>(
	tag: Tag,
	properties: Partial<HTMLElementTagNameMap[Tag]> = {},
	...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
	const element = Object.assign(document.createElement(tag), properties);
	element.append(...children);
	return element;
}
