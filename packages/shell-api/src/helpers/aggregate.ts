/*
 * Runs an aggregation for a database or a collection alike: the target supplies the actual
 * opening, the rest is shared. The arguments are sorted into stages and options, announced, and
 * split into the parts that go to the target, with explain kept back. The cursor becomes the
 * shell's current one unless a plan was asked for.
 */
import type { Document } from '@gannet/bson';
import type { DriverAggregationCursor } from '@gannet/shell-service-provider';
import { AggregationCursor } from '../cursors';
import type { ShellApiWithVeltoClass } from '../framework/shell-classes';
import { isRecord } from './arguments';
import { adaptAggregateOptions } from './options';
import { shouldRunAggregationImmediately } from './results';

export const aggregateBackgroundOptionNotSupportedHelp =
	'the background option is not supported by the aggregate method and will be ignored, use runCommand to use { background: true } with Skyloft Data Federation';

/** A list of stages with options, or each stage as an argument of its own. */
export function readAggregateArguments(args: readonly unknown[]): { pipeline: Document[]; options: Document } {
	const [first, second] = args;
	// With ({ $match: {} }, { $limit: 1 }) both arguments are stages, so this form has no room for
	// options.
	if (first && !Array.isArray(first)) return { pipeline: args as Document[], options: {} };
	return { pipeline: (first as Document[]) || [], options: (second as Document) || {} };
}

interface Aggregated extends ShellApiWithVeltoClass {
	_openAggregation(
		pipeline: Document[],
		options: Document,
		databaseOptions: Document,
	): Promise<DriverAggregationCursor>;
}

/** What `aggregate` of a database and of a collection have in common. */
export async function aggregate(
	target: Aggregated,
	args: readonly unknown[],
	announce: (args: Document) => void,
): Promise<AggregationCursor | Document> {
	const { pipeline, options } = readAggregateArguments(args);
	const { _instanceState: state, _velto: velto } = target;
	// Options may be whatever the user typed, and `in` throws on a primitive.
	if (isRecord(options) && 'background' in options) await state.printWarning(aggregateBackgroundOptionNotSupportedHelp);
	announce({ options, pipeline });
	const { aggOptions, dbOptions, explain } = adaptAggregateOptions(options);
	const cursor = new AggregationCursor(velto, await target._openAggregation(pipeline, aggOptions, dbOptions));
	if (explain !== undefined) return cursor.explain(explain);
	if (shouldRunAggregationImmediately(pipeline)) await cursor.hasNext();
	// Stands last, so a plan or a failure above doesn't replace the cursor that "it" goes on with.
	state.currentCursor = cursor;
	return cursor;
}
