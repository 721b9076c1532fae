/*
 * Runs the thunks and the reducer in a real store with a real `DataModelStorage`, over a map that
 * stands for the disk. `openTab` makes one store and connects it to the storage's events, so
 * several tabs can be opened on the same storage. It uses the value that `storage` has at that
 * moment, which is why tests with a storage of their own replace it before opening a tab. Disk and
 * storage are new for each test.
 */
import {
	buildModelFromEdits,
	type DataModelDescription,
	type DiagramEdit,
	type DiagramModel,
	type Relationship,
} from '@gannet/data-model-log';
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import type { SchemaSampler } from '@gannet/gannet-schema';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { writeDiagramFile } from '../../diagram-file';
import { DataModelStorage } from '../storage/data-model-storage';
import { shareDiagrams } from '../storage/share-diagrams';
import { analyzeCollections, cancelAnalysis, retryAnalysis } from './analysis';
import {
	applyEdit,
	createRelationship,
	deleteDiagram,
	deleteRelationship,
	followDeletedDiagram,
	followSavedDiagram,
	importDiagram,
	moveCollection,
	openDiagram,
	redoEdit,
	renameDiagram,
	undoEdit,
	updateRelationship,
} from './diagram';
import { type DataModelingServices, dataModelingStore, initialState } from './store';

const model: DiagramModel = {
	collections: ['shop.orders', 'shop.customers'].map(ns => ({
		ns,
		jsonSchema: { bsonType: 'object' },
		indexes: [],
		displayPosition: [0, 0],
	})),
	relationships: [],
};
const now = '2027-01-01T10:00:00.000Z';
const createRecord = (): DataModelDescription => ({
	id: crypto.randomUUID(),
	name: 'Shop',
	connectionId: null,
	createdAt: now,
	updatedAt: now,
	edits: [{ id: crypto.randomUUID(), timestamp: now, type: 'SetModel', model }],
});

let disk: Map<string, DataModelDescription>;
const files = {
	// `Map.set` returns the map, so this answers true, which the storage takes as written.
	save: async (record: DataModelDescription) => Boolean(disk.set(record.id, record)),
	// `Map.delete` answers false for an id that isn't there.
	delete: async (id: string) => disk.delete(id),
	load: async (id: string) => disk.get(id) ?? null,
	loadAll: async () => [...disk.values()],
	findUnreadable: async () => ({ count: 0, folder: '' }),
};
let storage: DataModelStorage;
beforeEach(() => {
	disk = new Map();
	storage = new DataModelStorage(files);
});

/** The state of one tab. */
function openTab(services: Partial<DataModelingServices> = {}) {
	const openToast = vi.fn();
	const closeToast = vi.fn();
	const { store } = dataModelingStore.activate(initialState, {
		dataModelStorage: storage,
		openToast,
		closeToast,
		track() {},
		logger: { log: { error() {} }, veltoLogId: (id: number) => id },
		connections: { getDataServiceForConnection: () => ({ id: 1 }) },
		preferences: { getPreferences: () => ({ maxTimeMS: 5000 }) },
		diagramLayout: { layoutDiagram: async () => [{ id: 'shop.customers', position: { x: 5, y: 6 } }] },
		cancelAnalysisControllerRef: { current: null },
		cancelExportControllerRef: { current: null },
		...services,
	} as unknown as DataModelingServices);
	// Each tab hears of every save in this storage, its own included, as `followSavedDiagram`
	// expects.
	storage.on('saved', record => store.dispatch(followSavedDiagram(record)));
	storage.on('deleted', id => store.dispatch(followDeletedDiagram(id)));
	const getLog = () => store.getState().diagram?.edits.current ?? [];
	const getRelationships = () => buildModelFromEdits(getLog()).relationships;
	return { ...store, openToast, closeToast, getLog, getRelationships };
}

