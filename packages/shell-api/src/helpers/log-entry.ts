/** One line of a server's log. A line of text has neither `id` nor `attr`. */
export interface LogEntry {
	id?: number;
	timestamp?: string;
	severity?: string;
	component?: string;
	context?: string;
	message?: string;
	attr?: unknown;
}

/** Reads the lines of all servers: new ones write JSON, old ones text. */
export function parseAnyLogEntry(line: string): LogEntry {
	const entry = parseJSON(line);
	if (entry === null || entry === undefined) return parseText(line);
	const { id, t, s, c, ctx, msg, attr } = entry;
	return { id, timestamp: t?.$date, severity: s, component: c, context: ctx, message: msg, attr };
}

function parseJSON(line: string) {
	try {
		return JSON.parse(line);
	} catch {
		return undefined;
	}
}

/** Up to three words, any of which may be missing, then the context in brackets and the message. */
function parseText(line: string): LogEntry {
	const text = line.trim();
	const [words = ''] = /^(?:\S+ *){0,3}/.exec(text) ?? [];
	// brackets may stand inside the words as well: the last pair that can be the context is it
	for (let start = text.lastIndexOf('[', words.length); start >= 0; start = text.lastIndexOf('[', start - 1)) {
		const end = text.indexOf(']', start);
		if (end > start + 1) {
			const [timestamp = '', severity = '', component = ''] = text.slice(0, start).split(/ +/);
			const context = text.slice(start + 1, end);
			return { timestamp, severity, component, context, message: text.slice(end + 1).trimStart() };
		}
		if (start === 0) break;
	}
	throw new Error(`Could not parse line ${JSON.stringify(line)}`);
}
