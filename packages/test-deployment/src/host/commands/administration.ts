/*
 * Carries out the commands that create, change, rename, drop and validate collections and their
 * indexes. A table at the end ties command names to handlers, along with the action to authorize
 * and whether the command writes. A handler takes the raw command and a context, resolves its
 * target through the helpers of './context', throws a CommandError to refuse, and returns the
 * fields of the reply. The lasting state is the deployment's catalog and the collection objects,
 * which handlers change in place.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { compileFilter } from '../query/filter';
import { toNumber } from '../query/numbers';
import { isDocument, isNumeric } from '../query/values';
import { databaseOf } from '../storage/catalog';
import type { Collection } from '../storage/collection';
import { isKnownTo } from '../versions';
import {
	authorize,
	type Commands,
	type Context,
	createCollection,
	findCollection,
	namespaceOf,
	optionsOf,
	queryContext,
	requireCollection,
	requireTable,
} from './context';
import { runPipeline } from './source';

const rules = ['validator', 'validationLevel', 'validationAction'];
const createOptions = [
	...['capped', 'size', 'max', 'timeseries', 'expireAfterSeconds', 'clusteredIndex', 'storageEngine', 'collation'],
	...['viewOn', 'pipeline', 'encryptedFields', 'changeStreamPreAndPostImages', 'indexOptionDefaults', ...rules],
];

/**
 * `index` stands apart from the rest: it addresses one index, and `modify` splits it off before
 * touching the collection's own options.
 */
const modifyOptions = ['index', 'viewOn', 'pipeline', 'expireAfterSeconds', 'changeStreamPreAndPostImages', ...rules];

/**
 * An omitted option passes, but null does not: anything other than undefined must be in the list.
 */
const oneOf = (values: string[], value: unknown, field: string) => {
	if (value !== undefined && !values.includes(value as string))
		throw new CommandError('BadValue', `Enumeration value '${value}' for field '${field}' is not a valid value.`);
};

/**
 * Shared by `create` and `modify`, which call it before they store anything, so a bad value leaves
 * the catalog as it was.
 */
function checkValues(options: Document, context: Context) {
	const { validator, validationLevel, validationAction, viewOn, pipeline } = options;
	if (validator !== undefined && !isDocument(validator))
		throw new CommandError('TypeMismatch', 'Validator must be an object');
	// The compiled filter is thrown away; compiling here lets a malformed validator fail now and
	// not at a later write.
	if (validator) compileFilter(validator, { variables: {} });
	oneOf(['off', 'strict', 'moderate'], validationLevel, 'validationLevel');
	// The accepted names depend on the deployment's version: where 'errorAndLog' is not known, the
	// list shrinks to 'error' and 'warn', and asking for it gives BadValue.
	const actions = ['error', 'warn', 'errorAndLog'].filter(name => isKnownTo(context.deployment.version, name));
	oneOf(actions, validationAction, 'validationAction');
	// Reading the pipeline finds what is wrong with it; nobody asks for its documents.
	if (viewOn) runPipeline(`${context.database}.${viewOn}`, pipeline ?? [], queryContext({}, context), context, context);
}

function create(command: Document, context: Context): Document {
	const namespace = namespaceOf(command, context);
	const options = optionsOf(command);
	if (findCollection(namespace, context))
		throw new CommandError('NamespaceExists', `Collection ${namespace} already exists.`);
	// A capped collection needs a numeric size above zero, so a missing size, a string and 0 are
	// all refused, while 1 passes.
	if (options.capped && !(isNumeric(options.size) && toNumber(options.size) > 0))
		throw new CommandError('InvalidOptions', "the 'size' field is required when 'capped' is true");
	if (options.timeseries && typeof options.timeseries.timeField !== 'string')
		throw new CommandError(40414, "BSON field 'create.timeseries.timeField' is missing but a required field");
	checkValues(options, context);
	createCollection(namespace, options, context);
	const viewList = `${context.database}.system.views`;
	// The first view in a database brings its `system.views` collection with it; later views find
	// it there.
	if (options.viewOn && !findCollection(viewList, context)) createCollection(viewList, {}, context);
	return {};
}

function modify(command: Document, context: Context): Document {
	const collection = requireCollection(namespaceOf(command, context), context);
	const { index, ...options } = optionsOf(command);
	checkValues(options, context);
	if (options.viewOn && !collection.isView)
		throw new CommandError('InvalidOptions', 'option only supported on a view: viewOn');
	if (!index) {
		// Options not named in the command keep their values, while a named one is replaced whole:
		// a new validator is not merged with the old.
		collection.options = { ...collection.options, ...options };
		return {};
	}
	const { name, keyPattern, ...changes } = index;
	// The name wins when the command gives both a name and a key pattern.
	const found = collection.findIndex(name ?? keyPattern);
	if (changes.hidden && found.name === '_id_') throw new CommandError('BadValue', "can't hide _id index");
	// Old values must be read before the merge below overwrites them. Hiding a visible index
	// replies `hidden_old: false, hidden_new: true`, the false coming from the fallback for an
	// option that was not set.
	const before = Object.keys(changes).map(option => [`${option}_old`, found.specification[option] ?? false]);
	found.specification = { ...found.specification, ...changes };
	// A visible index is one without the `hidden` field, so unhiding removes it instead of storing
	// false.
	if (changes.hidden === false) delete found.specification.hidden;
	return {
		...Object.fromEntries(before),
		...Object.fromEntries(Object.entries(changes).map(([option, value]) => [`${option}_new`, value])),
	};
}

