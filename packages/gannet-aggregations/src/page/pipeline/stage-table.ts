import type { Document } from '@gannet/bson';
import {
	type Environment,
	FULL_SCAN_STAGES,
	OUT_STAGES,
	REQUIRED_AS_FIRST_STAGE,
	SKYLOFT,
	STAGE_OPERATORS,
} from '@gannet/query-vocabulary';
import { Namespace } from '@gannet/veltodb-ns';

type Stage = Document | undefined;

export const stageOperatorOf = (stage: Stage): string => Object.keys(stage ?? {})[0] ?? '';

const isIn = (rows: readonly { value: string }[]) => (operator: string) => rows.some(({ value }) => value === operator);

/** Such a stage writes the results to a collection. */
export const isOutputStage = isIn(OUT_STAGES);
const isFullScanStage = isIn(FULL_SCAN_STAGES);
const isFirstStage = isIn(REQUIRED_AS_FIRST_STAGE);
export const isSkyloftOnlyStage = isIn(STAGE_OPERATORS.filter(({ env }) => env.every(name => name === SKYLOFT)));
export const isSearchStage = (operator: string) => ['$search', '$searchMeta', '$vectorSearch'].includes(operator);

/** Whether running the pipeline writes. */
export const isWriting = (pipeline: readonly Document[]) => isOutputStage(stageOperatorOf(pipeline.at(-1)));

export const withoutOutputStage = (pipeline: Document[]) => (isWriting(pipeline) ? pipeline.slice(0, -1) : pipeline);

/** Such a pipeline waits for changes, and never ends. */
export const isEndless = ([first]: readonly Document[]) => stageOperatorOf(first) === '$changeStream';

/** The body that a new stage begins with. Its placeholders become stops in an editor, or else the text in them. */
export function defaultStageText(
	operator: string,
	{ env, comments, keepsStops = false }: { env: Environment; comments: boolean; keepsStops?: boolean },
): string {
	const rows = STAGE_OPERATORS.filter(({ value }) => value === operator);
	const row = rows.find(row => row.env.includes(env)) ?? rows[0];
	if (!row) return '{}';
	const text = `${comments ? row.comment : ''}${row.snippet || '{}'}`;
	return keepsStops ? text : text.replace(/\$\{\d+:?([a-z0-9.()]*)\}/gi, '$1');
}

/** The namespace that an output stage writes to, null when that isn't a collection of this deployment. */
export function getDestinationNamespace(namespace: string, stage: Stage): string | null {
	const operator = stageOperatorOf(stage);
	const value = stage?.[operator];
	if (!value || !isOutputStage(operator)) return null;
	const target = operator === '$merge' && typeof value !== 'string' ? value.into : value;
	if (!target) return null;
	if (typeof target === 'string') return `${new Namespace(namespace).database}.${target}`;
	const { s3, skyloft, db, coll } = target;
	return s3 || skyloft || !db || !coll ? null : `${db}.${coll}`;
}

interface PreviewLimits {
	/** How many documents are shown. */
	previewSize: number;
	/** How many documents reach a stage that reads all of them before it gives any. */
	sampleSize: number;
	totalDocumentCount?: number;
}

/** Whether a preview with these operators groups the first documents alone: the collection may have more. */
export const limitsGroups = (
	operators: readonly string[],
	{ sampleSize, totalDocumentCount }: Omit<PreviewLimits, 'previewSize'>,
): boolean => operators.some(isFullScanStage) && !(totalDocumentCount && totalDocumentCount <= sampleSize);

/** The pipeline that shows what a pipeline does without reading the whole collection. */
export function buildPreviewPipeline(pipeline: readonly Document[], limits: PreviewLimits): Document[] {
	if (isWriting(pipeline)) throw new Error('Cannot preview pipeline with last stage as output stage');
	const stages = pipeline.flatMap(stage =>
		limitsGroups([stageOperatorOf(stage)], limits) ? [{ $limit: limits.sampleSize }, stage] : [stage],
	);
	return isFirstStage(stageOperatorOf(stages.at(-1))) ? stages : [...stages, { $limit: limits.previewSize }];
}
