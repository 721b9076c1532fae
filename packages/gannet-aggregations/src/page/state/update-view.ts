import { type Document, EJSON } from '@gannet/bson';
import type { FailedWrite } from '@gannet/driver';
import { confirmReplacement } from '@gannet/gannet-components/page';
import { Namespace } from '@gannet/veltodb-ns';
import { editorViewTypeOf, pipelineForMode, pipelineTextForMode } from './pipeline-mode';
import type { AggregationsAction, AggregationsThunk } from './store';
import { trackEvent } from './track-event';

export type UpdateViewAction =
	| { type: 'aggregations/update-view/VIEW_UPDATED'; storedView: string }
	| { type: 'aggregations/update-view/ERROR_UPDATING_VIEW'; error: string }
	| { type: 'aggregations/update-view/DISMISS_VIEW_UPDATE_ERROR' };

export function reduceUpdateViewError(error: string | null, action: AggregationsAction): string | null {
	switch (action.type) {
		case 'aggregations/update-view/ERROR_UPDATING_VIEW':
			return action.error;
		case 'aggregations/update-view/DISMISS_VIEW_UPDATE_ERROR':
		case 'gannet-aggregations/is-new-pipeline-confirm/newPipelineConfirmed':
		case 'gannet-aggregations/pipeline-builder/pipeline-ai/LoadGeneratedPipeline':
			return null;
		default:
			return error;
	}
}

/** What the view shows, and how: the same text for numbers that the server keeps in another type than they came in. */
export const printView = (source: string, pipeline: readonly Document[] | null) =>
	EJSON.stringify([source, pipeline ?? []]);

/** Asks when somebody else has changed the view since this tab has read or written it. */
const confirmReplacing =
	(viewName: string, wanted: string): AggregationsThunk<Promise<boolean>> =>
	(_dispatch, getState, { dataService }) => {
		const { database, collection } = new Namespace(viewName);
		return confirmReplacement({
			known: getState().storedView,
			wanted,
			async read() {
				const view = await dataService.collectionInfo(database, collection);
				return view ? printView(`${database}.${view.view_on}`, view.pipeline) : undefined;
			},
			question: {
				title: 'Are you sure you want to replace the view?',
				description: `"${viewName}" was changed elsewhere since you began to edit it. That change would be lost.`,
				buttonText: 'Replace View',
			},
		});
	};

/** Gives the view the pipeline of this tab, and shows it. */
export const updateView =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, pipelineBuilder, logger, workspaces, ...services }) => {
		const { connectionScopedAppRegistry, connectionInfoRef } = services;
		const { editViewName, namespace } = getState();
		dispatch({ type: 'aggregations/update-view/DISMISS_VIEW_UPDATE_ERROR' });
		if (!editViewName) return;
		try {
			const pipeline = pipelineForMode(getState(), pipelineBuilder);
			const pipelineText = pipelineTextForMode(getState(), pipelineBuilder);
			const storedView = printView(namespace, pipeline);
			if (!(await dispatch(confirmReplacing(editViewName, storedView)))) return;
			await dataService.updateCollection(editViewName, { viewOn: new Namespace(namespace).collection, pipeline });
			dispatch({ type: 'aggregations/update-view/VIEW_UPDATED', storedView });
			const properties = { num_stages: pipeline.length, editor_view_type: editorViewTypeOf(getState()) };
			dispatch(trackEvent('View Updated', properties));
			// Edits that were made meanwhile are still to be saved.
			const isModified = pipelineTextForMode(getState(), pipelineBuilder) !== pipelineText;
			const { id, name } = getState().saved;
			dispatch({ type: 'aggregations/saving-pipeline/APPLY', id, name, isModified });
			connectionScopedAppRegistry.emit('view-edited', editViewName);
			workspaces.openCollectionWorkspace(connectionInfoRef.current.id, editViewName);
		} catch (error) {
			logger.debug('Unexpected error updating view', error);
			dispatch({ type: 'aggregations/update-view/ERROR_UPDATING_VIEW', error: String(error) });
			// The view may have the new pipeline all the same, so the tabs that show it read it again.
			if ((error as FailedWrite).effect) connectionScopedAppRegistry.emit('view-edited', editViewName);
		}
	};
