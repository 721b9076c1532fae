import type { Document } from '@gannet/bson';

/** A step of a query plan with the steps that feed it. */
export type Stage = Document;

const singleFields = ['inputStage', 'executionStages', 'innerStage', 'outerStage', 'thenStage', 'elseStage'] as const;
const listFields = ['shards', 'inputStages'] as const;
const childFields: readonly string[] = [...singleFields, ...listFields];

export function getChildStages(stage: Stage): Stage[] {
	return [
		...singleFields.flatMap(field => stage[field] ?? []),
		...listFields.flatMap(field => (Array.isArray(stage[field]) ? stage[field] : [])),
	];
}

/** A stage and everything below it, depth first. */
export function* walkStages(root: Stage): Generator<Stage> {
	yield root;
	for (const child of getChildStages(root)) yield* walkStages(child);
}

/** The fields that tell of the stage itself. */
export const withoutChildren = (stage: Stage): Stage =>
	Object.fromEntries(Object.entries(stage).filter(([field]) => !childFields.includes(field)));

/** A tree of the same form, in which each stage is replaced. */
export function mapStages(stage: Stage, replace: (stage: Stage) => Stage): Stage {
	const replaced = replace(stage);
	for (const field of childFields) {
		const child = stage[field];
		if (Array.isArray(child)) replaced[field] = child.map(each => mapStages(each, replace));
		else if (child) replaced[field] = mapStages(child, replace);
	}
	return replaced;
}
