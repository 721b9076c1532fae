import { BSONValue, type Document } from '@gannet/bson';
import { isPlainRecord, type PlainRecord } from '@gannet/gannet-utils';
import { create, type Delta } from 'jsondiffpatch';

export type ChangeType = 'added' | 'removed' | 'changed' | 'unchanged';
export type Path = readonly (string | number)[];

/** A value in the document before the update, or in the one after it. */
interface Side {
	path: Path;
	value: unknown;
}

interface Change {
	changeType: ChangeType;
	/** What has happened to all that the value stands in. */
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

/** The document in values that the library can compare. */
function unBSON(value: unknown): unknown {
	if (Array.isArray(value)) return value.map(unBSON);
	if (isPlainRecord(value))
		return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, unBSON(field)]));
	return typeof value === 'object' && value !== null ? stringifyBSON(value) : value;
}

const differ = create({
	arrays: { detectMove: false },
	objectHash: stringifyBSON,
});

const getShape = (value: unknown) => (Array.isArray(value) ? 'array' : isPlainRecord(value) ? 'object' : 'leaf');

/** The old value, unless there is none. */
export const getShownSide = ({ changeType, left, right }: Change) => (changeType === 'added' ? right : left) as Side;

/** What has happened to a value, be it to all that it stands in. */
export const getEffectiveType = ({ implicitChangeType, changeType }: Change): ChangeType =>
	implicitChangeType === 'added' || implicitChangeType === 'removed' ? implicitChangeType : changeType;

/** Each field of a document with what an update has made of it. */
export function getChanges(before: Document, after: Document): PropertyChange[] {
	const left = { path: [], value: unBSON(before) };
	const right = { path: [], value: unBSON(after) };
	return getObjectChanges({ left, right, delta: differ.diff(left.value, right.value) ?? null }, 'unchanged');
}

type Parent = Pick<Change, 'left' | 'right' | 'delta'>;

const getMember = (side: Side | undefined, key: string | number): Side | undefined =>
	side && { path: [...side.path, key], value: (side.value as PlainRecord)[key] };

/** A member of the parent that the delta says nothing about yet. */
function createChange({ left, right }: Parent, key: string | number, implicitChangeType: ChangeType): Change {
	const changeType = left && right ? 'unchanged' : left ? 'removed' : 'added';
	return { changeType, implicitChangeType, left: getMember(left, key), right: getMember(right, key), delta: null };
}

function getObjectChanges(parent: Parent, implicitChangeType: ChangeType): PropertyChange[] {
	const base = (implicitChangeType === 'added' ? parent.right : parent.left)?.value as PlainRecord;
	const changes = new Map<string, PropertyChange>(
		Object.keys(base).map(objectKey => [
			objectKey,
			{ objectKey, ...createChange(parent, objectKey, implicitChangeType) },
		]),
	);
	for (const [objectKey, entry] of Object.entries(parent.delta ?? {})) {
		const change = changes.get(objectKey);
		if (!change) {
			const right = getMember(parent.right, objectKey);
			changes.set(objectKey, { objectKey, changeType: 'added', implicitChangeType, right, delta: null });
		} else if (!Array.isArray(entry)) change.delta = entry as Delta;
		else if (entry.length === 2) change.changeType = 'changed';
		else Object.assign(change, { changeType: 'removed', right: undefined });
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
	const base = (implicitChangeType === 'added' ? parent.right : parent.left)?.value as unknown[];
	const changes = base.map((_, index): ItemChange => ({ index, ...createChange(parent, index, implicitChangeType) }));
	const { _t, ...entries } = (parent.delta ?? {}) as Record<string, unknown>;
	for (const key of Object.keys(entries)) {
		if (key.startsWith('_')) Object.assign(changes[Number(key.slice(1))], { changeType: 'removed', right: undefined });
	}
	const inserted = Object.keys(entries).filter(key => !key.startsWith('_'));
	for (const index of inserted.map(Number).sort((one, other) => one - other)) {
		for (const change of changes) if (change.changeType !== 'removed' && change.index >= index) change.index++;
		const right = getMember(parent.right, index);
		changes.splice(index, 0, { index, changeType: 'added', implicitChangeType, right, delta: null });
	}
	return changes.map(withMembers);
}

function withMembers<Kind extends Change>(change: Kind): Kind {
	const shape = getShape(getShownSide(change).value);
	if (shape === 'array') return { ...change, items: getArrayChanges(change, getEffectiveType(change)) };
	if (shape === 'object') return { ...change, properties: getObjectChanges(change, getEffectiveType(change)) };
	return change;
}
