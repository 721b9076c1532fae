/*
 * Holds the state of the indexes page for one collection and the single store its components read
 * and dispatch to. An action passes through one root reducer, which hands it to the reducers of
 * the regular indexes, the search indexes, the index draft and the guidance, and settles the
 * visible list, the write state and the collection stats itself. Thunks get the services beside
 * the state, so reducers stay free of side effects. The facts about the collection enter once with
 * the initial state and are only carried along after that.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import type { DataService } from '@gannet/data-service-types';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { closeToast, openToast } from '@gannet/gannet-components/page';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { CollectionModel } from '@gannet/instance-model';
import {
	type CreateIndexAction,
	type CreateIndexState,
	createInitialIndex,
	isIndexEdited,
	reduceCreateIndex,
} from './create-index';
import { type GuidanceAction, type GuidanceState, noGuidance, reduceGuidance } from './guidance';
import {
	noRegularIndexes,
	type RegularIndexes,
	type RegularIndexesAction,
	reduceRegularIndexes,
} from './regular-indexes';
import type { RollingIndexesService } from './rolling-indexes';
import {
	getSearchIndexTitle,
	isSearchIndexEdited,
	noSearchIndexes,
	reduceSearchIndexes,
	type SearchIndexes,
	type SearchIndexesAction,
} from './search-indexes';

export type IndexView = 'regular-indexes' | 'search-indexes';

/** Missing while they aren't known. */
type CollectionStats = Pick<CollectionModel, 'index_count' | 'index_size'>;

/** What never changes about a collection. */
interface Facts {
	readonly namespace: string;
	readonly serverVersion: string;
	readonly isReadonlyView: boolean;
	readonly isSearchIndexesSupported: boolean;
	/** Whether the cloud service can build an index on one member after the other. */
	readonly isRollingBuildSupported: boolean;
}

export interface IndexesState extends Facts {
	/** Without a server that takes writes there is no list of search indexes. */
	readonly isWritable: boolean;
	readonly indexView: IndexView;
	readonly regularIndexes: RegularIndexes;
	readonly searchIndexes: SearchIndexes;
	readonly createIndex: CreateIndexState;
	readonly guidance: GuidanceState;
	readonly collectionStats: CollectionStats;
}

export type IndexesAction =
	| { type: 'gannet-indexes/index-list/index-view-changed'; view: IndexView }
	| { type: 'gannet-indexes/CollectionStatsFetchedCollection'; collection: CollectionStats }
	| { type: 'indexes/is-writable/WRITE_STATE_CHANGED'; isWritable: boolean }
	| RegularIndexesAction
	| SearchIndexesAction
	| CreateIndexAction
	| GuidanceAction;

interface IndexesServices {
	dataService: DataService;
	collection: Pick<CollectionModel, 'fetch'>;
	/**
	 * A ref and not the connection itself, so a thunk should read `current` when it needs it and
	 * not keep an earlier value.
	 */
	connectionInfoRef: { readonly current: ConnectionInfo };
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
	track: TrackFunction;
	openToast: typeof openToast;
	closeToast: typeof closeToast;
	/** Only for clusters that can build indexes so. */
	rollingIndexesService?: RollingIndexesService;
	/** The timers of the lists on the screen. */
	pollers: Map<IndexView, ReturnType<typeof setInterval>>;
	/** Aborted with the tab. */
	signal: AbortSignal;
}

/**
 * The shape of the asynchronous work on this page: a thunk can read the whole state, use the
 * services and dispatch any action of the union above.
 */
export type IndexesThunk<Result = void> = FeatureThunk<Result, IndexesState, IndexesServices, IndexesAction>;

/**
 * Opening a dialog that creates an index also turns to the list of that kind. With the search
 * indexes on screen, create-index-shown gives 'regular-indexes', and the view stays there when the
 * dialog is hidden, as that action falls to the default.
 */
function reduceIndexView(view: IndexView, action: IndexesAction): IndexView {
	switch (action.type) {
		case 'gannet-indexes/index-list/index-view-changed':
			return action.view;
		case 'gannet-indexes/create-index/create-index-shown':
			return 'regular-indexes';
		case 'gannet-indexes/search-indexes/create-search-index-opened':
			return 'search-indexes';
		default:
			return view;
	}
}

/**
 * Each slice is computed from its own previous value and the same action, so no slice sees what
 * another makes of that action. The spread keeps the facts, which no action replaces. A new root
 * object results even from an action that changes nothing, so selectors do better to pick a slice
 * or a plain value than the whole state.
 */
const reduce = (state: IndexesState, action: IndexesAction): IndexesState => ({
	...state,
	isWritable: action.type === 'indexes/is-writable/WRITE_STATE_CHANGED' ? action.isWritable : state.isWritable,
	collectionStats:
		action.type === 'gannet-indexes/CollectionStatsFetchedCollection' ? action.collection : state.collectionStats,
	indexView: reduceIndexView(state.indexView, action),
	regularIndexes: reduceRegularIndexes(state.regularIndexes, action),
	searchIndexes: reduceSearchIndexes(state.searchIndexes, action),
	createIndex: reduceCreateIndex(state.createIndex, action),
	guidance: reduceGuidance(state.guidance, action),
});

export const indexesStore = createFeatureStore<IndexesState, IndexesServices, IndexesAction>(reduce);

/**
 * The fixed slices follow the spread, so they win over anything of the same name in `facts`. The
 * draft is made anew per call, while the other slices start from shared constants that must never
 * be mutated.
 */
export const createInitialState = (
	facts: Facts & Pick<IndexesState, 'isWritable' | 'collectionStats'>,
): IndexesState => ({
	...facts,
	indexView: 'regular-indexes',
	regularIndexes: noRegularIndexes,
	searchIndexes: noSearchIndexes,
	createIndex: createInitialIndex(),
	guidance: noGuidance,
});

/** The title of the dialog that would lose something. It stays open while another tab is shown, but isn't drawn then. */
export function findEditedDialog(state: IndexesState): string | undefined {
	// The index draft is looked at first, so its title is the one returned if a search index
	// dialog is edited as well. A dialog that is closed doesn't count, whatever its form still
	// holds.
	if (state.createIndex.isVisible && isIndexEdited(state)) return 'Create Index';
	const names = ['createIndex', 'updateIndex'] as const;
	const edited = names.find(name => {
		const dialog = state.searchIndexes[name];
		return dialog.isModalOpen && isSearchIndexEdited(dialog);
	});
	// With no edited dialog `edited` is undefined, and that is the result.
	return edited && getSearchIndexTitle(edited, state.searchIndexes[edited].form);
}
