import type { Document } from '@gannet/bson';
import type { ExplainOption } from '../types';
import { AbstractCursor } from './abstract-cursor';

export type ExplainArgument = ExplainOption | { timeoutMS?: number };

export abstract class ExplainableCursor<T = Document> extends AbstractCursor<T> {
	/** Tells how the server would run this, in the detail that is asked for. */
	abstract explain(verbosity?: ExplainArgument, options?: { timeoutMS?: number }): Promise<Document>;

	/** A record given first may hold the verbosity, the time limit or both. */
	protected resolveExplainTimeoutOptions(
		first?: ExplainArgument,
		second?: { timeoutMS?: number },
	): { timeout?: { timeoutMS?: number }; explain?: ExplainOption } {
		if (first === undefined && second === undefined) return {};
		if (second !== undefined) return { explain: first as ExplainOption, timeout: second };
		if (typeof first !== 'object') return { explain: first };
		return {
			...('verbosity' in first && { explain: first }),
			...('timeoutMS' in first && { timeout: first }),
		};
	}
}
