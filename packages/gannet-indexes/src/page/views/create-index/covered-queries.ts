const print = (fields: readonly string[], last = '') =>
	`{${[...fields.map((field, place) => `${JSON.stringify(field)}:${place + 1}`), ...(last ? [last] : [])].join(',')}}`;

/** Queries that an index on these fields answers by itself. */
export const getCoveredQueries = (fields: readonly string[]): string[] =>
	fields.map((_, place) => print(fields.slice(0, place + 1)));

/** A query with an equality, a sort order and a range; none for a single field. */
export function getPatternQueries(fields: readonly string[]): string[] {
	const count = fields.length;
	if (count < 2) return [];
	const last = JSON.stringify(fields[count - 1]);
	const range = `${last}:{"$gt":${count === 2 ? 2 : count - 1}}`;
	if (count === 2) return [print(fields.slice(0, 1), range), `${print(fields.slice(0, 1))}.sort({${last}:1})`];
	return [`${print(fields.slice(0, -2), range)}.sort({${JSON.stringify(fields[count - 2])}: 1})`];
}