function rename({ renameCollection: from, to, dropTarget }: Document, context: Context): Document {
	const { catalog } = context.deployment;
	if (context.database !== 'admin')
		throw new CommandError('Unauthorized', 'renameCollection may only be run against the admin database.');
	const collection = requireTable(from, context);
	// The target needs a database part, a dot and at least one more character: 'shop.orders' and
	// 'shop.a.b' pass, 'orders' and 'shop.' do not.
	if (typeof to !== 'string' || !/^[^.]+\../.test(to))
		throw new CommandError('InvalidNamespace', `Invalid target namespace: ${to}`);
	if (catalog.has(to) && !dropTarget) throw new CommandError('NamespaceExists', 'target namespace exists');
	catalog.rename(collection, to);
	return {};
}

function drop(command: Document, context: Context): Document {
	const namespace = namespaceOf(command, context);
	const collection = findCollection(namespace, context);
	if (!collection) throw new CommandError('NamespaceNotFound', 'ns not found');
	context.deployment.catalog.drop(namespace);
	return { nIndexesWas: collection.indexes.length, ns: namespace };
}

function dropDatabase(_: Document, { database, deployment }: Context): Document {
	for (const { namespace } of deployment.catalog.collectionsOf(database)) deployment.catalog.drop(namespace);
	return { dropped: database };
}

function createIndexes(command: Document, context: Context): Document {
	const namespace = namespaceOf(command, context);
	if (!Array.isArray(command.indexes) || !command.indexes.length)
		throw new CommandError('BadValue', 'Must specify at least one index to create');
	const existing = findCollection(namespace, context);
	const collection = existing ? requireTable(namespace, context) : createCollection(namespace, {}, context);
	// Inside a transaction, an existing collection that already holds documents is refused.
	if (context.transaction && (collection.isCopy || collection.documents.size))
		throw new CommandError(
			'OperationNotSupportedInTransaction',
			`Cannot create new indexes on existing collection ${namespace} in a multi-document transaction.`,
		);
	// Counted after a missing collection has been created, so indexes it starts with belong to the
	// "before" figure. With 1 before, two added and a third failing, the catch block cuts the list
	// back to 1.
	const before = collection.indexes.length;
	try {
		for (const specification of command.indexes) collection.createIndex(specification, context.deployment.now());
	} catch (error) {
		collection.indexes.length = before; // all of them or none
		throw error;
	}
	return {
		numIndexesBefore: before,
		numIndexesAfter: collection.indexes.length,
		createdCollectionAutomatically: !existing,
		...(collection.indexes.length === before && { note: 'all indexes already exist' }),
	};
}

function dropIndexes(command: Document, context: Context): Document {
	const collection = requireTable(namespaceOf(command, context), context);
	const nIndexesWas = collection.indexes.length;
	// '*' leaves out `_id_` and so cannot trip the check below. Otherwise `flat` lets one index or
	// a list of them take the same path.
	const chosen =
		command.index === '*'
			? collection.indexes.filter(({ name }) => name !== '_id_')
			: [command.index].flat().map(index => collection.findIndex(index));
	// Checked before the removal, so a list that includes `_id_` drops nothing at all.
	if (chosen.some(({ name }) => name === '_id_')) throw new CommandError('InvalidOptions', 'cannot drop _id index');
	collection.indexes = collection.indexes.filter(index => !chosen.includes(index));
	return { nIndexesWas };
}

function validate(command: Document, context: Context): Document {
	const namespace = namespaceOf(command, context);
	const { documents, indexes }: Collection = requireTable(namespace, context);
	return {
		ns: namespace,
		nInvalidDocuments: 0,
		nrecords: documents.size,
		nIndexes: indexes.length,
		valid: true,
		warnings: [],
		errors: [],
	};
}

export const administration: Commands = {
	create: { action: 'createCollection', writes: true, options: createOptions, run: create },
	collMod: { action: 'collMod', writes: true, options: modifyOptions, run: modify },
	drop: { action: 'dropCollection', writes: true, run: drop },
	dropDatabase: { action: 'dropDatabase', on: 'database', writes: true, run: dropDatabase },
	renameCollection: {
		writes: true,
		// Has no `action` in its entry because the command runs against admin while the privilege
		// concerns the source's database. Only `authorize` gets the context with the swapped
		// database; `rename` needs the original one, or its admin check would fail.
		run(command, context) {
			authorize(command, 'renameCollectionSameDB', 'database', {
				...context,
				database: databaseOf(String(command.renameCollection)),
			});
			return rename(command, context);
		},
	},
	createIndexes: { action: 'createIndex', writes: true, run: createIndexes },
	dropIndexes: { action: 'dropIndex', writes: true, run: dropIndexes },
	validate: { action: 'validate', run: validate },
};
