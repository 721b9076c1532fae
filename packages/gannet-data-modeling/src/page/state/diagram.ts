/*
 * Holds the thunks that edit, open, import, rename and delete diagrams. An edit gets an id and a
 * time, is tried on the replayed model, joins the log in the state, and is then saved as part of
 * the whole diagram without anyone waiting for it. Failures of the storage become toasts with
 * fixed ids, so that a later success can close them. In the other direction, the two `follow`
 * thunks bring the state in line with what was saved or deleted, by this tab or another.
 */
import {
	applyEditToModel,
	buildModelFromEdits,
	type DataModelDescription,
	type DiagramEdit,
	findEditProblems,
	type Relationship,
} from '@gannet/data-model-log';
import { showConfirmation, showPrompt } from '@gannet/gannet-components/page';
import { type DiagramState, toStoredDiagram } from './diagram-reducer';
import type { DataModelingThunk } from './store';

/**
 * The conditional type goes through the union one edit type at a time. A plain `Omit` on the union
 * would keep only the fields that all edits share.
 */
type WithoutIdentity<Edit> = Edit extends DiagramEdit ? Omit<Edit, 'id' | 'timestamp'> : never;

const getModel = ({ edits }: DiagramState) => buildModelFromEdits(edits.current);

/**
 * One id per diagram, so a successful save of one doesn't close the warning about another.
 */
const getSaveErrorId = (id: string) => `data-modeling-save-error--${id}`;
const openErrorId = 'data-modeling-file-read-error';
const deleteErrorId = 'data-modeling-delete-error';

export const saveDiagram =
	(): DataModelingThunk<Promise<void>> =>
	async (_dispatch, getState, { dataModelStorage, openToast, closeToast }) => {
		// The record is taken before the first wait. Edits made or diagrams opened during the save
		// change neither what is written nor which toast is meant.
		const record = toStoredDiagram(getState());
		// A rejected save counts the same as one that answers false.
		if (await dataModelStorage.save(record).catch(() => false)) {
			closeToast(getSaveErrorId(record.id));
			return;
		}
		openToast(getSaveErrorId(record.id), {
			variant: 'warning',
			title: 'The diagram could not be saved',
			description: `The latest changes to “${record.name}” are in this window only. The next change tries to save them again.`,
		});
	};

function findProblems(diagram: DiagramState, edit: DiagramEdit): string[] {
	// The shape is checked first, so that only a well-formed edit is tried on the model.
	const problems = findEditProblems(edit);
	if (problems.length > 0) return problems;
	try {
		// The result is thrown away: this is a trial whose only outcome is whether it throws, as
		// it does for an update of a relationship that isn't there.
		applyEditToModel(getModel(diagram), edit);
		return [];
	} catch (error) {
		return [(error as Error).message];
	}
}

/** The one way in which an edit joins the log. False tells that it was refused. */
export const applyEdit =
	(fields: WithoutIdentity<DiagramEdit>): DataModelingThunk<boolean> =>
	(dispatch, getState) => {
		const { diagram } = getState();
		if (!diagram) return false;
		const edit: DiagramEdit = { ...fields, id: crypto.randomUUID(), timestamp: new Date().toISOString() };
		const errors = findProblems(diagram, edit);
		if (errors.length > 0) {
			dispatch({ type: 'data-modeling/diagram/APPLY_EDIT_FAILED', errors });
			return false;
		}
		// The state has to change before the save, because `saveDiagram` reads the diagram from
		// it.
		dispatch({ type: 'data-modeling/diagram/APPLY_EDIT', edit });
		void dispatch(saveDiagram());
		// True means that the edit is in the log, not that it is on the disk.
		return true;
	};

export const undoEdit = (): DataModelingThunk => dispatch => {
	dispatch({ type: 'data-modeling/diagram/UNDO_EDIT' });
	void dispatch(saveDiagram());
};

export const redoEdit = (): DataModelingThunk => dispatch => {
	dispatch({ type: 'data-modeling/diagram/REDO_EDIT' });
	void dispatch(saveDiagram());
};

export const moveCollection =
	(ns: string, newPosition: readonly [number, number]): DataModelingThunk =>
	dispatch =>
		void dispatch(applyEdit({ type: 'MoveCollection', ns, newPosition }));

export const selectRelationship =
	(relationshipId: string): DataModelingThunk =>
	(dispatch, _getState, { track }) => {
		dispatch({ type: 'data-modeling/diagram/RELATIONSHIP_SELECTED', relationshipId });
		track('Data Modeling Relationship Form Opened', {});
	};

export const updateRelationship =
	(relationship: Relationship): DataModelingThunk =>
	dispatch =>
		void dispatch(applyEdit({ type: 'UpdateRelationship', relationship }));

const countRelationships = ({ diagram }: { diagram: DiagramState | null }) =>
	diagram ? getModel(diagram).relationships.length : 0;

/** Adds a relationship that begins at the collection, for the user to complete. */
export const createRelationship =
	(ns: string): DataModelingThunk =>
	(dispatch, getState, { track }) => {
		const id = crypto.randomUUID();
		const end = { cardinality: 1, fields: null };
		// The second end has no collection yet, and neither end has fields; null marks what is
		// still to be chosen.
		const relationship: Relationship = {
			id,
			relationship: [
				{ ...end, ns },
				{ ...end, ns: null },
			],
			isInferred: false,
		};
		// A refused edit must end here, or a relationship that isn't in the model would be
		// selected.
		if (!dispatch(applyEdit({ type: 'AddRelationship', relationship }))) return;
		dispatch({ type: 'data-modeling/diagram/RELATIONSHIP_SELECTED', relationshipId: id });
		// The state is read again after the edit, so the first relationship is counted as 1.
		track('Data Modeling Relationship Added', { num_relationships: countRelationships(getState()) });
	};

