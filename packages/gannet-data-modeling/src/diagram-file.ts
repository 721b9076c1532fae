/*
 * Turns a diagram into text for a file and back, writes its model alone as JSON, and finds a name
 * that isn't in use. The edits travel as JSON in UTF-8 in base64 inside an outer JSON object, and
 * reading undoes these layers in reverse, with a check at each. Whatever fails on the way comes
 * out as one kind of error.
 */
import { fromBase64, toBase64 } from '@gannet/bson';
import { type DiagramEdit, type DiagramModel, diagramEditsSchema } from '@gannet/data-model-log';

/**
 * Reading compares both constants strictly, so a change to either turns away files written before.
 */
const type = 'Gannet Data Modeling Diagram';
const version = 1;

/** A diagram with all of its edits, for somebody else. */
export function writeDiagramFile({ name, edits }: { name: string; edits: readonly DiagramEdit[] }): string {
	const bytes = new TextEncoder().encode(JSON.stringify(edits));
	return JSON.stringify({ type, version, name, edits: toBase64(bytes) }, null, 2);
}

function readContent(text: unknown) {
	if (typeof text !== 'string') throw new Error('Invalid file contents');
	const file = JSON.parse(text);
	// The text null is valid JSON; the optional access makes it fail here on the version, before
	// the type is read.
	if (file?.version !== version || file.type !== type) throw new Error('Unsupported diagram file format');
	const { name, edits } = file;
	if (!name || typeof name !== 'string' || !edits || typeof edits !== 'string') {
		throw new Error('Diagram file is missing required fields');
	}
	// With fatal, bytes that aren't UTF-8 throw instead of turning into replacement characters
	// within names.
	const log: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(fromBase64(edits)));
	const checked = diagramEditsSchema.safeParse(log);
	if (!checked.success) throw new Error('Invalid diagram data.');
	return { name, edits: checked.data };
}

export function readDiagramFile(text: unknown): { name: string; edits: readonly DiagramEdit[] } {
	try {
		return readContent(text);
	} catch (error) {
		throw new Error(`Failed to parse diagram file: ${(error as Error).message}`);
	}
}

/** The model alone, for other programs. */
export const writeModelJson = ({ collections, relationships }: DiagramModel): string =>
	JSON.stringify(
		{
			collections: Object.fromEntries(collections.map(({ ns, jsonSchema }) => [ns, { ns, jsonSchema }])),
			relationships,
		},
		null,
		2,
	);

/**
 * Orders (3) gives Orders and 3; a name without a count is its own base with 0.
 */
function splitName(name: string): { base: string; count: number } {
	const [, base = name, count = 0] = /^(.+)\s\((\d+)\)$/s.exec(name) ?? [];
	return { base, count: Number(count) };
}

/** The name, with the next free count when it is in use. */
export function uniqueDiagramName(used: readonly string[], name: string): string {
	if (!used.includes(name)) return name;
	const { base, count } = splitName(name);
	const counts = used
		.map(splitName)
		.filter(other => other.base === base)
		.map(other => other.count);
	// The name's own count takes part too: Orders (3) beside only itself gives 3 + 1, so Orders
	// (4).
	return `${base} (${Math.max(count, ...counts) + 1})`;
}
