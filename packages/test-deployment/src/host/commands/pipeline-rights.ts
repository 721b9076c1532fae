/*
 * Works out which rights a user needs for an aggregation, from the text of its pipeline and
 * without running it. The first stage decides what is needed on the collection itself, and stages
 * that reach other collections add their own. Inner pipelines are followed by recursion, so nested
 * lookups and facets count too.
 */
import type { Document } from '@gannet/bson';
import { isDocument } from '../query/values';
import { databaseOf } from '../storage/catalog';
import type { Right } from './context';

type RightsOf = (argument: Document, namespace: string) => Right[];

/** First stages that read no documents of the collection. */
const sources: Record<string, RightsOf> = {
	$collStats: (_, namespace) => [['collStats', namespace]],
	$indexStats: (_, namespace) => [['indexStats', namespace]],
	$listSearchIndexes: (_, namespace) => [['listSearchIndexes', namespace]],
	// Without allUsers, no right is asked for.
	$currentOp: ({ allUsers }) => (allUsers ? [['inprog']] : []),
	$documents: () => [],
};

/**
 * From the namespace shop.orders, { coll: 'x' } gives shop.x, and with db set to logs it gives
 * logs.x.
 */
const beside = (namespace: string, { db = databaseOf(namespace), coll }: Document) => `${db}.${coll}`;

/** Stages that read or write another collection. */
const others: Record<string, RightsOf> = {
	// An inner pipeline with a collection of its own is judged like a whole one, so it also brings
	// the right to read that collection.
	$lookup: ({ from, pipeline }, namespace) =>
		from ? pipelineRights(pipeline, beside(namespace, { coll: from })) : stageRights(pipeline, namespace),
	$graphLookup: ({ from }, namespace) => [['find', beside(namespace, { coll: from })]],
	$unionWith: ({ coll, pipeline }, namespace) =>
		coll ? pipelineRights(pipeline, beside(namespace, { coll })) : stageRights(pipeline, namespace),
	$facet: (facets, namespace) => Object.values(facets).flatMap(pipeline => stageRights(pipeline, namespace)),
	$out: (target, namespace) => ['insert', 'remove'].map(action => [action, beside(namespace, target)]),
	// A plain string arrives as { coll }, hence the fallback for into. If left out, both choices
	// count as writing: only whenMatched set to keepExisting leaves just insert, and
	// whenNotMatched set to discard leaves just update.
	$merge({ coll, into = coll, whenMatched, whenNotMatched }, namespace) {
		const target = beside(namespace, isDocument(into) ? into : { coll: into });
		const rights: Right[] = [];
		if (!['fail', 'keepExisting'].includes(whenMatched)) rights.push(['update', target]);
		if (!['fail', 'discard'].includes(whenNotMatched)) rights.push(['insert', target]);
		return rights;
	},
};

/** Whether the pipeline makes sense is asked later. */
const entriesOf = (pipeline: unknown): [name: string, argument: Document][] =>
	(Array.isArray(pipeline) ? pipeline : [])
		.flatMap(stage => (isDocument(stage) ? Object.entries(stage) : []))
		.map(([name, argument]) => [name, isDocument(argument) ? argument : { coll: argument }]);

const stageRights = (pipeline: unknown, namespace: string) =>
	entriesOf(pipeline).flatMap(([name, argument]) =>
		Object.hasOwn(others, name) ? (others[name] as RightsOf)(argument, namespace) : [],
	);

/** What a user must be allowed to do to run the pipeline on the collection. */
export function pipelineRights(pipeline: unknown, namespace: string): Right[] {
	// An empty or malformed pipeline falls back to an empty name, which is no source, and so needs
	// find like any ordinary read.
	const [[name, argument] = ['', {}]] = entriesOf(pipeline);
	const own: Right[] = Object.hasOwn(sources, name)
		? (sources[name] as RightsOf)(argument, namespace)
		: [['find', namespace]];
	return [...own, ...stageRights(pipeline, namespace)];
}