export const deleteRelationship =
	(relationshipId: string): DataModelingThunk =>
	(dispatch, getState, { track }) => {
		// No deselecting is needed here: the reducer drops a selection that the new log no longer
		// contains.
		if (!dispatch(applyEdit({ type: 'RemoveRelationship', relationshipId }))) return;
		track('Data Modeling Relationship Deleted', { num_relationships: countRelationships(getState()) });
	};

const showOpenError =
	(message: string): DataModelingThunk =>
	(_dispatch, _getState, { openToast }) =>
		openToast(openErrorId, {
			variant: 'warning',
			title: 'Error opening diagram',
			description: message,
		});

/** Shows a diagram in the tab. False tells that its edits don't fit together. */
export const openDiagram =
	(diagram: DataModelDescription): DataModelingThunk<boolean> =>
	(dispatch, _getState, { closeToast }) => {
		closeToast(openErrorId);
		// `OPEN_DIAGRAM` takes the edits without replaying them, so they are tried here. On
		// failure the diagram that was open before stays open.
		try {
			buildModelFromEdits(diagram.edits);
		} catch (error) {
			dispatch(showOpenError((error as Error).message));
			return false;
		}
		dispatch({ type: 'data-modeling/diagram/OPEN_DIAGRAM', diagram });
		return true;
	};

export const importDiagram =
	(file: File): DataModelingThunk<Promise<void>> =>
	async (dispatch, _getState, { dataModelStorage, track }) => {
		try {
			const { readDiagramFile, uniqueDiagramName } = await import('../../diagram-file');
			const { name, edits } = readDiagramFile(await file.text());
			const names = (await dataModelStorage.loadAll()).map(record => record.name);
			const now = new Date().toISOString();
			// The new id keeps an import from replacing a stored diagram, even the one the file
			// was made from. The edits keep their own ids.
			const diagram = {
				id: crypto.randomUUID(),
				name: uniqueDiagramName(names, name),
				connectionId: null,
				createdAt: now,
				updatedAt: now,
				edits,
			};
			// Opening comes first because `saveDiagram` stores the open diagram. Edits that can't
			// be replayed therefore never reach the storage.
			if (!dispatch(openDiagram(diagram))) return;
			track('Data Modeling Diagram Imported', {});
			void dispatch(saveDiagram());
		} catch (error) {
			dispatch(showOpenError((error as Error).message || 'File read error'));
		}
	};

export const deleteDiagram =
	(id: string): DataModelingThunk<Promise<void>> =>
	async (_dispatch, _getState, { dataModelStorage, openToast, closeToast }) => {
		const isConfirmed = await showConfirmation({
			title: 'Are you sure you want to delete this diagram?',
			description: 'This action can not be undone',
			variant: 'danger',
		});
		if (!isConfirmed) return;
		closeToast(deleteErrorId);
		// Every tab that shows the diagram hears of it from the storage.
		if (await dataModelStorage.delete(id)) {
			// A warning about unsaved changes has no meaning once the diagram is gone.
			closeToast(getSaveErrorId(id));
			return;
		}
		openToast(deleteErrorId, {
			variant: 'warning',
			title: 'The diagram could not be deleted',
			description: 'Its file is still on the disk.',
		});
	};

export const renameDiagram =
	(id: string): DataModelingThunk<Promise<void>> =>
	async (_dispatch, _getState, { dataModelStorage, openToast, closeToast }) => {
		const stored = await dataModelStorage.load(id);
		if (!stored) return;
		const name = await showPrompt({ title: 'Rename diagram', label: 'Name', defaultValue: stored.name });
		if (!name) return;
		// The diagram may have been edited while the prompt was open. Saving `stored` would put
		// the older edits back, so the record is looked up again.
		const current = dataModelStorage.list.state.items.find(record => record.id === id) ?? stored;
		if (await dataModelStorage.save({ ...current, name }).catch(() => false)) {
			closeToast(getSaveErrorId(id));
			return;
		}
		openToast(getSaveErrorId(id), {
			variant: 'warning',
			title: 'The diagram could not be renamed',
			description: `Its new name “${name}” is in this window only.`,
		});
	};

/**
 * Logs are compared by the ids of their edits in order: [A, B] and [A, C] differ although their
 * lengths agree.
 */
const isSameLog = (a: readonly DiagramEdit[], b: readonly DiagramEdit[]) =>
	a === b || (a.length === b.length && a.every(({ id }, index) => id === b[index]?.id));

/** Takes over what was changed elsewhere: another tab may show the same diagram, or rename it in the list. */
export const followSavedDiagram =
	(record: DataModelDescription): DataModelingThunk =>
	(dispatch, getState) => {
		const { diagram } = getState();
		if (diagram?.id !== record.id) return;
		const { id, name } = record;
		if (name !== diagram.name) dispatch({ type: 'data-modeling/diagram/RENAME_DIAGRAM', id, name });
		// A tab's own saves arrive here too. After an undo the saved log equals the current one,
		// and without this check the takeover would empty `next`, leaving nothing to redo.
		if (!isSameLog(record.edits, diagram.edits.current)) {
			dispatch({ type: 'data-modeling/diagram/DIAGRAM_CHANGED_ELSEWHERE', diagram: record });
		}
	};

/**
 * The reducer gets no id for a deletion, so whether it concerns the open diagram is decided here.
 */
export const followDeletedDiagram =
	(id: string): DataModelingThunk =>
	(dispatch, getState) =>
		void dispatch({ type: 'data-modeling/diagram/DELETE_DIAGRAM', isCurrent: getState().diagram?.id === id });
