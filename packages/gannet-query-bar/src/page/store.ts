import type {
	AppliedQuery,
	ChangeQuery,
	CollectionTabEvents,
	QuerySource,
	Registry,
} from '@gannet/collection-tab-contracts';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { AiPrompt } from '@gannet/gannet-generative-ai/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type {
	FavoriteQuery,
	FavoriteQueryStorage,
	RecentQuery,
	RecentQueryStorage,
} from '@gannet/my-queries-storage/page';
import isEmpty from 'lodash/isEmpty';
import omit from 'lodash/omit';
import { editFilter } from './list-conditions';
import {
	areFieldsValid,
	createFields,
	defaultQuery,
	editField,
	type GivenQuery,
	hasOptionsBesideFilter,
	isQueryDefault,
	type QueryBarField,
	type QueryBarFields,
	type QueryOption,
	queryFromFields,
	queryOptions,
	readAnew,
	toFindOptions,
} from './query-options';

export interface QueryBarState {
	namespace: string;
	serverVersion: string;
	/** The servers of the connection, between commas. */
	host: string;
	fields: QueryBarFields;
	/** Whether the options beside the filter are shown. */
	expanded: boolean;
	lastAppliedQuery: {
		source: QuerySource | null;
		/** Null after a reset. */
		query: { readonly [Source in QuerySource]?: AppliedQuery | null };
	};
	/** Counts how often a query was applied. */
	applyId: number;
	/** Those of the namespace, the last executed one first. */
	recentQueries: readonly RecentQuery[];
	favoriteQueries: readonly FavoriteQuery[];
}

type QueryBarAction =
	| { type: 'gannet-query-bar/ToggleQueryOptions' }
	| { type: 'gannet-query-bar/ChangeField'; name: QueryOption; value: QueryBarField }
	| { type: 'gannet-query-bar/ApplyQuery'; query: AppliedQuery; source: QuerySource }
	| { type: 'gannet-query-bar/ResetQuery'; fields: QueryBarFields; source: QuerySource }
	| { type: 'gannet-query-bar/ApplyFromHistory' | 'gannet-query-bar/ai-query/AIQuerySucceeded'; fields: QueryBarFields }
	| { type: 'gannet-query-bar/RecentQueriesFetched'; recents: RecentQuery[] }
	| { type: 'gannet-query-bar/FavoriteQueriesFetched'; favorites: FavoriteQuery[] };

interface QueryBarServices {
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
	logger: Pick<Logger, 'debug'>;
	localAppRegistry: Registry<CollectionTabEvents>;
	/** Missing where queries can't be generated. */
	aiPrompt?: AiPrompt;
	/** Without these there is no history. */
	recentQueryStorage?: RecentQueryStorage;
	favoriteQueryStorage?: FavoriteQueryStorage;
	/** Ends when the last applied query is in the history. */
	current: { recording: Promise<unknown> };
}

export type QueryBarThunk<Result = void> = FeatureThunk<Result, QueryBarState, QueryBarServices, QueryBarAction>;

function reduce(state: QueryBarState, action: QueryBarAction): QueryBarState {
	switch (action.type) {
		case 'gannet-query-bar/ToggleQueryOptions':
			return { ...state, expanded: !state.expanded };
		case 'gannet-query-bar/ChangeField':
			return { ...state, fields: { ...state.fields, [action.name]: action.value } };
		case 'gannet-query-bar/ApplyQuery':
			return {
				...state,
				lastAppliedQuery: setLastApplied(state, action.source, action.query),
				applyId: state.applyId + 1,
			};
		case 'gannet-query-bar/ResetQuery':
			return { ...state, fields: action.fields, lastAppliedQuery: setLastApplied(state, action.source, null) };
		case 'gannet-query-bar/ApplyFromHistory':
		case 'gannet-query-bar/ai-query/AIQuerySucceeded':
			return {
				...state,
				fields: action.fields,
				expanded: state.expanded || hasOptionsBesideFilter(action.fields),
			};
		case 'gannet-query-bar/RecentQueriesFetched':
			return { ...state, recentQueries: action.recents };
		case 'gannet-query-bar/FavoriteQueriesFetched':
			return { ...state, favoriteQueries: action.favorites };
		default:
			return state;
	}
}

