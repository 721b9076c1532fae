/*
 * Checks the pure functions of the stage table: which limits a preview adds, which namespace an
 * output stage writes to, and what text a new stage begins with.
 */
import { expect, test } from 'vitest';
import { buildPreviewPipeline, defaultStageText, getDestinationNamespace } from './stage-table';

const limits = { previewSize: 10, sampleSize: 100 };
const group = { $group: { _id: null } };

// The sample size is the border: 101 documents put `$limit: 100` before `$group`, while 100 fit
// whole and need none. An unknown count is treated like a large one.
test.each([
	[[], {}, [{ $limit: 10 }]],
	[[group], {}, [{ $limit: 100 }, group, { $limit: 10 }]],
	[[{ $match: {} }, group], { totalDocumentCount: 101 }, [{ $match: {} }, { $limit: 100 }, group, { $limit: 10 }]],
	[[group], { totalDocumentCount: 100 }, [group, { $limit: 10 }]],
	[[{ $collStats: {} }], {}, [{ $collStats: {} }]],
])('a preview of %j with %j reads no more than it has to', (pipeline, facts, expected) => {
	expect(buildPreviewPipeline(pipeline, { ...limits, ...facts })).toEqual(expected);
});

test('a preview never writes', () => {
	expect(() => buildPreviewPipeline([{ $match: {} }, { $out: 'a' }], limits)).toThrow('output stage');
});

// A string names a collection of the current database even with a dot in it, so `a.b` gives
// `shop.a.b`. An object needs both `db` and `coll`, or the result is null.
test.each([
	[{ $out: 'archive' }, 'shop.archive'],
	[{ $out: { db: 'backup', coll: 'orders' } }, 'backup.orders'],
	[{ $out: { s3: {} } }, null],
	[{ $merge: 'totals' }, 'shop.totals'],
	[{ $merge: { into: 'a.b' } }, 'shop.a.b'],
	[{ $merge: { into: { db: 'dw', coll: 'totals' } } }, 'dw.totals'],
	[{ $merge: { into: { coll: 'totals' } } }, null],
	[{ $merge: { into: { skyloft: {} } } }, null],
	[{ $merge: {} }, null],
	[{ $match: {} }, null],
	[undefined, null],
])('%j writes to %s', (stage, namespace) => {
	expect(getDestinationNamespace('shop.orders', stage)).toBe(namespace);
});

test('a template has stops for an editor, or the texts in them', () => {
	const settings = { env: 'on-prem', comments: false } as const;
	expect(defaultStageText('$count', { ...settings, keepsStops: true })).toMatch(/^'\$\{1:string\}'$/);
	expect(defaultStageText('$count', settings)).toBe("'string'");
	expect(defaultStageText('$count', { ...settings, comments: true })).toMatch(/^\/\*\*[\s\S]+\*\/\n'string'$/);
	expect(defaultStageText('$unknown', settings)).toBe('{}');
});
