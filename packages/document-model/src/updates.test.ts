/*
 * Pins down the exact query and update that a Document generates, without a server. Each case of
 * the table gives a document, edits it and states the conditions under which the update may apply
 * and what it writes. The helpers find elements by path and build the conditions that recur. Two
 * further tests cover the id and the fields that a caller asks to have in the query.
 */
import { BSONRegExp, Double, Int32, kDecoratedKeys } from '@gannet/bson';
import { expect, test } from 'vitest';
import { Document, type Element } from './index';

/**
 * The list of keys is not enumerable, so it isn't taken for a field of the record.
 */
const decrypted = (fields: Record<string, unknown>, ...keys: string[]) =>
	Object.defineProperty(fields, kDecoratedKeys, { value: keys, enumerable: false });

/** The element at a path, which has to be there. */
const at = (document: Document, ...path: (string | number)[]) => document.getChild(path) as Element;

/** A list that holds the value doesn't count. */
const just = (value: unknown) => ({ $eq: value, $not: { $type: 'array' } });

/**
 * The server finds an int 1 equal to a double 1, so the type has to be asked for as well.
 */
const justNumber = (type: string, value: unknown) => ({ $type: type, ...just(value) });

interface Case {
	doc: Record<string, unknown>;
	edit(document: Document): unknown;
	/**
	 * What is expected beside the `_id`. Left out, the query holds nothing else.
	 */
	query?: object;
	updateDoc?: object;
}

test.each<[string, Case]>([
	[
		'changes of all kinds',
		{
			doc: { a: 1, b: { c: 2 }, d: 3 },
			edit(document) {
				at(document, 'a').edit(new Int32(5));
				at(document, 'b', 'c').edit(new Int32(4));
				at(document, 'd').rename('e');
				document.insertEnd('f', 'x');
			},
			query: {
				a: justNumber('int', new Int32(1)),
				'b.c': justNumber('int', new Int32(2)),
				e: { $exists: false },
				d: justNumber('int', new Int32(3)),
				f: { $exists: false },
			},
			updateDoc: {
				$set: { a: new Int32(5), 'b.c': new Int32(4), e: new Int32(3), f: 'x' },
				$unset: { d: true },
			},
		},
	],
	[
		'a zero without its sign',
		{
			doc: { a: new Double(-0) },
			// The two zeros count as different values, so this is a change, and the number stays a
			// Double.
			edit: document => at(document, 'a').editText('0'),
			query: { a: justNumber('double', new Double(-0)) },
			updateDoc: { $set: { a: new Double(0) } },
		},
	],
	['no change', { doc: { a: 'x' }, edit: document => at(document, 'a').edit('x') }],
	['a new field without a name', { doc: { a: 'x' }, edit: document => document.insertPlaceholder().edit('y') }],
	[
		'an item',
		{
			doc: { a: ['x', 'y'] },
			edit: document => at(document, 'a', 1).edit('z'),
			query: { 'a.1': just('y') },
			updateDoc: { $set: { 'a.1': 'z' } },
		},
	],
	[
		'a field of an item, in whose place another item may be',
		{
			doc: { a: [{ b: 'x', c: 'y' }] },
			// Another item with the same `b` could have moved to position 0, so the whole item is
			// compared, though only one field is written.
			edit: document => at(document, 'a', 0, 'b').edit('z'),
			query: { 'a.0': just({ b: 'x', c: 'y' }) },
			updateDoc: { $set: { 'a.0.b': 'z' } },
		},
	],
	[
		'a new field in a record, which somebody may have removed',
		{
			doc: { a: { b: 'x' } },
			// `a.c` is also missing when `a` itself is gone, and `$set` would then create the
			// record anew. The type condition prevents that.
			edit: document => at(document, 'a').insertEnd('c', 'y'),
			query: { a: { $type: 'object' }, 'a.c': { $exists: false } },
			updateDoc: { $set: { 'a.c': 'y' } },
		},
	],
	[
		'a new item',
		{
			doc: { a: ['x'] },
			// The new item goes to position 1, which is the next free one only while the list has
			// exactly one item.
			edit: document => at(document, 'a').insertEnd('', 'y'),
			query: { a: { $size: 1 } },
			updateDoc: { $set: { 'a.1': 'y' } },
		},
	],
	[
		'a null',
		{
			doc: { a: [null] },
			// Equality with null also holds for a missing value; the type asks for a null that is
			// really there.
			edit: document => at(document, 'a', 0).edit('x'),
			query: { 'a.0': { $type: 'null', ...just(null) } },
			updateDoc: { $set: { 'a.0': 'x' } },
		},
	],
	[
		'a record whose fields may have had another order',
		{
			doc: { a: { total: 'x', 2020: ['y'], 2021: [undefined] } },
			// JavaScript puts keys like 2020 before all others, so the stored order can't be
			// known, and comparing the record as a whole might fail. Its fields are compared one
			// by one instead, and their number, 3, rules out an added one.
			edit: document => at(document, 'a').remove(),
			query: {
				'a.2020': ['y'],
				'a.2021': { $size: 1 },
				'a.total': just('x'),
				'a.2021.0': { $type: 'undefined', $not: { $type: 'array' } },
				$expr: {
					$cond: [
						{ $eq: [{ $type: '$$ROOT.a' }, 'object'] },
						{ $eq: [{ $size: { $objectToArray: '$$ROOT.a' } }, 3] },
						false,
					],
				},
			},
			updateDoc: { $unset: { a: true } },
		},
	],
	[
		'a removed item',
		{
			doc: { a: ['x', 'y'] },
			// Removing an item shifts those after it, so the whole list is compared and written.
			edit: document => at(document, 'a', 0).remove(),
			query: { a: ['x', 'y'] },
			updateDoc: { $set: { a: ['y'] } },
		},
	],
	[
		'a record that became a list',
		{
			doc: { a: { b: 'x' } },
			edit: document => at(document, 'a').edit(['y']),
			query: { a: just({ b: 'x' }) },
			updateDoc: { $set: { a: ['y'] } },
		},
	],
	[
		'a record that was emptied and filled again',
		{
			doc: { a: { b: 'x' } },
			// The record is written as a whole: setting only `a.c` would keep the old `b`.
			edit(document) {
				at(document, 'a').edit('text');
				at(document, 'a').changeType('Object');
				at(document, 'a').insertEnd('c', 'y');
			},
			query: { a: just({ b: 'x' }) },
			updateDoc: { $set: { a: { c: 'y' } } },
		},
	],
	[
		'swapped names',
		{
			doc: { a: 'x', b: 'y' },
			// Both elements are taken before the first renaming, after which two of them are
			// called `b`.
			edit(document) {
				const [a, b] = document.elements;
				a.rename('b');
				b.rename('a');
			},
			query: { a: just('x'), b: just('y') },
			updateDoc: { $set: { b: 'x', a: 'y' } },
		},
	],
	[
		'a name taken from a removed field',
		{
			doc: { a: 'x', b: 'y' },
			// `a` is overwritten by the value of `b`, so only `b` has to be unset.
			edit(document) {
				at(document, 'a').remove();
				at(document, 'b').rename('a');
			},
			query: { a: just('x'), b: just('y') },
			updateDoc: { $set: { a: 'y' }, $unset: { b: true } },
		},
	],
	[
		'values that would read as operators',
		{
			doc: { a: { $gt: 'x' }, b: new BSONRegExp('x') },
			// Without `$eq` the record would be read as a comparison and the regular expression as
			// a pattern to match.
			edit(document) {
				at(document, 'a').remove();
				at(document, 'b').remove();
			},
			query: { a: just({ $gt: 'x' }), b: just(new BSONRegExp('x')) },
			updateDoc: { $unset: { a: true, b: true } },
		},
	],
	[
		'decrypted values',
		{
			doc: decrypted({ a: 'x', b: decrypted({ c: 'y' }, 'c') }, 'a'),
			// The stored values are encrypted and would not equal the decrypted ones, so the query
			// leaves them out, as well as the record that contains one.
			edit(document) {
				at(document, 'a').edit('z');
				at(document, 'b').remove();
			},
			updateDoc: { $set: { a: 'z' }, $unset: { b: true } },
		},
	],
	[
		'a name with a dot',
		{
			doc: { 'a.b': ['x', 'y'] },
			// As a path, `a.b` would mean a field `b` within `a`, so the field is read and written
			// by expressions. The list is put together from the one item before position 1, the
			// new value and everything from position 2 on.
			edit: document => at(document, 'a.b', 1).edit('z'),
			query: {
				$expr: {
					$eq: [
						{
							$let: {
								vars: { list: { $getField: { field: { $literal: 'a.b' }, input: '$$ROOT' } } },
								in: { $cond: [{ $isArray: ['$$list'] }, { $arrayElemAt: ['$$list', 1] }, '$$REMOVE'] },
							},
						},
						{ $literal: 'y' },
					],
				},
			},
			updateDoc: [
				{
					$replaceWith: {
						$setField: {
							field: { $literal: 'a.b' },
							input: '$$ROOT',
							value: {
								$let: {
									vars: { input: { $getField: { field: { $literal: 'a.b' }, input: '$$ROOT' } } },
									in: {
										$concatArrays: [
											{ $slice: ['$$input', 0, 1] },
											[{ $literal: 'z' }],
											{ $slice: ['$$input', 2, 2147483647] },
										],
									},
								},
							},
						},
					},
				},
			],
		},
	],
])('the update for %s', (_, { doc, edit, query = {}, updateDoc = {} }) => {
	// The id is added to `doc` itself, as a copy would lose the keys marked as decrypted, which
	// are not enumerable.
	const document = new Document(Object.assign(doc, { _id: 'id' }));
	edit(document);
	expect(document.generateUpdateUnlessChangedInBackgroundQuery()).toEqual({
		query: { _id: 'id', ...query },
		updateDoc,
	});
});

