import type { Document as PlainDocument } from '@gannet/bson';
import { BsonTypeCaster } from '@gannet/bson-type-checker';
import type { DataService } from '@gannet/data-service-types';
import { Document } from '@gannet/document-model';
import type { Crud } from './crud-state';

/** A write to the one document that the query finds. */
export type Write = { query: PlainDocument; collation?: PlainDocument } & (
	| { update: PlainDocument | PlainDocument[] }
	| { replacement: PlainDocument }
);

type ServerError = Error & { code?: unknown; codeName?: string };

const valueOptions = { promoteValues: false, bsonRegExp: true };

/** Whether the server is older than 5.0: it can't change fields whose names hold dots, begin with $ or are empty. */
export const lacksFieldExpressions = ({ codeName, message }: ServerError) =>
	codeName === 'InvalidPipelineOperator' && /\$[gs]etField/.test(message);

/** Some sharded collections find and modify at once only when the query names the whole shard key. */
const wantsShardKey = ({ code, codeName }: ServerError) => codeName === 'ShardKeyNotFound' || Number(code) === 6371402;

/**
 * How texts are compared to find the very document that the user sees. Many collections take "a" and "A" for equal, and
 * somebody else may have changed just that. An id that is or holds a text keeps the rules of its collection: by others the
 * server would read every document to find it.
 */
export function getExactCollation({ services }: Crud, { _id }: PlainDocument): PlainDocument | undefined {
	const hasText = ['String', 'BSONSymbol', 'Code', 'Object', 'Map', 'DBRef'].includes(BsonTypeCaster.type(_id));
	return services.collectionModel.collation && !hasText ? { locale: 'simple' } : undefined;
}

/**
 * Gives the document as it is after the write, or null when the query found none. `edited` is the document with its id
 * as the write should leave it.
 */
export async function findAndModifyWithFallback(
	dataService: DataService,
	ns: string,
	write: Write,
	edited: PlainDocument,
): Promise<PlainDocument | null> {
	const { query, collation } = write;
	const options = { returnDocument: 'after', collation, ...valueOptions } as const;
	try {
		return await ('update' in write
			? dataService.findOneAndUpdate(ns, query, write.update, options)
			: dataService.findOneAndReplace(ns, query, write.replacement, options));
	} catch (error) {
		if (!wantsShardKey(error as ServerError)) throw error;
	}
	const { matchedCount } = await ('update' in write
		? dataService.updateOne(ns, query, write.update, { collation })
		: dataService.replaceOne(ns, query, write.replacement, { collation }));
	if (matchedCount === 0) return null;
	const stored = await readAgain(dataService, ns, query);
	// The write is done, whether or not the document can be told among those that are read.
	return stored.length === 1 ? stored[0] : edited;
}

/** Reads the documents with this id: a sharded collection may have several. */
const readAgain = (dataService: DataService, ns: string, { _id }: PlainDocument): Promise<PlainDocument[]> =>
	dataService.find(ns, { _id }, valueOptions).catch(() => []);

/** Gives the document when it is stored just as the write would leave it: the answer to an earlier attempt got lost. */
export async function findWritten(
	dataService: DataService,
	ns: string,
	{ query }: Write,
	edited: PlainDocument,
): Promise<PlainDocument | undefined> {
	const text = new Document(edited).toEJSON();
	return (await readAgain(dataService, ns, query)).find(stored => new Document(stored).toEJSON() === text);
}
