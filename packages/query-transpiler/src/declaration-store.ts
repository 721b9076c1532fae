/** Statements that must stand before an expression, each of which gives a value a name. */
export class DeclarationStore {
	/** The names by what is declared. */
	readonly #vars = new Map<string, string>();
	readonly #names = new Set<string>();
	readonly #texts: string[] = [];

	/** Gives the name of a variable for what `declare` declares; the same declaration is never made twice. */
	addVar(root: string, declare: (name: string) => string): string {
		const key = declare('');
		const known = this.#vars.get(key);
		if (known) return known;
		let name = root;
		for (let number = this.#names.size; this.#names.has(name); number++) name = `${root}${number}`;
		this.#vars.set(key, name);
		this.#names.add(name);
		this.#texts.push(declare(name));
		return name;
	}

	get length(): number {
		return this.#texts.length;
	}

	toString(separator = '\n\n'): string {
		return this.#texts.join(separator);
	}
}
