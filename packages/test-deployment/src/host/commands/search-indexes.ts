/*
 * Keeps the search index definitions of a collection in its `searchIndexes` array. Nothing is
 * built: an index is a description that is reported as ready at once. Each command passes through
 * `searching`, which refuses it where the deployment has no search, and otherwise finds the
 * collection and hands it to the function that reads or changes the array.
 */
import { type Document, ObjectId } from '@gannet/bson';
import { CommandError } from '../errors';
import { isDocument } from '../query/values';
import type { Collection } from '../storage/collection';
import { type Command, type Commands, type Context, namespaceOf, requireTable } from './context';

const describeIndex = ({ name = 'default', type = 'search', definition }: Document): Document => {
	if (!isDocument(definition) || !('mappings' in definition || 'fields' in definition))
		throw new CommandError('InvalidIndexSpecificationOption', 'InvalidIndexSpecificationOption');
	return { id: String(new ObjectId()), name, type, status: 'READY', queryable: true, latestDefinition: definition };
};

function create({ searchIndexes }: Collection, { indexes }: Document): Document {
	// All definitions are checked and all names compared before the array is touched, so one bad
	// entry means that none is stored.
	const created = (indexes as Document[]).map(describeIndex);
	if (created.some(({ name }) => searchIndexes.some(index => index.name === name)))
		throw new CommandError('IndexAlreadyExists', 'IndexAlreadyExists');
	searchIndexes.push(...created);
	return { indexesCreated: created.map(({ id, name }) => ({ id, name })) };
}

function placeOf({ searchIndexes }: Collection, wanted: Document): number {
	// Either the name or the id is enough to find an entry.
	const place = searchIndexes.findIndex(({ id, name }) => name === wanted.name || id === wanted.id);
	if (place < 0) throw new CommandError('IndexNotFound', `Search index ${wanted.name ?? wanted.id} not found`);
	return place;
}

function update(collection: Collection, command: Document): Document {
	const place = placeOf(collection, command);
	// Name and type are kept from the old entry, while the definition is replaced as a whole. An
	// invalid one throws before the assignment, so the old entry stays.
	const { name, type } = collection.searchIndexes[place] as Document;
	collection.searchIndexes[place] = describeIndex({ name, type, definition: command.definition });
	return {};
}

function drop(collection: Collection, command: Document): Document {
	collection.searchIndexes.splice(placeOf(collection, command), 1);
	return {};
}

/** Only some deployments know them. */
const searching = (
	action: string,
	run: (collection: Collection, command: Document, context: Context) => Document,
): Command => ({
	action,
	writes: true,
	run(command, context) {
		// The error is the same as for a command that doesn't exist, so a client can't tell the
		// two apart.
		if (!context.deployment.hasSearch)
			throw new CommandError('CommandNotFound', `no such command: '${Object.keys(command)[0]}'`);
		return run(requireTable(namespaceOf(command, context), context), command, context);
	},
});

export const searchIndexCommands: Commands = {
	createSearchIndexes: searching('createSearchIndexes', create),
	updateSearchIndex: searching('updateSearchIndex', update),
	dropSearchIndex: searching('dropSearchIndex', drop),
};
