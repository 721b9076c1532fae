type Pair = [name: string, value: string];

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null;

const show = (value: unknown) => {
	try {
		return JSON.stringify(value) ?? String(value);
	} catch {
		return String(value);
	}
};

/**
 * Turns what the command line or the administrator's file says into pairs of name and value: a query string, a record,
 * or a list of pairs and records. What can't be read is reported and left out.
 */
export function readForcedConnectionOptions(raw: unknown, report: (error: string) => void): Pair[] {
	if (typeof raw === 'string') return [...new URLSearchParams(raw)];
	return pairsOf(raw, report).flatMap(([name, value]): Pair[] => {
		if (isRecord(name)) report(`Could not interpret ${show(name)} as a record key`);
		else if (isRecord(value)) report(`Could not interpret ${show(value)} as a string value`);
		else return [[String(name), String(value)]];
		return [];
	});
}

function pairsOf(raw: unknown, report: (error: string) => void): [unknown, unknown][] {
	if (!raw) return [];
	if (Array.isArray(raw)) {
		return raw.flatMap((element): [unknown, unknown][] => {
			if (Array.isArray(element) && element.length === 2) return [[element[0], element[1]]];
			if (isRecord(element) && !Array.isArray(element)) return Object.entries(element);
			report(`Could not interpret ${show(element)} as a key-value pair`);
			return [];
		});
	}
	if (isRecord(raw)) {
		return Object.entries(raw).flatMap(([name, value]): [unknown, unknown][] =>
			Array.isArray(value) ? value.map(item => [name, item]) : [[name, value]],
		);
	}
	report(`Could not interpret ${show(raw)} as a list of key-value pairs`);
	return [];
}
