import { BSONRegExp, type Document } from '@gannet/bson';
import { CommandError } from '../errors';
import type { Collection } from '../storage/collection';
import type { CollectionIndex } from '../storage/collection-index';
import { fieldsInOrder } from './encode';
import { isOperators } from './filter';
import { isDocument } from './values';

/** How a query gets at its documents. */
export interface Plan {
	/** None: it looks at every document. */
	index: CollectionIndex | undefined;
	/** The part of the filter that the index answers. */
	bounds: Document;
	/** The index gives the documents in the order that is asked for. */
	isSorted: boolean;
}

const ranged = ['$eq', '$gt', '$gte', '$lt', '$lte', '$in', '$all', '$regex', '$elemMatch', '$exists', '$type', '$mod'];

/** The conditions that all must hold, by field. */
function conditionsOf(filter: Document): Document {
	const { $and = [], ...fields } = filter;
	return Object.assign({}, ...$and.filter(isDocument).map(conditionsOf), fields);
}

const isUsable = (condition: unknown) =>
	!isOperators(condition) || Object.keys(condition).some(operator => ranged.includes(operator));
const isEquality = (condition: unknown) =>
	!isOperators(condition) ? !(condition instanceof BSONRegExp) : '$eq' in condition;

function planWith(index: CollectionIndex, conditions: Document, sort: Document): Plan {
	const fields = Object.entries(index.key);
	const missing = fields.findIndex(([field]) => !(field in conditions && isUsable(conditions[field])));
	const bounds = Object.fromEntries(
		fields.slice(0, missing < 0 ? undefined : missing).map(([field]) => [field, conditions[field]]),
	);
	// Fields that must equal one value don't matter for the order.
	const free = fields.filter(([field]) => !(field in bounds && isEquality(bounds[field])));
	const wanted = fieldsInOrder(sort).filter(([field]) => !(field in bounds && isEquality(bounds[field])));
	const turned = Number(wanted[0]?.[1]) !== Number(free[0]?.[1]);
	const isSorted = wanted.every(([field, direction], place) => {
		const [name, own] = free[place] ?? [];
		return field === name && Number(direction) === Number(own) * (turned ? -1 : 1);
	});
	return { index, bounds, isSorted };
}

/** The index that leaves the fewest conditions open; one that only sorts is better than none. */
export function choosePlan(
	collection: Collection,
	filter: Document,
	{ sort = {}, hint }: { sort?: Document; hint?: unknown },
): Plan {
	const conditions = conditionsOf(filter);
	const scan: Plan = { index: undefined, bounds: {}, isSorted: Object.keys(sort).length === 0 };
	if (isDocument(hint) && '$natural' in hint) return scan;
	if (hint !== undefined && !(isDocument(hint) && !Object.keys(hint).length)) {
		const hinted = collection.indexes.find(index => !index.specification.hidden && index.isCalled(hint));
		if (hinted) return planWith(hinted, conditions, sort);
		throw new CommandError(
			'BadValue',
			'error processing query: planner returned error :: caused by :: hint provided does not correspond to an existing index',
		);
	}
	const score = ({ bounds, isSorted }: Plan) => {
		const conditions = Object.values(bounds);
		const equalities = conditions.filter(isEquality).length;
		return equalities * 4 + conditions.length * 2 + Number(isSorted && Object.keys(sort).length > 0);
	};
	const isGeneral = ({ specification, isPartial, key }: CollectionIndex) =>
		!specification.hidden && !isPartial && !Object.values(key).some(kind => typeof kind === 'string');
	const plans = collection.indexes.filter(isGeneral).map(index => planWith(index, conditions, sort));
	return plans.reduce((best, plan) => (score(plan) > score(best) ? plan : best), scan);
}
