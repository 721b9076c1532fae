import { BSONRegExp } from '@gannet/bson';
import type { AppliedQuery } from '@gannet/collection-tab-contracts';
import type { CountOptions, FindOptions } from '@gannet/data-service-types';
import type { Document } from '@gannet/document-model';
import { ExplainPlan } from '@gannet/gannet-explain-plan';
import { isQueryEqual, toFindOptions } from '@gannet/gannet-query-bar/page';
import { AbortError } from '@gannet/gannet-utils';
import pick from 'lodash/pick';
import truncate from 'lodash/truncate';
import { type Crud, type CrudState, hasOpenDialog, modeForTelemetry, topOfDocuments, trackEvent } from './crud-state';
import { getIdText } from './document-id';
import { fetchDocumentCount, fetchDocuments, fetchShardKeys } from './fetch-documents';
import { keepOpenFields } from './keep-open-fields';

const source = 'crud';
const maxCountTime = 5000;
const loadingDebounce = 200;
const maxNamedIds = 5;

/** Milliseconds that a query may take to be run again by itself, only because others write. */
const maxTimeToFollow = 2000;

const isEmpty = (value: object | null | undefined) => Object.keys(value ?? {}).length === 0;

/**
 * Shows the first page of the query that the user applied last. It takes the place of what is being fetched, unless that is
 * the same query.
 */
export async function refreshDocuments(crud: Crud, isFind = false): Promise<void> {
	const { dataService, logger, queryBar } = crud.services;
	const { log, veltoLogId } = logger;
	if (!dataService.isConnected()) {
		const message = 'Trying to refresh documents but dataService is disconnected';
		log.warn(veltoLogId(1_001_000_072), 'Documents', message);
		return;
	}
	const { running } = crud;
	const isSame = running && !running.isFollowing && isQueryEqual(running.query, queryBar.getLastAppliedQuery(source));
	await (isSame ? running.ended : refresh(crud, { isFind }));
}

async function refresh(crud: Crud, { isFind = false, page = 0, isFollowing = false }): Promise<void> {
	const { namespace } = crud.collection;
	const { dataService, logger, queryBar } = crud.services;
	const { log, veltoLogId } = logger;
	const query = queryBar.getLastAppliedQuery(source);
	const { filter, sort, skip, limit } = query;
	if (isFind) trackQuery(crud, query);
	const findOptions = createFindOptions(crud, query, page);
	const countOptions = createCountOptions(crud, query);
	log.info(veltoLogId(1_001_000_073), 'Documents', 'Refreshing documents', {
		ns: namespace,
		withFilter: !isEmpty(filter),
		findOptions,
		countOptions,
	});

	crud.refresh?.abort(new AbortError());
	const controller = new AbortController();
	const { signal } = controller;
	crud.refresh = controller;
	crud.setState({ count: null, loadingCount: true });

	// The documents are asked for first: they are what the user waits for.
	const documents = fetchPage(crud, { query, page, isFollowing });
	const isLatest = () => crud.refresh === controller;
	fetchDocumentCount(crud, filter, countOptions, signal)
		.catch(() => null)
		.then(count => {
			if (!isLatest()) return;
			crud.setState({ count, loadingCount: false });
			const isWhole = isEmpty(filter) && !query.hint && skip === 0 && limit === 0;
			const { document_count } = crud.state.collectionStats;
			// The collection's figures are old: another program has written to it.
			if (isWhole && count !== null && count !== (document_count ?? count)) crud.services.fetchStats();
		});
	crud.shardKeys = fetchShardKeys(crud, query.maxTimeMS);
	if (isEmpty(filter) && isEmpty(sort)) crud.setState({ isCollectionScan: false });
	else {
		dataService
			.explainFind(namespace, filter, findOptions, { explainVerbosity: 'queryPlanner', abortSignal: signal })
			.then(plan => isLatest() && crud.setState({ isCollectionScan: new ExplainPlan(plan).isCollectionScan }))
			.catch(() => {}); // without a plan there is only no hint at a missing index
	}
	await documents;
}

/**
 * Counts what the shown query finds by now. Others may have written since the documents were fetched, and a user
 * who is about to change all of them is told how many there are.
 */
export async function recountDocuments(crud: Crud): Promise<void> {
	const { refresh, state } = crud;
	if (!refresh || state.loadingCount) return;
	const options = createCountOptions(crud, state.query);
	const count = await fetchDocumentCount(crud, state.query.filter, options, refresh.signal).catch(() => null);
	if (count !== null && crud.refresh === refresh) crud.setState({ count });
}

