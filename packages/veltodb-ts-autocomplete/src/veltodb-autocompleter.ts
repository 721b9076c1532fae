/*
 * Completes shell code by writing what is known of a deployment as TypeScript declarations and
 * asking the language service what fits at the end of the code. Each request looks up the current
 * database, guesses the collection being queried, fetches its schema with the list of collections,
 * and writes three files anew: the schema, the shell's API tied to it, and globals such as `db`.
 * Schemas from earlier requests stay in `#connections`, so their types remain known. The embedded
 * declarations are loaded in the constructor, because the generated files import them.
 */
import { type AutocompletionContext, api } from '@gannet/shell-api';
import { type JSONSchema, toTypescriptTypeDefinition } from '@gannet/veltodb-schema';
import ts from 'typescript-5';
import { cacheAutocompletionContext } from './caching-autocompletion-context';
import { embeddedDeclarations } from './declarations';
import { compileSourceFile, inferCollectionNameFromFunctionCall } from './infer-collection-name';
import {
	type CompletionFilter,
	type FallbackServiceHost,
	TSAutocompleter,
	type TSCompletion,
} from './ts-autocompleter';

interface Options {
	context: AutocompletionContext;
	fallbackServiceHost?: FallbackServiceHost;
}

/** The language's own declarations come with the language service. */
const standardLibrary: FallbackServiceHost = {
	// Paths outside the library folder count as missing, so by default other files on the disk
	// have no influence on the completions. `isLibraryFile` may be declared further down, since it
	// is used only once these functions are called.
	fileExists: path => isLibraryFile(path) && ts.sys.fileExists(path),
	readFile: path => (isLibraryFile(path) ? ts.sys.readFile(path) : undefined),
};
/**
 * Removes the file name but keeps the separator: `/x/lib/lib.d.ts` becomes `/x/lib/`, which a path
 * in `/x/library/` doesn't begin with.
 */
const libraryFolder = ts.getDefaultLibFilePath({}).replace(/[^/\\]+$/, '');
const isLibraryFile = (path: string) => path.startsWith(libraryFolder);

/** After a dot only members fit; in a word, whatever begins like it. */
const fits: CompletionFilter = ({ trigger, kind, name }) =>
	name.toLowerCase().startsWith(trigger.toLowerCase()) && (trigger !== '' || kind === 'property' || kind === 'method');

/** The collections of each database of a connection, with the schemas of those that were asked for. */
type ConnectionSchema = Map<string, Map<string, JSONSchema | undefined>>;

/**
 * A collection with no known fields still needs a type so that its name and methods can be
 * completed.
 */
const describe = (schema?: JSONSchema) => (schema?.properties ? toTypescriptTypeDefinition(schema) : '{}');

/**
 * Databases and collections can have names with quotes or backslashes, so they are written as JSON
 * strings; bare, they would break the declaration.
 */
const listMembers = <T>(members: Map<string, T>, describeMember: (member: T) => string) =>
	`{\n${Array.from(members, ([name, member]) => `${JSON.stringify(name)}: ${describeMember(member)};`).join('\n')}\n}`;

/** Completes code of the shell by the types of its objects, and by what the documents of the collection look like. */
export class VeltoDBAutocompleter {
	readonly #context: AutocompletionContext;
	readonly #autocompleter: TSAutocompleter;
	readonly #connections = new Map<string, ConnectionSchema>();

	constructor({ context, fallbackServiceHost = standardLibrary }: Options) {
		this.#context = cacheAutocompletionContext(context);
		this.#autocompleter = new TSAutocompleter({ filter: fits, fallbackServiceHost });
		this.#autocompleter.updateCode(embeddedDeclarations);
	}