test('whatever the user does, undo and redo go through all the logs there were', () => {
	// The fixed seed gives the same steps in each run, so a failure can be repeated. The first
	// value is 7 × 48,271 = 337,897, and `random(5)` makes 2 of it.
	let seed = 7;
	const random = (limit: number) => {
		seed = (seed * 48_271) % 2_147_483_647;
		return seed % limit;
	};
	const { dispatch, getState, getLog, getRelationships } = openTab();
	dispatch(openDiagram(createRecord()));
	/** Whole logs, as the simplest undo would keep them. */
	let past: (readonly DiagramEdit[])[] = [];
	let future: (readonly DiagramEdit[])[] = [];
	const edit = () => {
		// The index may lie past the end of the list. With two relationships, 2, 3 and 4 give
		// undefined, which leads to a new relationship unless the step is a move.
		const relationship = getRelationships()[random(5)];
		if (random(3) === 0) dispatch(moveCollection('shop.orders', [random(9), random(9)]));
		else if (!relationship) dispatch(createRelationship('shop.orders'));
		else if (random(2)) dispatch(updateRelationship({ ...relationship, name: String(random(99)) }));
		else dispatch(deleteRelationship(relationship.id));
	};
	for (let step = 0; step < 500; step++) {
		const before = getLog();
		// 0 is an undo, 1 a redo, and 2 to 4 an edit, so the log tends to grow while both other
		// ways are still taken often.
		const choice = random(5);
		if (choice === 0) {
			dispatch(undoEdit());
			// With nothing to undo, `pop` gives undefined, and the log is expected to stay as it
			// was.
			const last = past.pop();
			if (last) future.push(before);
			expect(getLog()).toEqual(last ?? before);
		} else if (choice === 1) {
			dispatch(redoEdit());
			const next = future.pop();
			if (next) past.push(before);
			expect(getLog()).toEqual(next ?? before);
		} else {
			edit();
			past = [...past, before];
			// As in the reducer, a new edit ends what could be done again.
			future = [];
			// An edit is added at the end and leaves all the earlier ones alone.
			expect(getLog().slice(0, -1)).toEqual(before);
		}
		// The first edit can't be undone, hence the minus one. After two edits and one undo the
		// log has 2 entries, `past` has 1 and `future` has 1.
		expect([getLog().length - 1, getState().diagram?.edits.next.length]).toEqual([past.length, future.length]);
		const selected = getState().diagram?.selectedItems;
		// A selection may outlive an undo only if its relationship does.
		if (selected) expect(getRelationships().map(({ id }) => id)).toContain(selected.id);
		// The storage's list has the very same array at once, before the disk has answered. This
		// holds from the first step, since an undo that changes nothing saves as well.
		expect(storage.list.state.items[0]?.edits).toBe(getLog());
	}
});

test('an edit that would spoil the log is refused', () => {
	const { dispatch, getState, getLog } = openTab();
	dispatch(openDiagram(createRecord()));
	// Both ends lack their fields, so the check of the shape refuses this edit before the model is
	// asked.
	const missing = { id: crypto.randomUUID(), relationship: [{}, {}], isInferred: false } as unknown as Relationship;
	expect(dispatch(applyEdit({ type: 'UpdateRelationship', relationship: missing }))).toBe(false);
	expect(getState().diagram?.editErrors).toContain("'relationship,relationship,0,ns' is required");
	const end = { ns: null, cardinality: 1, fields: null };
	// Now the shape is right, but no relationship has this id, so it is the trial on the model
	// that refuses.
	dispatch(updateRelationship({ ...missing, relationship: [end, end] }));
	expect(getState().diagram?.editErrors).toEqual(['Can not update non-existent relationship']);
	// Neither edit has joined the log, which still holds just `SetModel`.
	expect(getLog()).toHaveLength(1);
	dispatch(moveCollection('shop.orders', [1, 2]));
	// An edit that is accepted clears the errors of the one before.
	expect(getState().diagram?.editErrors).toBeUndefined();
});

test('the newest edits reach the disk, and the user hears when they do not', async () => {
	// Each write waits until the test calls its entry here, in the order in which the writes
	// began.
	const answers: ((isWritten: boolean) => void)[] = [];
	const written: number[] = [];
	storage = new DataModelStorage({
		...files,
		save(record) {
			written.push(record.edits.length);
			return new Promise(resolve => answers.push(resolve));
		},
	});
	const { dispatch, openToast, closeToast } = openTab();
	const record = createRecord();
	dispatch(openDiagram(record));
	for (const x of [1, 2, 3]) dispatch(moveCollection('shop.orders', [x, 0]));
	// Three moves were made, but only the first write has begun, with 2 edits. The others wait for
	// its answer.
	expect([written, storage.isSaved(record.id)]).toEqual([[2], false]);
	// What the disk has now is older than what the tabs have.
	disk.set(record.id, record);
	// `SetModel` and three moves make 4 edits. The single one on the disk must not win over them.
	expect((await storage.loadAll())[0]?.edits).toHaveLength(4);
	answers[0]?.(true);
	// The next write has the newest log at once; the state with 3 edits is never written by
	// itself.
	await expect.poll(() => written).toEqual([2, 4]);
	answers[1]?.(false);
	await expect.poll(() => openToast.mock.calls[0]?.[1].title).toBe('The diagram could not be saved');
	expect(storage.isSaved(record.id)).toBe(false);
	const [toastId] = openToast.mock.calls[0] ?? [];
	// A second tab saves another diagram in the same storage, which must not close the warning
	// about the first.
	const other = openTab();
	other.dispatch(openDiagram(createRecord()));
	other.dispatch(moveCollection('shop.orders', [1, 0]));
	answers[2]?.(true);
	await expect.poll(() => other.closeToast.mock.lastCall?.[0]).toContain('save');
	expect(other.closeToast).not.toHaveBeenCalledWith(toastId); // it is about the first diagram
	// The undo leaves 3 edits and saves again. This time the write succeeds, and the warning is
	// closed.
	dispatch(undoEdit());
	answers[3]?.(true);
	await expect.poll(() => storage.isSaved(record.id)).toBe(true);
	expect(closeToast).toHaveBeenLastCalledWith(toastId);
	// In order: the first move, all three moves, the other diagram, and the first diagram after
	// the undo.
	expect(written).toEqual([2, 4, 2, 3]);
});