/** Shows another page of the query whose documents are shown now. */
export async function getPage(crud: Crud, page: number): Promise<void> {
	const { query, docsPerPage } = crud.state;
	const isBehindLimit = query.limit > 0 && page * docsPerPage >= query.limit;
	const isBusy = crud.running && !crud.running.isFollowing;
	if (page < 0 || isBehindLimit || isBusy || !crud.services.dataService.isConnected()) return;
	await fetchPage(crud, { query, page });
}

/**
 * Shows what was written elsewhere, unless the user is at work here: with a document, deep in the table, in a dialog, or
 * on another query. The page stays the same, as long as there is one. A slow query waits until the user runs it, but it
 * follows what they have written, which would seem undone, and it renews documents that are too old to be changed.
 */
export async function showNewer(crud: Crud): Promise<void> {
	const { status, docs, query, page, view, table, lacksOwnWrite } = crud.state;
	const isShown = status !== 'initial' && status !== 'fetching' && status !== 'error';
	const isAtWork =
		docs.some(isInUse) ||
		(view === 'Table' && table.path.length > 0) ||
		hasOpenDialog(crud.state) ||
		!isQueryEqual(crud.services.queryBar.getCurrentQuery(), query);
	const isWorthWaiting = lacksOwnWrite || docs.some(doc => crud.outdated.has(doc));
	if (!isShown || isAtWork || (crud.isSlow && !isWorthWaiting)) return;
	await refresh(crud, { page, isFollowing: true });
	const isBehindEnd = page > 0 && crud.state.docs.length === 0;
	if (isBehindEnd && !crud.running) await fetchPage(crud, { query: crud.state.query, page: 0, isFollowing: true });
}

/** Ends the running fetch and its count, also on the server. */
export async function cancelOperation({ running, refresh }: Crud): Promise<void> {
	for (const controller of [running?.controller, refresh]) controller?.abort(new AbortError());
	await running?.ended;
}

interface Fetch {
	query: AppliedQuery;
	page: number;
	isFollowing?: boolean;
}

/** Takes the place of the running fetch. */
function fetchPage(crud: Crud, { query, page, isFollowing = false }: Fetch): Promise<void> {
	const controller = new AbortController();
	crud.running?.controller.abort(new AbortError());
	const ended = runFetch(crud, { query, page, isFollowing }, controller);
	crud.running = { query, isFollowing, controller, ended };
	return ended;
}

async function runFetch(
	crud: Crud,
	{ query, page, isFollowing }: Required<Fetch>,
	controller: AbortController,
): Promise<void> {
	const { collection, services, state } = crud;
	crud.setState({ status: 'fetching', error: null, debouncingLoad: true });
	const isSameList = state.query === query && state.page === page;
	const timer = setTimeout(() => {
		// The loader doesn't show where it would take away what the user is reading or writing in.
		if (!isFollowing && !(isSameList && crud.state.docs.some(isInUse))) crud.setState({ debouncingLoad: false });
	}, loadingDebounce);

	let result: Partial<CrudState>;
	try {
		const options = createFindOptions(crud, query, page);
		const read = () => fetchDocuments(crud, query.filter, options, controller.signal);
		const { found, hasMissed } = await readLatest(crud, read, controller.signal);
		if (isSameList) keepOpenFields(crud.state.docs, found);
		const edited = keepEdited(crud, isSameList ? isInUse : isUnsaved);
		// Edited documents have no place among those of a projection, where nothing can be edited.
		const docs = isEmpty(query.project)
			? found.map(document => edited.get(getIdText(document, crud.knownShardKeys)) ?? document)
			: found;
		const first = page * state.docsPerPage;
		result = {
			status: page > 0 ? 'fetchedPagination' : getStatus(query),
			docs,
			start: docs.length > 0 ? first + 1 : 0,
			end: first + docs.length,
			// A document that is being edited shows what it was when that began.
			hasNewer:
				hasMissed ||
				docs.some((doc, index) => doc !== found[index] && doc.toEJSON('original') !== found[index].toEJSON()),
		};
		services.fieldStoreService.updateFieldsFromDocuments(
			collection.namespace,
			found.slice(0, 1).map(document => document.generateObject()),
		);
	} catch (error) {
		const { log, veltoLogId } = services.logger;
		log.error(veltoLogId(1_001_000_074), 'Documents', 'Failed to refresh documents', error as Error);
		keepEdited(crud, isUnsaved);
		// The documents of another query go: they would be taken for those of this one.
		const shown = isSameList ? {} : { docs: [], start: 0, end: 0 };
		result = { status: 'error', error: error as Error, ...shown };
		// A fetch that nobody has asked for fails silently.
		if (isSameList && isFollowing) result = { status: state.status, hasNewer: true };
	}
	clearTimeout(timer);
	if (crud.running?.controller !== controller) return; // another fetch has taken its place
	crud.running = null;
	const isInside = isSameList && crud.state.docs.some(isInUse);
	crud.setState({
		hasNewer: false,
		...result,
		query,
		page,
		table: isInside ? crud.state.table : topOfDocuments,
		news: '',
		debouncingLoad: false,
		resultId: newResultId(),
	});
}

