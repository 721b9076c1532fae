import type { Document } from '@gannet/bson';
import type { FilterEdits, FilterField } from '@gannet/collection-tab-contracts';
import { isPlainRecord } from '@gannet/gannet-utils';
import isEmpty from 'lodash/isEmpty';
import { filterEdits, getCondition, withCondition } from './filter-edits';

/** The name of the field in an element of its list; empty for the element itself. */
const getNameInElement = ({ field, list = '' }: FilterField) => field.slice(list.length + 1);

const getElementCondition = (filter: Document, { list }: FilterField): unknown => {
	const condition = list === undefined ? undefined : getCondition(filter, list);
	return isPlainRecord(condition) ? condition.$elemMatch : undefined;
};

/** What a filter asks for in a field. */
export function getFieldCondition(filter: Document, place: FilterField): unknown {
	const inElement = getElementCondition(filter, place);
	const name = getNameInElement(place);
	const condition = name && isPlainRecord(inElement) ? getCondition(inElement, name) : inElement;
	return condition ?? getCondition(filter, place.field);
}

const isRange = (condition: unknown) =>
	isPlainRecord(condition) && Object.keys(condition).filter(name => /^\$[gl]te?$/.test(name)).length > 1;

const isOperators = (condition: unknown) =>
	isPlainRecord(condition) && Object.keys(condition).every(name => name.startsWith('$'));

/** One element of a list has to be in a range. Otherwise a document is found of which two elements lie on either side of it. */
function withFieldCondition(filter: Document, place: FilterField & { list: string }, condition: unknown): Document {
	const { field, list } = place;
	const name = getNameInElement(place);
	const others = withCondition(filter, field);
	if (!name) return withCondition(others, field, isRange(condition) ? { $elemMatch: condition } : condition);
	const ofList = (getCondition(filter, list) ?? {}) as Document;
	if (!isOperators(ofList)) return withCondition(others, field, condition);

	const { $elemMatch = {}, ...operators } = ofList;
	const ofElement = withCondition($elemMatch, name, isRange(condition) ? condition : undefined);
	const changed = isEmpty(ofElement) ? operators : { ...operators, $elemMatch: ofElement };
	const edited = withCondition(others, list, isEmpty(changed) ? undefined : changed);
	return isRange(condition) ? edited : withCondition(edited, field, condition);
}

/** Gives a new filter, and leaves the old one as it was. */
export function editFilter<Kind extends keyof FilterEdits>(
	filter: Document,
	kind: Kind,
	payload: FilterEdits[Kind],
): Document {
	const edit = filterEdits[kind];
	const { field, list } = payload as FilterField;
	if (kind === 'mergeGeoQuery' || list === undefined) return edit(filter, payload);
	const place = { field, list };
	const edited = edit(withCondition({}, field, getFieldCondition(filter, place)), payload);
	return withFieldCondition(filter, place, getCondition(edited, field));
}
