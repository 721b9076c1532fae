// biome-ignore lint/suspicious/noExplicitAny: what stands in a document is its reader's to know
export type Document = Record<string, any>;

/** Sets a field, whatever its name: assigning to `__proto__` would change the document's prototype instead. */
export function setField(document: Document, name: string, value: unknown) {
	if (name === '__proto__')
		Object.defineProperty(document, name, { value, writable: true, enumerable: true, configurable: true });
	else document[name] = value;
}
