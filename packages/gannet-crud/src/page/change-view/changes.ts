import { BSONValue, type Document } from '@gannet/bson';
import { isPlainRecord, type PlainRecord } from '@gannet/gannet-utils';
import { create, type Delta } from 'jsondiffpatch';
import get from 'lodash/get';

export type ChangeType = 'added' | 'removed' | 'changed' | 'unchanged';
export type Path = readonly (string | number)[];

/** A value in the document before the update, or in the one after it. */
interface Side {
	path: Path;
	value: unknown;
}

interface Change {
	changeType: ChangeType;
	/** What has happened to the record or list around the value. */
	implicitChangeType: ChangeType;
	left?: Side;
	right?: Side;
	delta: Delta | null;
	properties?: PropertyChange[];
	items?: ItemChange[];
}

export interface PropertyChange extends Change {
	objectKey: string;
}

export interface ItemChange extends Change {
	index: number;
}

/** The text that tells values of the special types apart, also from the strings that they may have been made of. */
function stringifyBSON(value: unknown): string {
	if (value instanceof BSONValue) return value.inspect();
	if (value instanceof Date) return `ISODate(${Number.isNaN(value.getTime()) ? value : value.toISOString()})`;
	return value instanceof RegExp ? `RegExp(${value})` : JSON.stringify(value);
}

/** Items of longer lists aren't compared one by one, which takes time and memory by the square of their number. */
const maxComparedItems = 1000;

/**
 * The document in values that the library can compare. A dot goes before the names of fields, since records inherit some,
 * such as "constructor". `beside` stands in the same place of the other document.
 */
function unBSON(value: unknown, beside?: unknown): unknown {
	if (Array.isArray(value)) {
		const items = value.map(item => unBSON(item));
		const isLong = [value, beside].some(list => Array.isArray(list) && list.length > maxComparedItems);
		return isLong ? `Array(${JSON.stringify(items)})` : items;
	}
	if (isPlainRecord(value)) {
		const fields = Object.entries(value).map(([key, field]) => [`.${key}`, unBSON(field, get(beside, [key]))]);
		return Object.fromEntries(fields);
	}
	if (value === undefined) return 'Undefined()';
	return typeof value === 'object' && value !== null ? stringifyBSON(value) : value;
}

const differ = create({
	arrays: { detectMove: false },
	objectHash: stringifyBSON,
});

const getShape = (value: unknown) => (Array.isArray(value) ? 'array' : isPlainRecord(value) ? 'object' : 'leaf');

/** The old value, unless there is none. */
export const getShownSide = ({ changeType, left, right }: Change) => (changeType === 'added' ? right : left) as Side;

/** What has happened to a value: with a record that is gone, its fields are gone as well. */
export const getEffectiveType = ({ implicitChangeType, changeType }: Change): ChangeType =>
	implicitChangeType === 'added' || implicitChangeType === 'removed' ? implicitChangeType : changeType;

/** Each field of a document with what an update has made of it. */
export function getChanges(before: Document, after: Document): PropertyChange[] {
	const left = { path: [], value: unBSON(before, after) };
	const right = { path: [], value: unBSON(after, before) };
	return getObjectChanges({ left, right, delta: differ.diff(left.value, right.value) ?? null }, 'unchanged');
}

type Parent = Pick<Change, 'left' | 'right' | 'delta'>;

const getName = (key: string) => key.slice(1);

const getMember = (side: Side | undefined, key: string | number): Side | undefined =>
	side && {
		path: [...side.path, typeof key === 'string' ? getName(key) : key],
		value: (side.value as PlainRecord)[key],
	};

/** A member of the parent, with its places in the old value and in the new one. The delta says nothing about it yet. */
const createChange = (
	{ left, right }: Parent,
	changeType: ChangeType,
	implicitChangeType: ChangeType,
	from: string | number,
	to = from,
): Change => ({
	changeType,
	implicitChangeType,
	left: changeType === 'added' ? undefined : getMember(left, from),
	right: changeType === 'removed' ? undefined : getMember(right, to),
	delta: null,
});

function getObjectChanges(parent: Parent, implicitChangeType: ChangeType): PropertyChange[] {
	const { left, right, delta } = parent;
	const create = (key: string, changeType: ChangeType): PropertyChange => ({
		objectKey: getName(key),
		...createChange(parent, changeType, implicitChangeType, key),
	});
	const typeOfAll = left && right ? 'unchanged' : left ? 'removed' : 'added';
	const changes = new Map(Object.keys((left ?? right)?.value ?? {}).map(key => [key, create(key, typeOfAll)]));
	for (const [key, entry] of Object.entries(delta ?? {})) {
		const change = changes.get(key);
		if (change && !Array.isArray(entry)) change.delta = entry as Delta;
		else changes.set(key, create(key, !change ? 'added' : entry.length === 2 ? 'changed' : 'removed'));
	}
	return [...changes.values()].flatMap(splitShapes).map(withMembers);
}

/** A record that has become a list, say, shows as one that is gone and one that has come. */
function splitShapes(change: PropertyChange): PropertyChange[] {
	const { changeType, left, right } = change;
	if (changeType !== 'changed' || getShape(left?.value) === getShape(right?.value)) return [change];
	return [
		{ ...change, changeType: 'removed', right: undefined },
		{ ...change, changeType: 'added', left: undefined },
	];
}

/** Items are compared as wholes: one that has changed is gone, and another has come. */
function getArrayChanges(parent: Parent, implicitChangeType: ChangeType): ItemChange[] {
	const { left, right, delta } = parent;
	const [before, after] = [left, right].map(side => (side?.value ?? []) as unknown[]);
	const names = new Set(Object.keys(delta ?? {}));
	const changes: ItemChange[] = [];
	let [from, to] = [0, 0];
	while (from < before.length || to < after.length) {
		const isAdded = !left || names.has(`${to}`);
		const type = isAdded ? 'added' : !right || names.has(`_${from}`) ? 'removed' : 'unchanged';
		const index = { added: to, removed: from, unchanged: changes.length }[type];
		changes.push({ index, ...createChange(parent, type, implicitChangeType, from, to) });
		if (type !== 'added') from++;
		if (type !== 'removed') to++;
	}
	return changes.map(withMembers);
}

function withMembers<Kind extends Change>(change: Kind): Kind {
	const shape = getShape(getShownSide(change).value);
	if (shape === 'array') return { ...change, items: getArrayChanges(change, getEffectiveType(change)) };
	if (shape === 'object') return { ...change, properties: getObjectChanges(change, getEffectiveType(change)) };
	return change;
}