const setLastApplied = ({ lastAppliedQuery }: QueryBarState, source: QuerySource, query: AppliedQuery | null) => ({
	source,
	query: { ...lastAppliedQuery.query, [source]: query },
});

export const queryBarStore = createFeatureStore<QueryBarState, QueryBarServices, QueryBarAction>(reduce);

type Tab = Pick<QueryBarState, 'namespace' | 'serverVersion' | 'host'> & {
	/** What the fields show at first; it isn't applied. */
	query?: GivenQuery;
};

export function activateQueryBar({ query, ...tab }: Tab, services: Omit<QueryBarServices, 'current'>) {
	// The time limit is left out: it is no property of what was opened.
	const fields = createFields(omit(query, 'maxTimeMS'));
	const initial: QueryBarState = {
		...tab,
		fields,
		// The options are open when one has to be corrected.
		expanded: !areFieldsValid(fields),
		lastAppliedQuery: { source: null, query: {} },
		applyId: 0,
		recentQueries: [],
		favoriteQueries: [],
	};
	return queryBarStore.activate(initial, { ...services, current: { recording: Promise.resolve() } });
}

export const getLastAppliedQuery = ({ lastAppliedQuery }: QueryBarState, source = lastAppliedQuery.source) =>
	(source && lastAppliedQuery.query[source]) ?? defaultQuery;

const getMaxTimeMSLimit = ({ preferences }: QueryBarServices) => preferences.getPreferences().maxTimeMS;

export const changeField =
	(name: QueryOption, text: string): QueryBarThunk =>
	(dispatch, getState, services) => {
		const value = editField(getState().fields[name], name, text, getMaxTimeMSLimit(services));
		dispatch({ type: 'gannet-query-bar/ChangeField', name, value });
	};

export const changeQuery =
	(...[kind, payload]: Parameters<ChangeQuery>): QueryBarThunk =>
	(dispatch, getState) => {
		const { filter: value } = createFields({ filter: editFilter(getState().fields.filter.value, kind, payload) });
		if (value.valid) dispatch({ type: 'gannet-query-bar/ChangeField', name: 'filter', value });
	};

/** Gives the query, or nothing when it isn't valid. */
export const applyQuery =
	(source: QuerySource): QueryBarThunk<AppliedQuery | undefined> =>
	(dispatch, getState, services) => {
		// The limit in the settings may have changed since "Max Time MS" was typed, which the field has to show then.
		const fields = readAnew(getState().fields, getMaxTimeMSLimit(services));
		dispatch({ type: 'gannet-query-bar/ChangeField', name: 'maxTimeMS', value: fields.maxTimeMS });
		if (!areFieldsValid(fields)) return;
		const query = queryFromFields(fields);
		dispatch({ type: 'gannet-query-bar/ApplyQuery', query, source });
		return query;
	};

/** Tells whether there was anything to reset. */
export const resetQuery =
	(source: QuerySource): QueryBarThunk<boolean> =>
	(dispatch, getState) => {
		if (isQueryDefault(getState().fields)) return false;
		dispatch({ type: 'gannet-query-bar/ResetQuery', fields: createFields(), source });
		return true;
	};

/** Shows how the server runs the query, applied or not. */
export const openExplainPlan =
	(): QueryBarThunk =>
	(_dispatch, getState, { localAppRegistry, preferences }) => {
		const query = queryFromFields(readAnew(getState().fields));
		localAppRegistry.emit('open-explain-plan-modal', { query: toFindOptions(query, preferences) });
	};

/** Shows the query as code of other languages, with all options as they are typed, and in the order of the settings. */
export const openExportToLanguage =
	(): QueryBarThunk =>
	(_dispatch, getState, { localAppRegistry, preferences }) => {
		const { fields } = getState();
		const texts = Object.fromEntries(queryOptions.map(option => [option, fields[option].string]));
		const { sort } = toFindOptions(queryFromFields(fields), preferences);
		if (fields.sort.valid && isEmpty(fields.sort.value)) texts.sort = createFields({ sort }).sort.string;
		localAppRegistry.emit('open-query-export-to-language', texts, 'Query');
	};
