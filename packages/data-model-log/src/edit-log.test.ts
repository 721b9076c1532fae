/*
 * Checks how a log of edits replays into a model, and which logs and edits the schemas accept.
 * `names` boils a replayed model down to strings such as "2x", the end of an id and a name, so one
 * expectation shows order, duplicates and names at once. The first two tests share `model`, and
 * some expectations compare by identity, so nothing may change it in place.
 */
import { expect, test } from 'vitest';
import {
	buildModelFromEdits,
	type DataModelDescription,
	type DiagramEdit,
	type DiagramModel,
	dataModelDescriptionSchema,
	findEditProblems,
	getDatabases,
} from '.';

/**
 * Padding to twelve digits gives the id the form of a GUID, which the schemas demand. `names`
 * reads only the last three digits back, so an index has to stay below 1000 there.
 */
const createId = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`;
const timestamp = '2027-01-01T10:00:00.000Z';
const createRelationship = (index: number, name?: string) => ({
	id: createId(index),
	...(name && { name }),
	relationship: [
		{ ns: 'shop.orders', cardinality: 1, fields: ['customer', 'id'] },
		{ ns: null, cardinality: 100, fields: null },
	] as const,
	isInferred: false,
});
const model: DiagramModel = {
	collections: ['shop.orders', 'shop.customers', 'crm.people.old'].map(ns => ({
		ns,
		jsonSchema: { bsonType: 'object', properties: { _id: { bsonType: 'objectId' } } },
		indexes: [],
		displayPosition: [0, 0],
	})),
	relationships: [createRelationship(1)],
};
let editCount = 100;
const edit = (fields: object) => ({ id: createId(++editCount), timestamp, ...fields }) as DiagramEdit;
const setModel = (model: DiagramModel) => edit({ type: 'SetModel', model });
const names = (edits: DiagramEdit[]) =>
	buildModelFromEdits(edits).relationships.map(({ id, name = '' }) => `${Number(id.slice(-3))}${name}`);

test('edits build on the last whole model, by their rules', () => {
	const add = (index: number, name?: string) =>
		edit({ type: 'AddRelationship', relationship: createRelationship(index, name) });
	const update = (index: number, name: string) =>
		edit({ type: 'UpdateRelationship', relationship: createRelationship(index, name) });
	const remove = (index: number) => edit({ type: 'RemoveRelationship', relationshipId: createId(index) });
	const start = setModel(model);
	expect(buildModelFromEdits([start])).toBe(model);
	// Adding doesn't look for duplicate ids, and an update replaces the first match alone: of the
	// two 2s, the earlier becomes "2x".
	expect(names([start, add(2), add(2), update(2, 'x')])).toEqual(['1', '2x', '2']);
	// A removal drops both 2s, and one that matches nothing leaves the model as it is.
	expect(names([start, add(2), add(3), add(2), remove(2), remove(9)])).toEqual(['1', '3']);
	// Replay starts after the last `SetModel`, so neither the removal of 1 nor the added 7 counts.
	expect(names([start, remove(1), add(7), start, add(2)])).toEqual(['1', '2']);
	expect(() => names([start, update(5, 'x')])).toThrow('Can not update non-existent relationship');
	expect(() => names([add(2)])).toThrow('No diagram model found.');
	// No replay happens here, so the update that threw above does no harm. "crm.people.old" is cut
	// at its first dot.
	expect(getDatabases([start, update(5, 'x')])).toEqual(['shop', 'crm']);

	const move = (ns: string) => edit({ type: 'MoveCollection', ns, newPosition: [5, -7] });
	const log = [start, move('shop.customers'), move('shop.nothing')];
	const moved = buildModelFromEdits(log);
	expect(moved.collections.map(({ displayPosition }) => displayPosition.join())).toEqual(['0,0', '5,-7', '0,0']);
	expect(moved.collections[0]).toBe(model.collections[0]);
	// The model is remembered for this very array; an equal copy of `log` would be replayed anew
	// and fail `toBe`.
	expect(buildModelFromEdits(log)).toBe(moved);
});

test('a record keeps its log whole, and only a log that begins with a model is one', () => {
	const jsonSchema = { bsonType: 'object', properties: { a: { title: 'A' } }, 'x-own': [1] };
	const collections = [{ ...model.collections[0], jsonSchema, indexes: [{ a: 1 }], shardKey: { b: 1 }, color: 'red' }];
	const start = setModel({ collections, relationships: [{ ...createRelationship(1), color: 'red' }] } as never);
	const record: DataModelDescription = {
		id: 'any',
		name: '',
		connectionId: null,
		edits: [start],
		createdAt: timestamp,
		updatedAt: timestamp,
	};
	// The outer record loses its unknown `color`, while the foreign fields inside the edit must
	// survive, as `record` still holds them.
	expect(dataModelDescriptionSchema.parse({ ...record, color: 'red' })).toEqual(record);
	const parse = (change: object) => () => dataModelDescriptionSchema.parse({ ...record, ...change });
	expect(parse({ edits: [] })).toThrow();
	expect(parse({ edits: [edit({ type: 'RemoveRelationship', relationshipId: createId(1) })] })).toThrow(
		"First edit must be of type 'SetModel'",
	);
	expect(parse({ updatedAt: '2027-01-01' })).toThrow();
	const withoutType = { ...model.collections[0], jsonSchema: {} };
	expect(parse({ edits: [setModel({ collections: [withoutType], relationships: [] } as never)] })).toThrow('bsonType');
});

test('each problem of an edit has its message', () => {
	expect(findEditProblems(edit({ type: 'AddRelationship', relationship: createRelationship(1) }))).toEqual([]);
	const { isInferred: _, ...relationship } = createRelationship(1);
	const ends = [{ ns: 5, cardinality: 1, fields: null }, relationship.relationship[1]];
	const broken = edit({ type: 'AddRelationship', relationship: { ...relationship, relationship: ends } });
	// A path is written with commas between its steps. `ns` is there but holds 5, so it is
	// invalid; `isInferred` is absent, so it is required.
	expect(findEditProblems(broken)).toEqual([
		expect.stringMatching(/^Invalid field 'relationship,relationship,0,ns': ./),
		"'relationship,isInferred' is required",
	]);
});
