/*
 * Tests the storages of recent queries, favourites and pipelines against files kept in memory. A
 * fresh map and backend are made before each test, and the tests work from both ends: they call a
 * storage and look into the map, or put raw text into the map and see what the storage makes of
 * it. Failures of the disk are played by replacing single methods of the backend.
 */
import { Decimal128, EJSON, Long, ObjectId } from '@gannet/bson';
import type { FileBackend } from '@gannet/gannet-user-data';
import { beforeEach, expect, test } from 'vitest';
import { FavoriteQueryStorage, PipelineStorage, RecentQueryStorage } from '.';
import { createMemoryBackend } from './memory-backend';

let files: Map<string, string>;
let backend: FileBackend;
beforeEach(() => {
	files = new Map();
	backend = createMemoryBackend(files);
});

const minute = 60_000;
/**
 * Pads the number to twelve digits, so `createId(3)` ends in `000000000003` and the whole has the
 * form of a UUID.
 */
const createId = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`;

/** The higher its number, the older a query is. */
async function fill(storage: RecentQueryStorage, count: number) {
	for (let index = 1; index <= count; index++) {
		// Each query is dated a minute before the previous one, which gives a definite order
		// without waiting between writes.
		const _lastExecuted = new Date(Date.now() - index * minute);
		await storage.write({ _id: createId(index), _ns: 'shop.orders', _lastExecuted });
	}
}

test('values of saved queries keep their types, and large integers all of their digits', async () => {
	const recent = new RecentQueryStorage(backend);
	// 2^53 + 1 is the first integer that a JavaScript number can't hold, and -(2^63) is the
	// smallest 64-bit one. Passing through a number would change the first without any error.
	const filter = {
		_id: new ObjectId(),
		large: new Long(2n ** 53n + 1n),
		list: [new Long(-(2n ** 63n))],
		price: new Decimal128('1.10'),
		since: new Date(0),
	};
	await recent.saveQuery({ _ns: 'shop.orders', filter: { ...filter, small: new Long(5) }, update: { $inc: filter } });
	const [query] = await recent.loadAll('shop.orders');
	expect(query).toMatchObject({ filter: { ...filter, small: 5 }, update: { $inc: filter } });
	// A precision of -4 allows a difference below 10^4 / 2, that is five seconds.
	expect(query._lastExecuted.getTime()).toBeCloseTo(Date.now(), -4);
});

test('queries of one namespace come newest first, without what is damaged', async () => {
	const recent = new RecentQueryStorage(backend);
	await fill(recent, 2);
	// Its namespace begins with the one asked for below, so a comparison by prefix would wrongly
	// include it. Dated now, it comes first when an empty namespace asks for all queries.
	await recent.write({ _id: createId(3), _ns: 'shop.orders.old', _lastExecuted: Date.now() });
	// Valid JSON without a date of execution: it must be left out and not spoil the reading of the
	// others.
	files.set('RecentQueries/a.json', '{"_id": "a", "_ns": "shop.orders"}');
	expect((await recent.loadAll('shop.orders')).map(({ _id }) => _id)).toEqual([1, 2].map(createId));
	expect((await recent.loadAll('')).map(({ _id }) => _id)).toEqual([3, 1, 2].map(createId));
	backend.readAll = async () => {
		throw new Error('The disk is gone');
	};
	expect(await recent.loadAll()).toEqual([]);
});

test('the oldest of thirty recent queries goes once the new one is stored, and only then', async () => {
	const recent = new RecentQueryStorage(backend);
	await fill(recent, 30);
	// The cast gets a query without a namespace past the compiler, so that the check at run time
	// is what refuses it.
	await expect(recent.saveQuery({ filter: {} } as never)).rejects.toThrow('_ns');
	// The method can be taken off its object and put back because the memory backend reaches its
	// map through a closure and not through `this`.
	const { write } = backend;
	backend.write = async () => {
		throw new Error('The disk is full');
	};
	await expect(recent.saveQuery({ _ns: 'shop.items' })).rejects.toThrow('The disk is full');
	// Still thirty files: had the oldest been removed before the write, a full disk would have
	// cost the user a query.
	expect(files.size).toBe(30);

	backend.write = write;
	await recent.saveQuery({ _ns: 'shop.items' });
	// The list alone comes to about 180,000 characters of JSON. Saving it doesn't fail, yet the
	// newest query read below has no filter.
	await recent.saveQuery({ _ns: 'shop.items', filter: { id: { $in: Array(20_000).fill('pasted') } } });
	const stored = await recent.loadAll();
	expect(stored).toHaveLength(30);
	expect(stored[0]).toEqual({ _id: expect.any(String), _ns: 'shop.items', _lastExecuted: expect.any(Date) });
	expect(files.has(`RecentQueries/${createId(30)}.json`)).toBe(false);
});

test('a favourite needs a name, also when it begins as an update of nothing', async () => {
	const favorites = new FavoriteQueryStorage(backend);
	await expect(favorites.saveQuery({ _ns: 'shop.orders', _name: '' })).rejects.toThrow('_name');
	// There is no query with this id, so the name is all that the new record would have, and the
	// namespace is reported.
	await expect(favorites.updateAttributes(createId(1), { _name: 'paid' })).rejects.toThrow('_ns');
	expect(files.size).toBe(0);
	await favorites.saveQuery({ _ns: 'shop.orders', _name: 'paid' });
	const [{ _id, _dateSaved }] = await favorites.loadAll();
	expect(_dateSaved).toBeInstanceOf(Date);
	// Renaming keeps the date on which the favourite was first saved.
	expect(await favorites.updateAttributes(_id, { _name: 'open' })).toMatchObject({ _name: 'open', _dateSaved });
});

const pipeline = { id: 'a', name: 'Totals', namespace: 'shop.orders', pipelineText: '[]' };

test('a pipeline is created, changed and removed', async () => {
	const pipelines = new PipelineStorage(backend);
	const created = await pipelines.createOrUpdate('a', pipeline);
	expect(created).toMatchObject(pipeline);
	expect(created.lastModified.getTime()).toBeCloseTo(Date.now(), -4);
	const { name: _, ...others } = pipeline;
	expect(await pipelines.createOrUpdate('a', { ...others, name: 'Sums' })).toMatchObject({ ...pipeline, name: 'Sums' });
	// Nothing is loaded for an unknown id, so the attributes given are the whole record and it
	// fails for want of a namespace.
	await expect(pipelines.updateAttributes('missing', { name: 'Sums' })).rejects.toThrow('namespace');
	expect(await pipelines.loadMany(({ name }) => name === 'Totals')).toEqual([]);
	await pipelines.delete('a');
	expect(await pipelines.loadOne('a')).toBeUndefined();
});

test('a change keeps what a newer version of the program has added, and a file that can’t be read', async () => {
	const pipelines = new PipelineStorage(backend);
	// `tags` is no field of the schema. It has to survive in the file although the pipeline passed
	// in the next step doesn't mention it.
	files.set('SavedPipelines/a.json', JSON.stringify({ ...pipeline, tags: ['mine'] }));
	await pipelines.createOrUpdate('a', { ...pipeline, name: 'Sums' });
	expect(JSON.parse(files.get('SavedPipelines/a.json') ?? '')).toMatchObject({ name: 'Sums', tags: ['mine'] });
	// A list as name breaks the schema. The change is refused and the file stays as it was, so its
	// content isn't lost by being overwritten.
	files.set('SavedPipelines/a.json', JSON.stringify({ ...pipeline, name: ['Sums'] }));
	await expect(pipelines.createOrUpdate('a', pipeline)).rejects.toThrow('name');
	expect(JSON.parse(files.get('SavedPipelines/a.json') ?? '')).toMatchObject({ name: ['Sums'] });
	expect(await pipelines.findUnreadable()).toMatchObject({ count: 1 });
});

test('the stages of an old pipeline become its text', async () => {
	const stage = { stageOperator: '$match', isEnabled: true, stage: '{ a: 1 }' };
	const old = { id: 'a', name: 'Old', namespace: 'shop.orders', pipeline: [stage, { ...stage, isEnabled: false }] };
	files.set('SavedPipelines/a.json', EJSON.stringify(old));
	// An empty text is still a text: `??` falls back to the stages for null or undefined, so they
	// are ignored here.
	files.set('SavedPipelines/b.json', EJSON.stringify({ ...old, id: 'b', pipelineText: '' }));
	// The stage breaks off after `a:`, so formatting fails and the text is expected just as it was
	// put together, with its own line breaks.
	files.set('SavedPipelines/c.json', EJSON.stringify({ ...old, id: 'c', pipeline: [{ ...stage, stage: '{ a: ' }] }));
	const pipelines = new PipelineStorage(backend);
	const [first, second, third] = await pipelines.loadAll();
	expect(first.lastModified).toEqual(new Date(0));
	// Runs of white space are reduced to one blank, which leaves the formatter free in its layout.
	// The disabled stage appears as comment lines.
	expect(first.pipelineText.replace(/\s+/g, ' ')).toBe('[ { $match: { a: 1 } } // { // $match: { a: 1 } // } ]');
	expect(second.pipelineText).toBe('');
	expect(third.pipelineText).toBe('[\n{\n  $match: { a: \n}\n]');
	await pipelines.updateAttributes('a', { name: 'New' });
	// Any change moves an old pipeline to the new form: the text made from the stages is stored,
	// `pipeline` is gone, and the date is a number of milliseconds.
	expect(JSON.parse(files.get('SavedPipelines/a.json') ?? '')).toEqual({
		id: 'a',
		name: 'New',
		namespace: 'shop.orders',
		pipelineText: first.pipelineText,
		lastModified: expect.any(Number),
	});
});
