/*
 * Checks what the cloud service has generated before the rest of the program uses it. Both readers
 * take the content out of the parsed answer, refuse names they don't know, and throw an Error that
 * says what was expected. What passes is returned as the same object, not a copy.
 */
import { isPlainRecord } from '@gannet/gannet-utils';

const queryParts = ['filter', 'project', 'collation', 'sort', 'skip', 'limit'] as const;

/** What has been generated, as texts in the syntax of the shell */
export interface AiContent {
	query?: { [Part in (typeof queryParts)[number]]?: string };
	aggregation?: { pipeline: string };
}

/**
 * Names may be missing, so an empty record passes too.
 */
const hasOnly = (record: object, names: readonly string[]) => Object.keys(record).every(name => names.includes(name));
const print = (value: unknown) => JSON.stringify(value, null, 2);

function getContent(answer: unknown): Record<string, unknown> {
	const content = (answer as { content?: unknown } | null)?.content;
	if (!isPlainRecord(content)) throw new Error('Unexpected response: expected content to be an object');
	return content;
}

/**
 * Gives undefined for null or a bare text, which the callers' check for a string then refuses.
 */
const getPipeline = (aggregation: unknown) => (aggregation as { pipeline?: unknown } | null)?.pipeline;

export function readQueryAnswer(answer: unknown): AiContent {
	const content = getContent(answer);
	if (!hasOnly(content, ['query', 'aggregation'])) {
		throw new Error('Unexpected keys in response: expected query and aggregation');
	}
	const { query, aggregation } = content;
	// Null and an empty text count as none, but an empty query object is enough.
	if (!query && !aggregation) throw new Error('Unexpected response: expected query or aggregation, got none');
	if (query) {
		if (!isPlainRecord(query)) throw new Error('Unexpected response: expected query to be an object');
		if (!hasOnly(query, queryParts)) {
			throw new Error(`Unexpected keys in response: expected ${queryParts.join(', ')}, aggregation`);
		}
		for (const part of queryParts) {
			const value = query[part];
			// A limit of 5 throws and '5' passes, while null counts as left out.
			if (value && typeof value !== 'string') {
				throw new Error(`Unexpected response: expected field ${part} to be a string, got ${print(value)}`);
			}
		}
	}
	if (aggregation && typeof getPipeline(aggregation) !== 'string') {
		throw new Error(`Unexpected response: expected aggregation pipeline to be a string, got ${print(aggregation)}`);
	}
	return content as AiContent;
}

/**
 * Stricter than the reader for queries, as a query beside the pipeline is refused, but content
 * without any aggregation passes.
 */
export function readAggregationAnswer(answer: unknown): AiContent {
	const content = getContent(answer);
	if (!hasOnly(content, ['aggregation'])) throw new Error('Unexpected keys in response: expected aggregation');
	const { aggregation } = content;
	if (aggregation && typeof getPipeline(aggregation) !== 'string') {
		throw new Error(`Unexpected response: expected aggregation to be a string, got ${getPipeline(aggregation)}`);
	}
	return content as AiContent;
}
