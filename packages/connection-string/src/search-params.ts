/** The options of a connection string. Letter case doesn't count in their names; the first spelling of a name stays. */
export class SearchParams extends URLSearchParams {
	constructor(query = '') {
		super();
		for (const [name, value] of new URLSearchParams(query)) this.append(name, value);
	}

	override append(name: string, value: string) {
		super.append(spelling(this, name), value);
	}

	/** Takes the place of all values that the option had. */
	override set(name: string, value: string) {
		super.set(spelling(this, name), value);
	}

	override get(name: string) {
		return super.get(spelling(this, name));
	}

	override getAll(name: string) {
		return super.getAll(spelling(this, name));
	}

	override has(name: string) {
		return super.has(spelling(this, name));
	}

	override delete(name: string) {
		super.delete(spelling(this, name));
	}

	/** Escapes blanks as %20, for not every reader takes "+" for one, and leaves ":", "/" and "," readable. */
	override toString(): string {
		return Array.from(this, pair => pair.map(escapeText).join('=')).join('&');
	}
}

const spelling = (params: URLSearchParams, name: string): string =>
	Array.from(params.keys()).find(key => key.toLowerCase() === name.toLowerCase()) ?? name;

const escapeText = (text: string) => encodeURIComponent(text).replace(/%3A|%2F|%2C/g, decodeURIComponent);

/** The same options for code that knows their names. */
export interface TypedSearchParams<Options extends object> extends Iterable<[keyof Options & string, string]> {
	append(name: keyof Options & string, value: unknown): void;
	set(name: keyof Options & string, value: unknown): void;
	get(name: keyof Options & string): string | null;
	getAll(name: keyof Options & string): string[];
	has(name: keyof Options & string): boolean;
	delete(name: keyof Options & string): void;
	keys(): IterableIterator<keyof Options & string>;
}
