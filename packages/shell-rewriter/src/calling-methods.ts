/** The methods of lists that call a function for one item after the other. */
export const listMethods = [
	...['every', 'filter', 'find', 'findIndex', 'findLast', 'findLastIndex', 'flatMap', 'forEach', 'map', 'some'],
	...['reduce', 'reduceRight'],
];

/**
 * The language's methods that call functions, each with the place of the function among its arguments. `call` and `apply`
 * may run such a method, too: `[].forEach.call(list, callback)`.
 */
export const callingMethods: ReadonlyMap<string, number> = new Map([
	...[...listMethods, 'sort', 'toSorted'].map((name): [string, number] => [name, 0]),
	...['apply', 'assign', 'call', 'from', 'groupBy', 'parse', 'replace', 'replaceAll', 'stringify'].map(
		(name): [string, number] => [name, 1],
	),
]);
