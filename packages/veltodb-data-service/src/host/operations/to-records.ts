import { setField } from '@gannet/gannet-utils';
import { SORT_ORDERS } from '@gannet/shell-literal-parser';
import isEqual from 'lodash/isEqual';

/**
 * Documents that were read as maps, as plain records. A sort order stays a map where a record would put its fields into
 * another order.
 */
export function toRecords(value: unknown, name = ''): unknown {
	if (Array.isArray(value)) return value.map(item => toRecords(item));
	if (!(value instanceof Map)) return value;
	const fields = new Map([...value].map(([name, field]) => [name, toRecords(field, name)]));
	const record = {};
	for (const [name, field] of fields) setField(record, name, field);
	return SORT_ORDERS.includes(name) && !isEqual([...fields.keys()], Object.keys(record)) ? fields : record;
}
