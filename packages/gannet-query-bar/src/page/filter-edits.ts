/*
 * Computes the filter that results from an edit such as setting a value, a range or a geo query.
 * Edits of one field read its condition with `getCondition` and write through `withCondition`,
 * where `undefined` takes the field out. `toggled` adds to this that a condition set a second time
 * can be removed. `mergeGeoQuery` works on the whole filter and its `$or` instead. No state is
 * kept between edits.
 */
import type { Document } from '@gannet/bson';
import type { FilterEdits } from '@gannet/collection-tab-contracts';
import { isPlainRecord, setField } from '@gannet/gannet-utils';
import { QUERY_OPERATORS } from '@gannet/query-vocabulary';
import { bsonValuesEqual, matchesDistinctValue } from '@gannet/veltodb-query-parser';
import isEqualWith from 'lodash/isEqualWith';

/**
 * lodash asks `bsonValuesEqual` about a pair first and compares by itself where that returns
 * `undefined`, so BSON values can be equal by what they mean and not by their class.
 */
const isEqual = (first: unknown, second: unknown) => isEqualWith(first, second, bsonValuesEqual);

/** What a filter asks for in a field; fields that every object inherits don't count. */
export const getCondition = (filter: Document, field: string): unknown =>
	Object.hasOwn(filter, field) ? filter[field] : undefined;

/** Without a condition the field leaves the filter. */
export function withCondition(filter: Document, field: string, condition?: unknown): Document {
	// Null is a condition like any other and stays; just `undefined` removes the field.
	if (condition === undefined) return Object.fromEntries(Object.entries(filter).filter(([name]) => name !== field));
	// The copy is shallow: the other conditions are shared with the old filter, so nobody may
	// change them in place.
	const changed = { ...filter };
	setField(changed, field, condition);
	return changed;
}

/**
 * With `unsetIfSet`, setting 10 to 20 on a field that already has this range removes it; a
 * different range replaces it.
 */
const toggled = (filter: Document, field: string, condition: unknown, unsetIfSet?: boolean) =>
	withCondition(filter, field, unsetIfSet && isEqual(getCondition(filter, field), condition) ? undefined : condition);

/** The condition for any of these values. */
const oneOf = (values: unknown[]) => (values.length > 1 ? { $in: values } : values[0]);

/**
 * Other operators may stand beside `$in`; a condition without an `$in` array has no list.
 */
const getList = (condition: unknown): unknown[] | undefined =>
	isPlainRecord(condition) && Array.isArray(condition.$in) ? condition.$in : undefined;

type FilterEdit<Kind extends keyof FilterEdits> = (filter: Document, payload: FilterEdits[Kind]) => Document;

/** Each gives a new filter and leaves the old one, which may be applied, as it was. */
export const filterEdits: { [Kind in keyof FilterEdits]: FilterEdit<Kind> } = {
	clearValue: (filter, { field }) => withCondition(filter, field),

	setValue: (filter, { field, value, unsetIfSet }) => toggled(filter, field, value, unsetIfSet),

	// Through `oneOf`, [1, 2] becomes `{ $in: [1, 2] }`, [1] becomes 1, and an empty array becomes
	// `undefined`, which clears the field.
	setDistinctValues: (filter, { field, value }) =>
		withCondition(filter, field, Array.isArray(value) ? oneOf(value) : value),

	// By default the lower bound belongs to the range and the upper one doesn't, so 10 to 20 and
	// 20 to 30 share no value. Comparing with `undefined` keeps 0 as a bound.
	setRangeValues(filter, { field, min, max, minInclusive = true, maxInclusive = false, unsetIfSet }) {
		const range = {
			...(min !== undefined && { [minInclusive ? '$gte' : '$gt']: min }),
			...(max !== undefined && { [maxInclusive ? '$lte' : '$lt']: max }),
		};
		return Object.keys(range).length > 0 ? toggled(filter, field, range, unsetIfSet) : withCondition(filter, field);
	},

	// A list grows and keeps the operators beside it. A single value 5 joined by 7 becomes `{ $in:
	// [5, 7] }`, while operators without a list, such as `{ $gt: 5 }`, give way to the new value.
	addDistinctValue(filter, { field, value }) {
		const current = getCondition(filter, field);
		const list = getList(current);
		if (list?.some(item => isEqual(item, value))) return filter;
		if (list) return withCondition(filter, field, { ...(current as Document), $in: [...list, value] });
		const replaces = current === undefined || isPlainRecord(current);
		return withCondition(filter, field, replaces ? value : { $in: [current, value] });
	},

	// Taking 7 from `{ $in: [5, 7] }` leaves plain 5, and taking the last value clears the field.
	// A condition that is neither a list nor equal to the value is left alone.
	removeDistinctValue(filter, { field, value }) {
		const current = getCondition(filter, field);
		const list = getList(current);
		if (list) return withCondition(filter, field, oneOf(list.filter(item => !isEqual(item, value))));
		return isEqual(current, value) ? withCondition(filter, field) : filter;
	},

	// Clicking 7, 7 and 5 in turn on `{ a: 5 }` gives `{ $in: [5, 7] }`, then 5, then no
	// condition.
	toggleDistinctValue(filter, edit) {
		const isSet = matchesDistinctValue(getCondition(filter, edit.field), edit.value);
		return filterEdits[isSet ? 'removeDistinctValue' : 'addDistinctValue'](filter, edit);
	},

	// `$or` is taken out on both sides because its value is a list of filters and not the
	// condition of a field.
	mergeGeoQuery(filter, { $or: addedAlternatives, ...added }) {
		const { $or: alternatives, ...others } = filter;
		// The old geo conditions go even if the new query names other fields, and what isn't geo
		// in the added part is ignored.
		const merged = {
			...pickConditions(others, condition => !isGeoCondition(condition)),
			...pickConditions(added, isGeoCondition),
		};
		// An alternative with a geo condition is dropped whole, along with its other fields.
		const rest = Array.isArray(alternatives) ? alternatives.filter(item => !isGeoAlternative(item)) : [];
		const $or = Array.isArray(addedAlternatives) ? [...rest, ...addedAlternatives] : rest;
		// An empty `$or` is not a valid query, so the key is left out.
		return $or.length > 0 ? { ...merged, $or } : merged;
	},

	setGeoWithinValue: (filter, { field, center, radius }) =>
		withCondition(
			filter,
			field,
			center && radius ? { $geoWithin: { $centerSphere: [[...center], radius] } } : undefined,
		),
};

/**
 * The edits above reach this list and the helpers below when they run, by which time the module
 * has been evaluated.
 */
const geoOperators = QUERY_OPERATORS.filter(({ geospatial }) => geospatial).map(({ value }) => value);

const isGeoCondition = (condition: unknown) =>
	isPlainRecord(condition) && geoOperators.some(operator => Object.hasOwn(condition, operator));

const isGeoAlternative = (alternative: unknown) =>
	isPlainRecord(alternative) && Object.values(alternative).some(isGeoCondition);

const pickConditions = (filter: Document, isWanted: (condition: unknown) => boolean): Document =>
	Object.fromEntries(Object.entries(filter).filter(([, condition]) => isWanted(condition)));
