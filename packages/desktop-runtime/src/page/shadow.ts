/** Colours and type that the runtime's own elements share. They follow the page's colour scheme. */
const commonStyles = `
	:host { color-scheme: light dark; font: 13px/1.4 system-ui, sans-serif; }
	* { box-sizing: border-box; }
	[hidden] { display: none !important; }
`;

/** An element beside the page's body whose content and styles are its own. */
export function addShadowElement(name: string, styles: string) {
	const element = document.createElement('div');
	element.id = name;
	const root = element.attachShadow({ mode: 'open' });
	const style = document.createElement('style');
	style.textContent = commonStyles + styles;
	root.append(style);
	document.documentElement.append(element);
	return root;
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
