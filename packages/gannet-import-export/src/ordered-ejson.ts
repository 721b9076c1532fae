import { EJSON } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';

export const jsonTokens = /"[^"\\]*(?:\\.[^"\\]*)*"|[[\]{},:]|[^\s"[\]{},:]+/g;
const canonical = { relaxed: false };

const oldBinary = /"\$binary"\s*:\s*("[^"]*")\s*,\s*"\$type"\s*:\s*("[\da-fA-F]{1,2}")/g;

/** Older files have the two parts of a binary beside each other: writes them as they are read today. */
export const renewBinaries = (text: string): string =>
	text.includes('"$type"') ? text.replace(oldBinary, '"$binary":{"base64":$1,"subType":$2}') : text;

/** Reads Extended JSON with its documents as maps: in records, names that are numbers would come first. */
export function parseOrdered(text: string): unknown {
	JSON.parse(text); // refuses what is none
	const parts = text.match(jsonTokens) as string[];
	let at = 0;

	function read(): unknown {
		const start = at;
		const token = parts[at++] as string;
		if (token === '[') return readList();
		if (token.startsWith('"')) return JSON.parse(token);
		if (token !== '{') return EJSON.parse(token, canonical);
		const document = readDocument();
		const [name] = document.keys();
		if (!name?.startsWith('$') || name === '$ref') return document;
		const special = EJSON.parse(parts.slice(start, at).join(''), canonical);
		return isPlainRecord(special) ? document : special;
	}

	/** Moves behind a comma, or behind the bracket that ends everything. */
	const isAtEnd = (bracket: string) => {
		if (parts[at] === ',') at++;
		if (parts[at] !== bracket) return false;
		at++;
		return true;
	};

	function readList() {
		const list: unknown[] = [];
		while (!isAtEnd(']')) list.push(read());
		return list;
	}

	function readDocument() {
		const document = new Map<string, unknown>();
		while (!isAtEnd('}')) {
			const name = JSON.parse(parts[at] as string);
			at += 2;
			document.set(name, read());
		}
		return document;
	}

	return read();
}
