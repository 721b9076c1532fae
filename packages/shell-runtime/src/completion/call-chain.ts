/** What is typed at the end of a line: `db.orders.fi` of `x = db.orders.fi`. */
export interface CallChain {
	/** The name that it begins with. */
	root: string;
	/** What follows the name, up to the dots. An index such as `["with-dash"]` is a link, too. */
	links: string[];
	/** The line up to the dot before the last link. */
	before: string;
}

/** Texts, names and numbers are one token each, so that their dots don't count. A text may still be open. */
const tokens =
	/"(?:[^"\\]|\\.)*"?|'(?:[^'\\]|\\.)*'?|`(?:[^`\\]|\\.)*`?|(?<![\p{ID_Continue}$.])\d+\.\d*|[\p{ID_Continue}$]+|\?\.|\s+|./gsu;

/** Finds the chain that the end of the line belongs to, from the innermost brackets outwards. */
export function findCallChain(line: string, roots: readonly string[]): CallChain | undefined {
	/** For each open bracket, and the line itself: where the links of the chain in it begin. */
	const levels: { end: number; start: number }[][] = [[]];
	let previous = '';
	for (const { 0: token, index } of line.matchAll(tokens)) {
		const links = levels.at(-1) ?? [];
		if (token === '.' || token === '?.') links.push({ end: index, start: index + token.length });
		else if (/^[([{]$/.test(token)) {
			if (token === '[' && /^[\p{ID_Continue}$)\]]/u.test(previous)) links.push({ end: index, start: index });
			levels.push([]);
		} else if (/^[)\]}]$/.test(token)) {
			if (levels.length > 1) levels.pop();
		} else if (/^[,;:=?|&<>!+*/%^]$/.test(token) || (token === '-' && /^\s|\)$/.test(previous))) links.length = 0;
		previous = token;
	}
	for (const links of levels.reverse()) {
		const [first] = links;
		const last = links.at(-1);
		if (!first || !last) continue;
		const root = /(?<![\p{ID_Continue}$.])[\p{ID_Continue}$]+\s*$/u.exec(line.slice(0, first.end))?.[0].trim() ?? '';
		if (!roots.includes(root)) continue;
		const texts = links.map(({ start }, index) => line.slice(start, links[index + 1]?.end));
		return { root, links: texts, before: line.slice(0, last.end) };
	}
	return undefined;
}