	async autocomplete(code: string): Promise<TSCompletion[]> {
		// Asked for at each request, so a change of database takes effect with the next
		// completion.
		const place = this.#context.currentDatabaseAndConnection();
		if (!place) return [];
		const { connectionId, databaseName } = place;
		const collection = inferCollectionNameFromFunctionCall(compileSourceFile(code)) ?? 'test';
		// Neither answer needs the other, so both are fetched at once. If one fails, the request
		// ends here and the known schemas and files stay as they were.
		const [schema, names] = await Promise.all([
			this.#context.schemaInformationForCollection(connectionId, databaseName, collection),
			this.#context.collectionsForDatabase(connectionId, databaseName),
		]);

		const connection: ConnectionSchema = this.#connections.get(connectionId) ?? new Map();
		this.#connections.set(connectionId, connection);
		const known = connection.get(databaseName);
		const getSchema = (name: string) => (name === collection ? schema : known?.get(name));
		// Built anew from the current list, so dropped collections disappear while schemas fetched
		// earlier are carried over: after a query on `orders` and one on `people`, both are
		// described. `known` still refers to the map being replaced, from which `getSchema` takes
		// the others.
		connection.set(databaseName, new Map(names.map(name => [name, getSchema(name)])));

		const database = `ServerSchema[${JSON.stringify(databaseName)}]`;
		// Indexing `ServerSchema` with a collection that it doesn't list would be a type error, so
		// such a collection gets `{}`.
		const documentType = names.includes(collection) ? `${database}[${JSON.stringify(collection)}]['schema']` : '{}';
		this.#autocompleter.updateCode({
			[`/${connectionId}-schema.ts`]: declareSchema(connection, documentType),
			[`/${connectionId}-shell-api.ts`]: declareShellApi(connectionId),
			'/current-globals.ts': declareGlobals(connectionId, database),
		});
		return this.#autocompleter.autocomplete(code);
	}
}

/**
 * The fields are written with the prefix `bson.`, so the import must keep that name. The exported
 * aliases must match what `declareShellApi` imports, which is `Connection` followed by each of its
 * own aliases.
 */
const declareSchema = (connection: ConnectionSchema, documentType: string) => `
import type * as bson from '/bson.ts';
import type * as vql from '/vql.ts';
export type ServerSchema = ${listMembers(connection, collections =>
	listMembers(collections, schema => `{ schema: ${describe(schema)} }`),
)};
export type ConnectionVQLQuery = vql.Query<${documentType}>;
export type ConnectionVQLPipeline = vql.Pipeline<${documentType}>;
export type ConnectionVQLDocument = ${documentType};
`;

/** The shell's declarations say "Document" where the documents of the connection can tell more. */
function declareShellApi(connectionId: string): string {
	const aliases = ['VQLQuery', 'VQLPipeline', 'VQLDocument'];
	const text = aliases.reduce((declarations, alias) => {
		// `type VQLQuery = Document;` becomes `type VQLQuery = ConnectionVQLQuery;`. A declaration
		// that no longer matches throws, because completion would otherwise go on without the
		// fields of the documents and nobody would be told why.
		const pattern = new RegExp(`type ${alias} = Document.*;`);
		if (!pattern.test(declarations)) throw new Error(`Expected shell-api to contain ${pattern}`);
		return declarations.replace(pattern, `type ${alias} = Connection${alias};`);
	}, api);
	return `/// <reference types="node" />
import type { ${aliases.map(alias => `Connection${alias}`).join(', ')} } from '/${connectionId}-schema.ts';
${replaceImports(text)}`;
}

/**
 * Points the imports at the embedded files. Only names in single quotes are found.
 */
const replaceImports = (text: string) =>
	text.replaceAll("'bson'", "'/bson.ts'").replaceAll("'veltodb'", "'/veltodb.ts'");

/**
 * The imports make this text a module, and only in a module may `declare global` add names that
 * other files see. All connections share the one path of this file, so a switch replaces `db` and
 * the rest instead of declaring them a second time.
 */
const declareGlobals = (connectionId: string, database: string) => `
import type { ServerSchema } from '/${connectionId}-schema.ts';
import type { DatabaseWithSchema, ReplicaSet, Shard, Streams } from '/${connectionId}-shell-api.ts';
type CurrentDatabaseSchema = ${database};
declare global {
	const db: DatabaseWithSchema<ServerSchema, CurrentDatabaseSchema>;
	const rs: ReplicaSet<ServerSchema, CurrentDatabaseSchema>;
	const sh: Shard<ServerSchema, CurrentDatabaseSchema>;
	const sp: Streams<ServerSchema, CurrentDatabaseSchema>;
}
`;
