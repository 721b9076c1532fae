import type { IndexDefinition } from '@gannet/data-service-types';
import type { IndexChange } from '../state/fetching';
import type { RegularIndexes } from '../state/regular-indexes';

export interface IndexRow {
	/** Of the row. */
	readonly id: string;
	readonly name: string;
	readonly type: string;
	/** Missing when the server didn't tell it. */
	readonly size?: number;
	readonly relativeSize?: number;
	readonly status: 'ready' | 'inprogress' | 'failed' | 'building' | IndexChange['change'];
	/** Why it couldn't be built. */
	readonly error?: string;
	readonly keys: readonly { readonly field: string; readonly value: unknown }[];
	/** What the server tells of a finished index. */
	readonly index?: IndexDefinition;
}

const unknownSize = { size: 0, relativeSize: 0 };

/** All indexes, finished or not. One that is being built hides what the server lists under its name. */
export function toIndexRows({
	indexes,
	inProgressIndexes,
	rollingIndexes,
	pending,
}: Pick<RegularIndexes, 'indexes' | 'inProgressIndexes' | 'rollingIndexes' | 'pending'>): IndexRow[] {
	const unfinished = new Set([
		...rollingIndexes.map(({ indexName }) => indexName),
		...inProgressIndexes.filter(({ status }) => status === 'inprogress').map(({ name }) => name),
	]);
	return [
		...indexes
			.filter(({ name }) => !unfinished.has(name))
			.map((index): IndexRow => {
				const { name, type, size, relativeSize, fields } = index;
				const status = pending.find(change => change.name === name)?.change ?? 'ready';
				return { id: name, name, type, size, relativeSize, status, keys: fields, index };
			}),
		...inProgressIndexes.map(
			({ id, name, status, error, fields }): IndexRow => ({
				id,
				name,
				type: 'unknown',
				...unknownSize,
				status,
				error,
				keys: fields,
			}),
		),
		...rollingIndexes.map(
			({ indexName, indexType, keys }): IndexRow => ({
				id: `rollingIndex-${indexName}`,
				name: indexName,
				type: indexType.label,
				...unknownSize,
				status: 'building',
				keys: keys.map(({ name, value }) => ({ field: name, value })),
			}),
		),
	];
}

/** What the column of properties is sorted by. */
export const getPropertyKey = ({ index }: IndexRow): string =>
	index?.cardinality === 'compound' ? 'compound' : (index?.properties[0] ?? '');
