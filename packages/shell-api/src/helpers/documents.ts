import { BSONValue, copyDocument, type Document, ObjectId, typeName } from '@gannet/bson';
import { getShellApiType, isObject } from '../framework/markers';
import { ShellApiClass, ShellApiValueClass } from '../framework/shell-classes';
import { readOptions } from './driver-options';
import { invalidArgument } from './errors';

/** The type of a value that isn't a document. Some, such as cursors, would be stored as an empty one. */
function findOtherType(value: unknown): string | undefined {
	if (typeof value !== 'object') return typeof value;
	if (value === null) return 'null';
	if (value instanceof BSONValue) return (value as { _bsontype?: string })._bsontype;
	// What calls give are records that can be stored; cursors, collections and the like lead to a connection.
	if (value instanceof ShellApiClass && !(value instanceof ShellApiValueClass))
		return getShellApiType(value) ?? 'object';
	const type = typeName(value);
	return type === 'Object' || type === 'Map' ? undefined : type;
}

export const isDocument = (value: unknown): value is Document => !findOtherType(value);

/** Refuses what isn't a document: the server would get something empty or senseless, and say that all is well. */
export function assertDocument(value: unknown, what: string, caller?: string): void {
	const type = findOtherType(value);
	if (!type) return;
	const advice = type === 'Promise' ? '. Is there an "await" missing?' : '';
	throw invalidArgument(`${what} must be a document, got ${type} instead${caller ? ` (${caller})` : ''}${advice}`);
}

/** The filter of a read, which may be left out: old scripts write `find(null, fields)`. An id alone finds its document. */
export function readFilter(value: unknown, caller: string): Document | undefined {
	if (value === undefined || value === null) return undefined;
	if (!(value instanceof ObjectId)) assertDocument(value, 'The filter', caller);
	return value;
}

/**
 * What the driver gets to insert: it gives records an `_id`, and the user's own may be inserted again. In a map the `_id` has to
 * stand already.
 */
export function copyForInsert(document: Document): Document {
	const copy = copyDocument(document);
	if (typeName(copy) !== 'Map') return copy;
	const fields = copy as Map<unknown, unknown>;
	if (!fields.has('_id')) fields.set('_id', new ObjectId());
	return Object.assign(fields, { _id: fields.get('_id') });
}

/** One write of a bulk write, which holds documents and options of its own. */
function readWrite(kind: unknown, write: Document, index: number, caller: string): Document {
	const check = (part: string) => assertDocument(write[part], `The ${part} of the operation at index ${index}`, caller);
	if (kind === 'insertOne') {
		check('document');
		return { ...write, document: copyForInsert(write.document) };
	}
	check('filter');
	if (kind === 'replaceOne') check('replacement');
	return readOptions(write);
}

/** Whatever has another form than a list of writes is refused by the driver. */
const readEach = (writes: unknown, read: (write: Document, index: number) => Document): Document[] =>
	Array.isArray(writes) ? writes.map((write, index) => (isObject(write) ? read(write, index) : write)) : (writes as []);

/** Writes to one collection, in the form of { updateOne: { filter, update } }. */
export const readOperations = (operations: unknown, caller: string): Document[] =>
	readEach(operations, (operation, index) => {
		const [kind = ''] = Object.keys(operation);
		const details = operation[kind];
		if (!isObject(details)) return operation;
		const isDocument = kind === 'insertOne' && !('document' in details);
		return { [kind]: readWrite(kind, isDocument ? { document: details } : details, index, caller) };
	});

/** Writes to several collections, in the form of { namespace, name: 'updateOne', filter, update }. */
export const readModels = (models: unknown, caller: string): Document[] =>
	readEach(models, (model, index) => readWrite(model.name, model, index, caller));