/**
 * Reads again when something was written meanwhile, which may be missing then. What this tab shows already never goes.
 * All else may be written all the time, so for that it happens once, and not for a slow query.
 */
async function readLatest(crud: Crud, read: () => Promise<Document[]>, signal: AbortSignal) {
	for (let isFirst = true; ; isFirst = false) {
		const { writes, lastWrite } = crud;
		const begin = performance.now();
		crud.setState({ lacksOwnWrite: false });
		const found = await read().finally(() => {
			if (!signal.aborted) crud.isSlow = performance.now() - begin > maxTimeToFollow;
		});
		const hasMissed = crud.writes !== writes;
		const isRepeated = crud.lastWrite !== lastWrite || (hasMissed && isFirst && !crud.isSlow);
		if (!isRepeated || signal.aborted) return { found, hasMissed };
	}
}

/**
 * What the user is writing is there again whenever its document is, and in the same list also what they have only begun
 * to edit. Whether somebody else has changed the document shows when it is saved. The documents go by their ids.
 */
function keepEdited(crud: Crud, isKept: (document: Document) => boolean): Map<string, Document> {
	crud.edited = [...new Set([...crud.edited, ...crud.state.docs])].filter(isKept);
	return new Map(crud.edited.map(document => [getIdText(document, crud.knownShardKeys), document]));
}

const isInUse = (document: Document) => document.editing || document.markedForDeletion;

const isUnsaved = (document: Document) =>
	document.editing && (document.isModified() || document.modifiedEJSONString !== null);

/** Names the documents whose edits end with the tab: they may be out of sight, behind another query. */
export function describeUnsavedEdits({ collection, edited, state }: Crud): string | false {
	const unsaved = [...new Set([...edited, ...state.docs])].filter(isUnsaved);
	if (unsaved.length === 0) return false;
	const ids = unsaved.slice(0, maxNamedIds).map(document => truncate(document.getStringId() ?? '', { length: 40 }));
	const others = unsaved.length > maxNamedIds ? ` and ${unsaved.length - maxNamedIds} more` : '';
	return `unsaved documents of ${collection.namespace} (_id ${ids.join(', ')}${others})`;
}

const newResultId = () => Math.floor(Math.random() * 2 ** 53);

/** A query that would find any document shows whether there are some. */
const getStatus = ({ filter, project, collation, hint, skip }: AppliedQuery) =>
	!hint && skip === 0 && [filter, project, collation].every(isEmpty) ? 'fetchedInitial' : 'fetchedCustom';

/** All pages are cut from the same list: in the same order, and up to the limit of the query. */
function createFindOptions(crud: Crud, query: AppliedQuery, page: number): FindOptions {
	const { preferences } = crud.services;
	const { docsPerPage } = crud.state;
	const { filter: _, ...options } = toFindOptions(query, preferences);
	const offset = page * docsPerPage;
	return {
		...options,
		skip: query.skip + offset,
		limit: query.limit > 0 ? Math.min(docsPerPage, query.limit - offset) : docsPerPage,
		promoteValues: false,
		bsonRegExp: true,
	};
}

/** The documents are counted as they are found, else there would be more or fewer of them. */
function createCountOptions({ collection, services }: Crud, query: AppliedQuery): CountOptions {
	return {
		...(isEmpty(query.filter) && !collection.isTimeSeries && { hint: '_id_' }),
		...pick(toFindOptions(query, services.preferences), 'skip', 'limit', 'collation', 'hint'),
		maxTimeMS: Math.min(query.maxTimeMS || maxCountTime, maxCountTime),
	};
}

function trackQuery(crud: Crud, { filter, project, sort, skip, limit, collation, maxTimeMS }: AppliedQuery) {
	const { isTimeSeries, isReadonly } = crud.collection;
	trackEvent(crud, 'Query Executed', {
		has_projection: !isEmpty(project),
		has_skip: skip > 0,
		has_sort: !isEmpty(sort),
		has_limit: limit > 0,
		has_collation: collation !== null,
		changed_maxtimems: maxTimeMS !== 60000,
		collection_type: isTimeSeries ? 'time-series' : isReadonly ? 'readonly' : 'collection',
		used_regex: containsRegex(filter),
		mode: modeForTelemetry(crud),
	});
}

function containsRegex(value: unknown): boolean {
	if (value instanceof RegExp || value instanceof BSONRegExp) return true;
	return typeof value === 'object' && value !== null && Object.values(value).some(containsRegex);
}