test.each([
	['renamed', renameDiagram],
	['deleted', deleteDiagram],
])('that a diagram isn’t saved is told no longer once it is %s', async (_, change) => {
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	const record = createRecord();
	disk.set(record.id, record);
	let isFull = true;
	// `isFull` is read at each save, so the same storage first refuses and later accepts.
	storage = new DataModelStorage({ ...files, save: async saved => !isFull && files.save(saved) });
	const { dispatch, openToast, closeToast } = openTab();
	dispatch(openDiagram(record));
	dispatch(moveCollection('shop.orders', [1, 0]));
	await expect.poll(() => openToast.mock.calls.length).toBe(1);
	isFull = false;
	// The edit was never written, yet either change has to close the toast that told of it.
	await dispatch(change(record.id));
	expect(closeToast).toHaveBeenLastCalledWith(openToast.mock.calls[0]?.[0]);
});

test('a diagram is the same in all tabs, until it is deleted', async () => {
	const record = createRecord();
	const [first, second] = [openTab(), openTab()];
	for (const tab of [first, second]) tab.dispatch(openDiagram(record));
	first.dispatch(createRelationship('shop.orders'));
	// The second tab already has the relationship from the first, so its move follows it in one
	// common log.
	second.dispatch(moveCollection('shop.orders', [3, 4]));
	expect(first.getLog().map(({ type }) => type)).toEqual(['SetModel', 'AddRelationship', 'MoveCollection']);
	// The undo in one tab reaches the other as a log that is one edit shorter.
	second.dispatch(undoEdit());
	expect(first.getLog()).toEqual(second.getLog());
	// This save comes from no tab and changes just the name, which the open tabs have to take
	// over.
	await storage.save({ ...(storage.list.state.items[0] as DataModelDescription), name: 'Store' });
	expect(first.getState().diagram?.name).toBe('Store');

	// A deletion that fails must leave the list and the tabs alone, so the diagram stays open.
	files.delete = async () => false;
	expect(await storage.delete(record.id)).toBe(false);
	expect([storage.list.state.items.length, first.getState().step]).toEqual([1, 'EDITING']);
	files.delete = async id => disk.delete(id);
	expect(await storage.delete(record.id)).toBe(true);
	expect([storage.list.state.items, disk.size, first.getState().step, second.getState().diagram]).toEqual([
		...[[], 0, 'NO_DIAGRAM_SELECTED', null],
	]);
});

test('windows that show the same diagram keep the changes of all of them', async () => {
	// Both windows add their listeners to this one list, and `send` calls them all, those of the
	// sender included.
	const listeners: ((event: { name: string }, ...args: never[]) => void)[] = [];
	const endpoint = {
		on: (_name: string, listener: (typeof listeners)[number]) => void listeners.push(listener),
		send: (name: string, ...args: unknown[]) => {
			for (const listener of listeners) listener({ name }, ...(args as never[]));
		},
	};
	const record = createRecord();
	disk.set(record.id, record);
	const openWindow = () => {
		// Each window has its own storage over the same disk. `storage` is replaced first because
		// `openTab` connects to it.
		storage = shareDiagrams(new DataModelStorage(files), endpoint);
		const tab = openTab();
		tab.dispatch(openDiagram(record));
		return tab;
	};
	const [first, second] = [openWindow(), openWindow()];
	first.dispatch(moveCollection('shop.orders', [1, 2]));
	// The second window needs the move before it edits, so that its relationship is added as the
	// third edit.
	await expect.poll(() => second.getLog().length).toBe(2);
	second.dispatch(createRelationship('shop.orders'));
	await expect.poll(() => first.getLog().length).toBe(3);
	expect(disk.get(record.id)?.edits).toEqual(first.getLog());
	// `storage` now belongs to the window opened last, so the first one can learn of the deletion
	// only through the endpoint.
	await storage.delete(record.id);
	await expect.poll(() => first.getState().step).toBe('NO_DIAGRAM_SELECTED');
});

