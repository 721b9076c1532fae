/*
 * Inspects and clears the query plan cache of one collection. All the work goes through the
 * collection handed to the constructor, as a planCacheClear command or an aggregation, and nothing
 * is remembered between calls. The two deprecated methods send nothing and throw an error that
 * points to list. The registration at the end tells the framework which methods give promises and
 * from which server version list may be used.
 */
import type { Document } from '@gannet/bson';
import { VeltoshDeprecatedError } from '@gannet/shell-errors';
import type { Collection } from './collection/collection';
import type { AggregationCursor } from './cursors';
import { asPrintable } from './framework/markers';
import { since } from './framework/metadata';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';

/** The ways to run queries that the server remembers for a collection. */
export class PlanCache extends ShellApiWithVeltoClass {
	constructor(readonly _collection: Collection) {
		super(_collection._velto);
	}

	override [asPrintable](): string {
		return `PlanCache for collection ${this._collection._name}.`;
	}

	async clear(): Promise<Document> {
		return this._collection.runCommand('planCacheClear');
	}

	/**
	 * Projection and sort enter the command only when they are given, so a call with just { a: 1 }
	 * sends { query: { a: 1 } } and no empty fields.
	 */
	async clearPlansByQuery(query: Document, projection?: Document, sort?: Document): Promise<Document> {
		return this._collection.runCommand('planCacheClear', {
			query,
			...(projection && { projection }),
			...(sort && { sort }),
		});
	}

	/**
	 * The stage $planCacheStats has to open the pipeline, so the caller's stages are put behind it
	 * and work on its output. The cursor is read to its end, so the whole result is held in
	 * memory.
	 */
	async list(pipeline: Document[] = []): Promise<Document[]> {
		const cursor = await this._collection.aggregate([{ $planCacheStats: {} }, ...pipeline]);
		return (cursor as AggregationCursor).toArray();
	}

	listQueryShapes(): never {
		return refuse('listQueryShapes');
	}

	getPlansByQuery(): never {
		return refuse('getPlansByQuery');
	}
}

/**
 * The return type never lets the callers write return refuse(...) and still promise no value.
 */
function refuse(method: string): never {
	throw new VeltoshDeprecatedError(`PlanCache.${method} was deprecated, please use PlanCache.list instead`);
}

registerClass(PlanCache, {
	name: 'PlanCache',
	methods: {
		clear: { returnsPromise: true, apiVersions: [] },
		clearPlansByQuery: { returnsPromise: true, apiVersions: [] },
		list: { returnsPromise: true, apiVersions: [], serverVersions: since('4.4.0') },
		listQueryShapes: { deprecated: true },
		getPlansByQuery: { deprecated: true },
	},
});
