/*
 * Builds a complete aggregations tab for tests: the real activation and store run over a fake data
 * service and mocked collaborators. The caller gets the store's functions next to the mocks, so a
 * test dispatches thunks and then checks the state, the recorded calls or the pipelines that were
 * sent. Mocks, store and abort controller are made anew in each call, so no two tabs share them.
 */
import type { Document } from '@gannet/bson';
import { FakeDataService } from '@gannet/data-service-types';
import { createNoopLogger } from '@gannet/gannet-logging';
import { type AllPreferences, ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import type { WorkspacesService } from '@gannet/gannet-workspaces/page';
import type { PipelineStorage, SavedPipeline } from '@gannet/my-queries-storage/page';
import { vi } from 'vitest';
import type { PipelineBuilder } from '../pipeline/pipeline-builder';
import { activateAggregations } from './activate';
import { isStageItem } from './cards';

export interface Setup {
	namespace?: string;
	pipelineText?: string;
	preferences?: Partial<AllPreferences>;
	/**
	 * Spread into the activation's options, so these keys are absent altogether when a test gives
	 * no view.
	 */
	view?: { editViewName: string; pipeline: Document[]; collation?: Document };
}

/** A tab over a fake deployment that answers each pipeline with one document, unless a test says otherwise. */
export function createTab({ namespace = 'shop.orders', pipelineText, preferences, view }: Setup = {}) {
	const dataService = new FakeDataService({ shop: { orders: {} } });
	// The typed rest parameter gives the recorded calls their argument types, which lets
	// getPipelines pick the pipeline out as the second argument.
	const aggregate = vi.fn(async (..._: Parameters<FakeDataService['aggregate']>): Promise<Document[]> => [{ _id: 1 }]);
	dataService.answers.aggregate = aggregate;
	// Serves as emit for all three registries, so events are recorded in one common order, but
	// their arguments don't tell which registry was used.
	const events = vi.fn();
	const openToast = vi.fn();
	const closeToast = vi.fn();
	const storage = {
		createOrUpdate: vi.fn(async (_id: string, pipeline: Partial<SavedPipeline>) => ({
			...pipeline,
			lastModified: new Date(),
		})),
		loadOne: vi.fn(async (_id: string): Promise<SavedPipeline | undefined> => undefined),
		loadMany: vi.fn(async () => [] as SavedPipeline[]),
		delete: vi.fn(async () => true),
	};
	const closing = new AbortController();
	const openCollectionWorkspace = vi.fn();
	const { store } = activateAggregations(
		{
			namespace,
			serverVersion: '7.0.0',
			isTimeSeries: false,
			env: 'on-prem',
			pipelineText,
			...view,
		},
		{
			dataService,
			preferences: new ReadOnlyPreferenceAccess(preferences),
			logger: createNoopLogger(),
			track: () => {},
			openToast,
			closeToast,
			pipelineStorage: storage as Partial<PipelineStorage> as PipelineStorage,
			workspaces: { openCollectionWorkspace } as Partial<WorkspacesService> as WorkspacesService,
			connectionInfoRef: { current: { id: 'a', connectionOptions: { connectionString: 'veltodb://a' } } },
			globalAppRegistry: { emit: events },
			connectionScopedAppRegistry: { emit: events },
			localAppRegistry: { emit: events },
		},
		closing.signal,
	);
	const { dispatch, getState } = store;
	// Drops the cards that aren't stages, so an index in this list can differ from the position in
	// cards.
	const getStages = () => getState().cards.filter(isStageItem);
	return {
		dataService,
		aggregate,
		events,
		openToast,
		closeToast,
		storage,
		closing,
		openCollectionWorkspace,
		dispatch,
		getState,
		getStages,
		getBuilder: (): PipelineBuilder => dispatch((_dispatch, _getState, { pipelineBuilder }) => pipelineBuilder),
		/** What the server was asked to run since the last time. */
		getPipelines() {
			const pipelines = aggregate.mock.calls.map(([, pipeline]) => pipeline);
			// Forgets the calls but keeps the implementation, so later requests are still
			// answered. After two requests the first call returns two pipelines and a second one
			// right after it returns an empty list.
			aggregate.mockClear();
			return pipelines;
		},
	};
}
