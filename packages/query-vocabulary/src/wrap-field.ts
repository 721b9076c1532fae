const identifier = /^[\p{ID_Start}$_][\p{ID_Continue}$\u200c\u200d]*$/u;

/** The name of a field or collection as a key in shell syntax: in quotes where it needs them, or always (`force`). */
export function wrapField(name: string, force = false): string {
	return !force && isBare(name) ? name : JSON.stringify(name);
}

/** A bare number names the field of its value: 1e3 is "1000", so only names that are such a value may stand bare. */
const isBare = (name: string) => identifier.test(name) || (/^\d[^.]*$/.test(name) && String(Number(name)) === name);
