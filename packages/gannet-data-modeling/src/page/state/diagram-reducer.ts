/*
 * Computes the next state of the open diagram from an action. The list of edits is the source, and
 * the model is replayed from it when needed instead of being kept. Opening a diagram or finishing
 * an analysis replaces whatever was there, while the other actions go to a second reducer that
 * runs only while a diagram is open. There, changes to the edits pass through `withEdits`, which
 * replays them. `toStoredDiagram` leads back to the record for the storage, without undone edits,
 * selection or errors.
 */
import { buildModelFromEdits, type DataModelDescription, type DiagramEdit } from '@gannet/data-model-log';
import type { DataModelingAction } from './actions';

/** A collection by its namespace, or a relationship by its id. */
interface SelectedItem {
	readonly type: 'collection' | 'relationship';
	readonly id: string;
}

export interface DiagramState extends Omit<DataModelDescription, 'edits'> {
	readonly edits: {
		/** All but the first can be undone. */
		readonly current: readonly DiagramEdit[];
		/** What was undone and can be done again, the edit that was undone last at the end. */
		readonly next: readonly DiagramEdit[];
	};
	readonly selectedItems: SelectedItem | null;
	/** Why the last edit was refused. */
	readonly editErrors?: readonly string[];
}

/** The state with other edits. What is no longer in the diagram isn't selected either. */
function withEdits(state: DiagramState, edits: DiagramState['edits']): DiagramState {
	const { selectedItems } = state;
	// A log that doesn't fit together makes this throw inside the reducer, so `applyEdit` tries an
	// edit out before dispatching it.
	const { collections, relationships } = buildModelFromEdits(edits.current);
	// With nothing selected the second branch compares each id with undefined, finds none, and the
	// selection stays null.
	const isThere =
		selectedItems?.type === 'collection'
			? collections.some(({ ns }) => ns === selectedItems.id)
			: relationships.some(({ id }) => id === selectedItems?.id);
	return {
		...state,
		edits,
		selectedItems: isThere ? selectedItems : null,
		editErrors: undefined,
		updatedAt: new Date().toISOString(),
	};
}

function reduceOpenDiagram(state: DiagramState, action: DataModelingAction): DiagramState | null {
	const { current, next } = state.edits;
	switch (action.type) {
		case 'data-modeling/diagram/APPLY_EDIT':
			// The undone edits followed from the old log, so a new edit drops them.
			return withEdits(state, { current: [...current, action.edit], next: [] });
		case 'data-modeling/diagram/APPLY_EDIT_FAILED':
			return { ...state, editErrors: action.errors };
		case 'data-modeling/diagram/UNDO_EDIT':
			if (current.length < 2) return state;
			// From [A, B, C], two undos leave [A] with `next` as [C, B], so redo takes B first,
			// from the end.
			return withEdits(state, { current: current.slice(0, -1), next: [...next, ...current.slice(-1)] });
		case 'data-modeling/diagram/REDO_EDIT':
			if (next.length === 0) return state;
			return withEdits(state, { current: [...current, ...next.slice(-1)], next: next.slice(0, -1) });
		case 'data-modeling/diagram/DIAGRAM_CHANGED_ELSEWHERE':
			// The record's own time has to come after the spread, or the time of this takeover
			// would replace it.
			return {
				...withEdits(state, { current: action.diagram.edits, next: [] }),
				updatedAt: action.diagram.updatedAt,
			};
		case 'data-modeling/diagram/RENAME_DIAGRAM':
			if (action.id !== state.id) return state;
			return { ...state, name: action.name, updatedAt: new Date().toISOString() };
		case 'data-modeling/diagram/DELETE_DIAGRAM':
			return action.isCurrent ? null : state;
		case 'data-modeling/diagram/COLLECTION_SELECTED':
			return { ...state, selectedItems: { type: 'collection', id: action.namespace } };
		case 'data-modeling/diagram/RELATIONSHIP_SELECTED':
			return { ...state, selectedItems: { type: 'relationship', id: action.relationshipId } };
		case 'data-modeling/diagram/DIAGRAM_BACKGROUND_SELECTED':
			return { ...state, selectedItems: null };
		default:
			return state;
	}
}

export function reduceDiagram(state: DiagramState | null, action: DataModelingAction): DiagramState | null {
	switch (action.type) {
		case 'data-modeling/diagram/OPEN_DIAGRAM': {
			const { edits, ...record } = action.diagram;
			return { ...record, edits: { current: edits, next: [] }, selectedItems: null };
		}
		case 'data-modeling/analysis-stats/ANALYSIS_FINISHED': {
			const now = new Date().toISOString();
			// A position of { x: 5, y: 6 } becomes the pair [5, 6].
			const collections = action.collections.map(({ ns, schema, position }) => ({
				ns,
				jsonSchema: schema,
				displayPosition: [position.x, position.y] as const,
				indexes: [],
			}));
			const model = { collections, relationships: action.relations };
			// The whole result is one `SetModel` edit. Being the first, it can't be undone.
			return {
				id: crypto.randomUUID(),
				name: action.name,
				connectionId: action.connectionId,
				createdAt: now,
				updatedAt: now,
				edits: { current: [{ id: crypto.randomUUID(), timestamp: now, type: 'SetModel', model }], next: [] },
				selectedItems: null,
			};
		}
		default:
			// With no open diagram the state stays null, whatever the action.
			return state && reduceOpenDiagram(state, action);
	}
}

/** The open diagram as it is stored. */
export function toStoredDiagram({ diagram }: { diagram: DiagramState | null }): DataModelDescription {
	if (!diagram) throw new Error('No current diagram in state');
	const { id, connectionId, name, edits, createdAt, updatedAt } = diagram;
	return { id, connectionId, name, edits: edits.current, createdAt, updatedAt };
}