test('an imported diagram is a new one with the same edits; what cannot be replayed stays out', async () => {
	const { dispatch, getState, getLog, openToast } = openTab();
	const { edits } = createRecord();
	const importFile = (edits: readonly DiagramEdit[]) =>
		dispatch(importDiagram(new File([writeDiagramFile({ name: 'Shop', edits })], 'a.vdm')));
	await importFile(edits);
	await importFile(edits);
	// The edits keep their ids and times, although the diagram around them is new.
	expect(getLog()).toEqual(edits);
	// The same name was taken by the first import, so the second gets a number.
	expect(storage.list.state.items.map(({ name }) => name)).toEqual(['Shop', 'Shop (1)']);
	expect(getState().diagram).toMatchObject({ name: 'Shop (1)', connectionId: null });
	const end = { ns: null, cardinality: 1, fields: null };
	const relationship: Relationship = { id: crypto.randomUUID(), relationship: [end, end], isInferred: false };
	const update: DiagramEdit = { id: crypto.randomUUID(), timestamp: now, type: 'UpdateRelationship', relationship };
	// Each edit here is well formed, but the update has no relationship to change, so the log
	// can't be replayed.
	await importFile([...edits, update]);
	await dispatch(importDiagram(new File(['{}'], 'a.vdm')));
	expect(openToast.mock.calls.map(([, { description }]) => description)).toEqual([
		'Can not update non-existent relationship',
		'Failed to parse diagram file: Unsupported diagram file format',
	]);
	// Neither of the two refused files has added a diagram to the storage.
	expect(storage.list.state.items).toHaveLength(2);
});

test('an analysis is cancelled and tried again; one failure ends all of it', async () => {
	const released: number[] = [];
	const signals: AbortSignal[] = [];
	// The first sampler never answers by itself: it ends only when its signal is aborted. `sample`
	// is replaced later, for each retry.
	let sample: SchemaSampler['sampleSchema'] = (_id, _ns, _query, { signal } = {}) =>
		new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
	const schemaSampler: Partial<SchemaSampler> = {
		sampleSchema: (id, ns, query, options) => {
			if (options?.signal) signals.push(options.signal);
			expect(options?.maxTimeMS).toBe(5000);
			return sample(id, ns, query, options);
		},
		async formatSchema() {
			// The schema comes in two pieces that are not valid JSON by themselves, so they have
			// to be joined before parsing.
			return (async function* () {
				yield '{"$jsonSchema":';
				yield '{"bsonType":"object"}}';
			})();
		},
		async releaseSchema(id) {
			released.push(id);
		},
	};
	const { dispatch, getState, getLog } = openTab({ schemaSampler: schemaSampler as SchemaSampler });
	const collections = ['customers', 'orders'];
	const analysis = dispatch(analyzeCollections({ name: 'Shop', connectionId: 'a', database: 'shop', collections }));
	expect(getState().step).toBe('ANALYZING');
	dispatch(cancelAnalysis());
	await analysis;
	expect(getState().step).toBe('ANALYSIS_CANCELED');

	const metadata = {} as never;
	// One collection succeeds and the other fails, which has to fail the analysis as a whole.
	sample = async (_id, ns) => {
		if (ns === 'shop.customers') return { id: 1, metadata };
		throw new Error('not allowed');
	};
	dispatch(retryAnalysis());
	await expect.poll(() => getState().step).toBe('ANALYSIS_FAILED');
	expect(getState().analysisProgress.error?.message).toBe('shop.orders could not be read: not allowed');
	// This covers the signals of both runs so far: the cancelled one and the one that failed by
	// itself.
	expect(signals.every(({ aborted }) => aborted)).toBe(true);

	// The length of the namespace serves as the id: 14 for `shop.customers` and 11 for
	// `shop.orders`.
	sample = async (_id, ns) => ({ id: ns.length, metadata });
	dispatch(retryAnalysis());
	await expect.poll(() => getState().step).toBe('EDITING');
	expect(getState().analysisProgress).toMatchObject({ samplesFetched: 2, schemasAnalyzed: 2 });
	// The 1 comes from the failed run: a schema that was sampled there is released too.
	await expect.poll(() => released).toEqual([1, 14, 11]);
	const made = buildModelFromEdits(getLog());
	// The layout gave no position for `shop.orders`, which therefore lands at 0, 0.
	expect(made.collections.map(({ ns, displayPosition }) => [ns, ...displayPosition])).toEqual([
		['shop.customers', 5, 6],
		['shop.orders', 0, 0],
	]);
	// The finished analysis has been saved without a further edit.
	expect([...disk.values()]).toMatchObject([{ name: 'Shop', connectionId: 'a' }]);
});
