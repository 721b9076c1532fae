/*
 * Turns a caller's explain option into an Explain and wraps a command so that the server tells its
 * plan. fromOptions gives undefined when nothing was asked for; otherwise its result can go to
 * decorateWithExplain.
 */
import type { Document } from '@gannet/bson';
import { VeltoAPIError } from '../errors';
import type { ExplainOption } from './types';

export const ExplainVerbosity = Object.freeze({
	queryPlanner: 'queryPlanner',
	queryPlannerExtended: 'queryPlannerExtended',
	executionStats: 'executionStats',
	allPlansExecution: 'allPlansExecution',
} as const);
export type ExplainVerbosity = keyof typeof ExplainVerbosity;

/** A request to tell how a command would run instead of running it. */
export class Explain {
	readonly verbosity: ExplainVerbosity;
	/**
	 * Only declared, so the property doesn't exist unless the constructor is given a limit.
	 */
	declare readonly maxTimeMS?: number;

	constructor(verbosity: ExplainVerbosity | boolean, maxTimeMS?: number) {
		if (typeof verbosity === 'boolean') this.verbosity = verbosity ? 'allPlansExecution' : 'queryPlanner';
		else this.verbosity = verbosity;
		if (maxTimeMS !== undefined) this.maxTimeMS = maxTimeMS;
	}

	static fromOptions({ explain }: { explain?: ExplainOption } = {}): Explain | undefined {
		// Only a missing option means no explanation: false still gives an Explain, with
		// queryPlanner.
		if (explain === undefined) return undefined;
		return typeof explain === 'object' ? new Explain(explain.verbosity, explain.maxTimeMS) : new Explain(explain);
	}
}

export function validateExplainTimeoutOptions(
	options: { timeoutMS?: number; maxTimeMS?: number },
	explain?: { maxTimeMS?: number },
): void {
	// Comparing with undefined makes a timeoutMS of 0 count as given, so it conflicts with either
	// maxTimeMS too.
	if (options.timeoutMS !== undefined && (options.maxTimeMS !== undefined || explain?.maxTimeMS !== undefined)) {
		throw new VeltoAPIError('Cannot use maxTimeMS with timeoutMS for explain commands.');
	}
}

export const decorateWithExplain = (command: Document, { verbosity, maxTimeMS }: Explain): Document => ({
	explain: command,
	verbosity,
	...(typeof maxTimeMS === 'number' && { maxTimeMS }),
});
