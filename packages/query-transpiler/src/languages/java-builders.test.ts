/*
 * Checks by random filters that the Java builders lose no condition. A filter is compiled to Java,
 * the Java text is run as JavaScript with functions that imitate the builders, and the document
 * this gives is compared with the filter it came from. Both go through `list` first, since the
 * same conditions can be grouped in different ways.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { loadTranspiler } from '..';

type Filter = Record<string, unknown>;

/** All conditions of a filter, each as a document of one field with one operator. */
function list(filter: Filter): unknown[] {
	// For example, `{ a: { $gt: 1, $lte: 5 } }` gives `[{ a: { $gt: 1 } }, { a: { $lte: 5 } }]`,
	// the same as two filters joined by `and`.
	return Object.entries(filter).flatMap(([key, value]): unknown[] => {
		if (key === '$and') return (value as Filter[]).flatMap(list);
		// An `$or` can't be flattened into its surroundings, so it stays one condition with a list
		// for each branch.
		if (key === '$or') return [{ $or: (value as Filter[]).map(list) }];
		return listOperators(value).map(operator => ({ [key]: operator }));
	});
}

function listOperators(value: unknown): unknown[] {
	// A value without operators is compared whole, as an equality.
	if (!value || typeof value !== 'object' || !Object.keys(value).some(key => key.startsWith('$'))) return [value];
	const { $options, ...operators } = value as Filter;
	return Object.entries(operators).map(([name, operand]) => {
		// The options move next to their pattern, with '' when absent, so their place among the
		// operators makes no difference.
		if (name === '$regex') return { $regex: operand, $options: $options ?? '' };
		if (name === '$not') return { $not: listOperators(operand) };
		if (name !== '$elemMatch') return { [name]: operand };
		// The first key decides: an operator other than `$and` or `$or` means conditions on the
		// element itself, anything else a filter on its fields.
		const isOnElement = /^\{"\$(?!and|or)/.test(JSON.stringify(operand));
		return { $elemMatch: isOnElement ? listOperators(operand) : list(operand as Filter) };
	});
}

/** What the builders make, in JavaScript: a call of them reads the same there. */
const builders: Record<string, unknown> = {
	and: (...filters: Filter[]) => ({ $and: filters }),
	or: (filters: Filter[]) => ({ $or: filters }),
	eq: (field: string, value: unknown) => ({ [field]: value }),
	regex: (field: string, $regex: string, $options = '') => ({ [field]: { $regex, $options } }),
	// Turns all conditions on the one field that it is given.
	not(filter: Filter) {
		// The compiler writes several operators under `$not` as `not(and(...))`. They are merged
		// again here: `{ a: { $gt: 1 } }` and `{ a: { $ne: 2 } }` become `{ a: { $not: { $gt: 1,
		// $ne: 2 } } }`.
		const conditions = list(filter) as Filter[];
		const [field] = Object.keys(conditions[0]);
		return { [field]: { $not: Object.assign({}, ...conditions.map(condition => condition[field])) } };
	},
	Arrays: { asList: (...elements: unknown[]) => elements },
	Document: class {
		constructor(key?: string, value?: unknown) {
			if (key !== undefined) this.append(key, value);
			Object.defineProperty(this, 'append', { value: this.append, enumerable: false });
		}
		append(key: string, value: unknown): this {
			return Object.assign(this, { [key]: value });
		}
	},
};
for (const name of ['gt', 'gte', 'lt', 'lte', 'ne', 'isIn', 'nin', 'exists', 'size', 'elemMatch'])
	builders[name] = (field: string, value: unknown) => ({ [field]: { [name === 'isIn' ? '$in' : `$${name}`]: value } });

function run(code: string): Filter {
	// Two bits of Java don't parse as JavaScript: a call of `in`, which is a reserved word, and
	// the cast to Object.
	const source = code.replace(/\bin\(/g, 'isIn(').replaceAll('(Object) ', '');
	return new Function(...Object.keys(builders), `return ${source}`)(...Object.values(builders));
}

/**
 * The names `in` and `and` are also builders, and `b.c` is a path.
 */
const field = fc.constantFrom('a', 'b.c', 'in', 'and');
const scalar = fc.oneof(fc.integer({ min: -99, max: 99 }), fc.boolean(), fc.constantFrom('x', '"\\', '$a', null));
const plain = fc.oneof(scalar, fc.array(scalar, { maxLength: 3 }), fc.dictionary(field, scalar, { maxKeys: 2 }));
const comparisons = fc.record(
	{
		$gt: scalar,
		$lte: scalar,
		$ne: plain,
		$in: fc.array(scalar),
		$exists: fc.boolean(),
		$size: fc.nat(9),
		$regex: fc.constantFrom('x', '^a"'),
	},
	{ requiredKeys: [] },
);
/** The options stand before the pattern or after it. */
const withOptions = fc
	.tuple(comparisons, fc.boolean())
	.map(([operators, isFirst]) =>
		'$regex' in operators ? (isFirst ? { $options: 'i', ...operators } : { ...operators, $options: 'i' }) : operators,
	)
	.filter(operators => Object.keys(operators).length > 0);
/**
 * Filters and conditions contain each other through `$elemMatch` and `$or`; the depth limit makes
 * the generation end.
 */
const { filter } = fc.letrec<{ filter: Filter; condition: unknown }>(tie => ({
	condition: fc.oneof(
		{ maxDepth: 3 },
		plain,
		withOptions,
		fc.record({ $not: withOptions }),
		fc.record({ $elemMatch: withOptions }),
		fc.record({ $elemMatch: tie('filter') }),
	),
	filter: fc
		.tuple(
			fc.dictionary(field, tie('condition'), { minKeys: 1, maxKeys: 3 }),
			fc.option(fc.array(tie('filter'), { minLength: 1, maxLength: 2 }), { nil: undefined }),
		)
		.map(([fields, $or]) => ($or ? { $or, ...fields } : fields)),
}));

test('builders keep every condition of a filter', async () => {
	const java = await loadTranspiler('java');
	fc.assert(
		fc.property(filter, filter => {
			const code = java.compile(JSON.stringify(filter), true);
			// The trip through JSON turns instances of the Document class into plain objects, so
			// that just the content is compared. The Java code is the message shown on failure.
			expect(JSON.parse(JSON.stringify(list(run(code)))), code).toEqual(JSON.parse(JSON.stringify(list(filter))));
		}),
		{ numRuns: 500 },
	);
});