test('an update stays with its document when another field takes the name of its id', () => {
	// After the renaming two elements are called `_id`, and the one with the wrong value stands
	// first.
	const document = new Document({ 7: 'other', _id: 'own' });
	document.get('7')?.rename('_id');
	expect(document.generateUpdateUnlessChangedInBackgroundQuery().query._id).toBe('own');
});

test('a query names the original values of the asked fields, whatever was edited', () => {
	const doc = decrypted(
		{ _id: 'id', region: 'r', user: { id: 'u', name: 'n' }, secret: 's', open: 'o' },
		'secret',
		'open',
	);
	const document = new Document(doc);
	// This changes `region` and `user.id` and drops the other fields, while the query has to go on
	// naming what was there before.
	document.apply({ _id: 'id', region: 'new', user: { id: 'new' } });
	// Of the two decrypted fields only `open` may be included, and `missing` has no original
	// value, so `secret` and `missing` don't appear in the query.
	const options = {
		alwaysIncludeKeys: [['_id'], ['region'], ['user', 'id'], ['secret'], ['open'], ['missing']],
		includableEncryptedKeys: [['open']],
	};
	const asked = { _id: 'id', region: 'r', 'user.id': 'u', open: 'o' };
	expect(document.getQueryForOriginalKeysAndValuesForSpecifiedKeys(options)).toEqual(asked);
	expect(document.generateUpdateUnlessChangedInBackgroundQuery(options).query).toMatchObject(asked);
	expect(document.getQueryForOriginalKeysAndValuesForSpecifiedKeys()).toEqual({});
});
