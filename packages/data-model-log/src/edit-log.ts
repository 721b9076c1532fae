import get from 'lodash/get';
import { type DiagramEdit, type DiagramModel, diagramEditSchema } from './description';
import { memoizeByIdentity } from './memoize-by-identity';

/** The model after one more edit. */
export function applyEditToModel(model: DiagramModel, edit: DiagramEdit): DiagramModel {
	const { collections, relationships } = model;
	switch (edit.type) {
		case 'SetModel':
			return edit.model;
		case 'AddRelationship':
			return { ...model, relationships: [...relationships, edit.relationship] };
		case 'RemoveRelationship':
			return { ...model, relationships: relationships.filter(({ id }) => id !== edit.relationshipId) };
		case 'UpdateRelationship': {
			const index = relationships.findIndex(({ id }) => id === edit.relationship.id);
			if (index < 0) throw new Error('Can not update non-existent relationship');
			return { ...model, relationships: relationships.with(index, edit.relationship) };
		}
		case 'MoveCollection': {
			const displayPosition = edit.newPosition;
			return {
				...model,
				collections: collections.map(each => (each.ns === edit.ns ? { ...each, displayPosition } : each)),
			};
		}
	}
}

/** Where the log begins to count, with the model that stands there. */
function findLastModel(edits: readonly DiagramEdit[]) {
	const index = edits.findLastIndex(({ type }) => type === 'SetModel');
	const edit = edits[index];
	if (edit?.type !== 'SetModel') throw new Error('No diagram model found.');
	return { index, model: edit.model };
}

/** Replays a log. A log is never changed in place, so the same one gives the same model. */
export const buildModelFromEdits = memoizeByIdentity((edits: readonly DiagramEdit[]): DiagramModel => {
	const { index, model } = findLastModel(edits);
	return edits.slice(index + 1).reduce(applyEditToModel, model);
});

/** The databases that a log is about, also when it can't be replayed: no later edit adds or removes a collection. */
export const getDatabases = memoizeByIdentity((edits: readonly DiagramEdit[]): readonly string[] => {
	const { collections } = findLastModel(edits).model;
	return [...new Set(collections.map(({ ns }) => ns.replace(/\..*/s, '')))];
});

/** What is wrong with an edit, a message for each problem. */
export function findEditProblems(edit: unknown): string[] {
	const problems = diagramEditSchema.safeParse(edit).error?.issues ?? [];
	return problems.map(({ path, message }) =>
		get(edit, path) === undefined ? `'${path}' is required` : `Invalid field '${path}': ${message}`,
	);
}
