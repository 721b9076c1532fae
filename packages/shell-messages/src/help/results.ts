/*
 * Builds the help of the classes whose objects the shell gives as results. Texts that several
 * classes need are constants, put into each class by shorthand or spread, so a change to one shows
 * in all classes that use it.
 */
import { describeClass } from './describe-class';

/**
 * The names of these constants matter: by shorthand they become the names of the members in the
 * help. Renaming `acknowledged` here would rename that member in each class that lists it.
 */
const acknowledged = 'Whether the server has confirmed the write';
const insertedCount = 'Number of inserted documents';
const matchedCount = 'Number of documents that the filters of updates matched';
const modifiedCount = 'Number of documents that updates have changed';
const deletedCount = 'Number of deleted documents';
const upsertedCount = 'Number of documents inserted by updates that matched none';
/**
 * Only for the classes that list all five counts; `UpdateResult` and `DeleteResult` pick theirs
 * one by one.
 */
const counts = { insertedCount, matchedCount, modifiedCount, deletedCount, upsertedCount };
const insertedIds = 'The _id of each inserted document, by its position in the list';

export const resultHelp = {
	BulkWriteResult: describeClass('BulkWriteResult Class', {
		acknowledged,
		...counts,
		insertedIds,
		upsertedIds: 'The _id of each document inserted by an update, by the position of the update in the list',
	}),
	ClientBulkWriteResult: describeClass('ClientBulkWriteResult Class', {
		acknowledged,
		...counts,
		insertResults: 'The result of each insert, if asked for',
		updateResults: 'The result of each update, if asked for',
		deleteResults: 'The result of each deletion, if asked for',
	}),
	CommandResult: describeClass('CommandResult Class'),
	CursorIterationResult: describeClass('CursorIterationResult Class', {
		cursorHasMore: 'Whether "it" may show further documents',
		documents: 'The documents shown',
	}),
	InsertManyResult: describeClass('InsertManyResult Class', { acknowledged, insertedIds }),
	InsertOneResult: describeClass('InsertOneResult Class', {
		acknowledged,
		insertedId: 'The _id of the inserted document',
	}),
	UpdateResult: describeClass('UpdateResult Class', {
		acknowledged,
		insertedId: 'The _id of the document inserted because the filter matched none',
		matchedCount,
		modifiedCount,
		upsertedCount,
	}),
	DeleteResult: describeClass('DeleteResult Class', { acknowledged, deletedCount }),
	ShowDbsResult: describeClass('ShowDatabasesResult Class'),
	Document: describeClass('A document of a collection', {}, 'document'),
};
