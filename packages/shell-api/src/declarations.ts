import { Bulk, BulkFindOp } from './bulk';
import { ChangeStreamCursor } from './change-stream-cursor';
import { ClientEncryption } from './client-encryption';
import { Collection } from './collection/collection';
import { AggregationCursor, Cursor, RunCommandCursor } from './cursors';
import { Database } from './database/database';
import { Explainable, ExplainableCursor } from './explainable';
import { getShellApiType } from './framework/markers';
import type { ClassSignature, MethodSignature } from './framework/metadata';
import { signatures } from './framework/register-class';
import { KeyVault } from './key-vault';
import { PlanCache } from './plan-cache';
import { ReplicaSet } from './replica-set';
import { Session } from './session';
import { Shard } from './shard';
import { ShellApi } from './shell-api';
import { ShellConfig } from './shell-config';
import { ShellLog } from './shell-log';
import { StreamProcessor } from './stream-processor';
import { Streams } from './streams';
import { Velto } from './velto';

const classes = [
	...[ShellApi, ShellConfig, ShellLog, Velto, Session, ClientEncryption, KeyVault, Database],
	...[Collection, PlanCache, Bulk, BulkFindOp, Explainable, ExplainableCursor],
	...[Cursor, AggregationCursor, RunCommandCursor, ChangeStreamCursor],
	...[ReplicaSet, Shard, Streams, StreamProcessor],
];

/** Parameters of which completion can say more than that they are there. */
const parameters = new Map(
	Object.entries({
		aggregate: 'pipeline?: VQLPipeline, options?: Document',
		count: 'query?: VQLQuery, options?: Document',
		countDocuments: 'query?: VQLQuery, options?: Document',
		deleteMany: 'filter: VQLQuery, options?: Document',
		deleteOne: 'filter: VQLQuery, options?: Document',
		distinct: 'field: string, query?: VQLQuery, options?: Document',
		find: 'query?: VQLQuery, projection?: Document, options?: Document',
		findOne: 'query?: VQLQuery, projection?: Document, options?: Document',
		findOneAndDelete: 'filter: VQLQuery, options?: Document',
		findOneAndReplace: 'filter: VQLQuery, replacement: VQLDocument, options?: Document',
		findOneAndUpdate: 'filter: VQLQuery, update: Document | Document[], options?: Document',
		insertMany: 'documents: VQLDocument[], options?: Document',
		insertOne: 'document: VQLDocument, options?: Document',
		remove: 'query: VQLQuery, options?: boolean | Document',
		replaceOne: 'filter: VQLQuery, replacement: VQLDocument, options?: Document',
		update: 'query: VQLQuery, update: Document | Document[], options?: Document',
		updateMany: 'filter: VQLQuery, update: Document | Document[], options?: Document',
		updateOne: 'filter: VQLQuery, update: Document | Document[], options?: Document',
		watch: 'pipeline?: VQLPipeline | Document, options?: Document',
	}),
);
const takesQueries: ReadonlySet<string> = new Set(['Collection', 'Explainable']);

/** Results of which the list of classes says nothing. */
const otherResults = new Map(
	Object.entries({
		getReadPref: 'ReadPreference',
		getWriteConcern: 'WriteConcern | undefined',
		startSession: 'Session',
		getDatabase: 'DatabaseWithSchema',
		getProcessor: 'StreamProcessor',
		createStreamProcessor: 'StreamProcessor',
	}),
);

/** These have any members beside their methods: collections or processors. */
const withOtherMembers: ReadonlySet<string> = new Set(['Database', 'Collection', 'Streams']);
/** These are given the schemas of all databases and that of the current one, as `db` is. */
const generic: ReadonlySet<string> = new Set(['ReplicaSet', 'Shard']);
const schemas = '<ServerSchema = unknown, DatabaseSchema = {}>';

/** Scripts wait for results by themselves, so none is a promise. */
function declareMethod(className: string, name: string, { returnType }: MethodSignature): string {
	const known = takesQueries.has(className) ? parameters.get(name) : undefined;
	const result = typeof returnType === 'string' ? returnType.replace(/^Database$/, 'DatabaseWithSchema') : undefined;
	return `\t${name}(${known ?? '...args: any[]'}): ${result ?? otherResults.get(name) ?? 'any'};`;
}

function declareClass({ type, attributes }: ClassSignature): string {
	const methods = Object.entries(attributes).map(([name, method]) => declareMethod(type, name, method));
	const name = withOtherMembers.has(type) ? `${type}Methods` : `${type}${generic.has(type) ? schemas : ''}`;
	return `export interface ${name} {\n${methods.join('\n')}\n}`;
}

/** Everything that scripts can call, as type declarations for completion. */
export const api: string = [
	"import type { Document } from 'bson';",
	"import type { ReadPreference, WriteConcern } from 'veltodb';",
	'type VQLQuery = Document;',
	'type VQLPipeline = Document[];',
	'type VQLDocument = Document;',
	`export type DatabaseWithSchema${schemas} = DatabaseMethods & {`,
	'\treadonly [Name in keyof DatabaseSchema]: Collection;',
	'} & { readonly [name: string]: Collection };',
	'export type Collection = CollectionMethods & { readonly [name: string]: Collection };',
	`export type Streams${schemas} = StreamsMethods & { readonly [name: string]: StreamProcessor };`,
	...classes.map(type => declareClass(signatures[getShellApiType(type.prototype) ?? ''] as ClassSignature)),
	'',
].join('\n');
