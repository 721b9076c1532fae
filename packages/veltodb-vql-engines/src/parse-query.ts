import { type BsonType, inferType, isDocument, wrapperTypes } from './bson-type';
import type { CollectionSchema } from './collection-schema';

/** What an operator asks of its field, in the order in which an index serves it best. */
export const roles = ['equality', 'sort', 'range', 'union', 'irrelevant'] as const;
export type Role = (typeof roles)[number];

/** The use of one field by one operator. */
export interface FieldUse {
	readonly fieldName: string;
	readonly role: Role;
	/** Of what the field is compared with. */
	readonly type: BsonType;
}

export interface ParsedQuery {
	/** The filter. */
	readonly source: unknown;
	readonly uses: readonly FieldUse[];
	readonly schema: CollectionSchema;
}

const operatorsByRole: { readonly [R in Role]?: readonly string[] } = {
	equality: ['$eq'],
	sort: ['$max', '$min', '$sort', '$ascending', '$descending'],
	range: [
		...['$gt', '$gte', '$lt', '$lte', '$ne', '$in', '$nin', '$regex', '$text', '$near', '$nearSphere'],
		...['$geoIntersects', '$geoWithin', '$geoWithinBox', '$geoWithinCenter', '$geoWithinCenterSphere'],
		'$geoWithinPolygon',
	],
	union: ['$or', '$nor'],
};
const roleOf = (operator: string): Role =>
	roles.find(role => operatorsByRole[role]?.includes(operator)) ?? 'irrelevant';

/** Throws when a list of conditions isn't a list. */
export const parseQuery = (filter: unknown, schema: CollectionSchema): ParsedQuery => ({
	source: filter,
	uses: [...readFilter(filter)],
	schema,
});

function* readFilter(filter: unknown): Generator<FieldUse> {
	if (!isDocument(filter)) return;
	for (const [name, value] of Object.entries(filter)) {
		if (name === '$and' || name === '$or' || name === '$nor') {
			if (!Array.isArray(value)) throw new TypeError();
			for (const part of value) yield* readFilter(part);
		} else if (name === '$not') {
			yield* readFilter(value);
		} else if (!name.startsWith('$')) {
			yield* readCondition(name, value);
		}
	}
}

function* readCondition(fieldName: string, condition: unknown): Generator<FieldUse> {
	const fields = isDocument(condition) ? Object.entries(condition) : [];
	const operators = fields.filter(([name]) => name.startsWith('$'));
	if (operators.every(([name]) => wrapperTypes.has(name))) {
		yield { fieldName, role: 'equality', type: inferType(condition) };
		return;
	}
	for (const [name, operand] of operators) yield { fieldName, role: roleOf(name), type: inferType(operand) };
}
