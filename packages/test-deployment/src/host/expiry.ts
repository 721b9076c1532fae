import type { Document } from '@gannet/bson';
import type { Deployment } from './deployment';
import { toNumber } from './query/numbers';
import { valuesAt } from './query/paths';
import type { Collection } from './storage/collection';

const minute = 60_000;

/** Removes what has outlived its time: idle cursors and sessions, and documents that go by a date of theirs. */
export function expire(deployment: Deployment) {
	const { servers, sessions, catalog } = deployment;
	const now = deployment.now().getTime();
	for (const { cursors } of servers)
		for (const [id, { lastUsedAt }] of cursors) if (now - lastUsedAt > 10 * minute) cursors.delete(id);
	for (const [id, { lastUsedAt, transaction }] of sessions) {
		if (now - lastUsedAt <= 30 * minute) continue;
		transaction?.abort();
		sessions.delete(id);
	}
	for (const collection of catalog.values())
		for (const rule of rulesOf(collection))
			for (const [key, document] of collection.documents)
				if (dateOf(document, rule.field) + rule.age <= now) collection.remove(key);
}

/** An index on a date, a time series or a clustered collection may say how old its documents get. */
function rulesOf({ options, indexes }: Collection): { field: string; age: number }[] {
	const own: Document = { ...options, key: { [options.timeseries?.timeField ?? '_id']: 1 } };
	return [own, ...indexes.map(({ specification }) => specification)]
		.filter(({ expireAfterSeconds }) => expireAfterSeconds !== undefined)
		.map(({ key, expireAfterSeconds }) => ({
			field: Object.keys(key)[0] as string,
			age: toNumber(expireAfterSeconds) * 1000,
		}));
}

/** The earliest one counts; a document without any stays. */
function dateOf(document: Document, field: string): number {
	const dates = valuesAt(document, field.split('.')).filter(value => value instanceof Date);
	return Math.min(...dates.map(Number));
}
