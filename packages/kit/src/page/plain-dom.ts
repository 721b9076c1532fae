/** The same elements with the same attributes, made by hand: what benchmarks measure the kit beside. */
export function plainCopy(element: Element): Element {
	const twin = document.createElementNS(element.namespaceURI, element.tagName.toLowerCase());
	for (const { name, value } of element.attributes) twin.setAttribute(name, value);
	for (const child of element.childNodes) {
		twin.append(child instanceof Element ? plainCopy(child) : document.createTextNode(child.textContent ?? ''));
	}
	return twin;
}
