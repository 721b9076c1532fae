import { describeClass } from './describe-class';

export const collectionHelp = {
	Collection: describeClass(
		'Collection Class',
		{
			aggregate: ['Run a pipeline on the documents', "db.crew.aggregate([{ $group: { _id: '$rank' } }], options)"],
			bulkWrite: [
				'Run a list of writes',
				"db.crew.bulkWrite([{ insertOne: { document: { name: 'Ann' } } }, { deleteMany: { filter: {} } }], options)",
			],
			count: 'Deprecated. Please use countDocuments or estimatedDocumentCount instead',
			countDocuments: ['Count the documents that fit a query', 'db.crew.countDocuments({ rank: 3 }, options)'],
			deleteMany: ['Delete all documents that fit a filter', 'db.crew.deleteMany({ rank: 3 }, options)'],
			deleteOne: ['Delete the first document that fits a filter', "db.crew.deleteOne({ name: 'Ann' }, options)"],
			distinct: ['Give the different values of a field', "db.crew.distinct('rank', { ship: 'Gull' }, options)"],
			estimatedDocumentCount: [
				'Count all documents, quickly but perhaps not exactly',
				'db.crew.estimatedDocumentCount(options)',
			],
			find: ['Give the documents that fit a query', 'db.crew.find({ rank: 3 }, { name: 1 }, options)'],
			findAndModify: 'Deprecated. Please use findOneAndUpdate, findOneAndReplace or findOneAndDelete instead',
			findOne: ['Give the first document that fits a query', "db.crew.findOne({ name: 'Ann' }, { rank: 1 }, options)"],
			findOneAndDelete: ['Delete a document and give it', "db.crew.findOneAndDelete({ name: 'Ann' }, options)"],
			findOneAndReplace: [
				'Replace a document, and give it as it was or as it is now',
				"db.crew.findOneAndReplace({ name: 'Ann' }, { name: 'Bea' }, { returnDocument: 'after' })",
			],
			findOneAndUpdate: [
				'Change a document, and give it as it was or as it is now',
				"db.crew.findOneAndUpdate({ name: 'Ann' }, { $inc: { rank: 1 } }, { returnDocument: 'after' })",
			],
			insert: 'Deprecated. Please use insertOne, insertMany or bulkWrite instead',
			insertMany: ['Insert documents', "db.crew.insertMany([{ name: 'Ann' }, { name: 'Bea' }], options)"],
			insertOne: ['Insert a document', "db.crew.insertOne({ name: 'Ann' }, options)"],
			remove: 'Deprecated. Please use deleteOne, deleteMany, findOneAndDelete or bulkWrite instead',
			replaceOne: [
				'Replace the first document that fits a filter',
				"db.crew.replaceOne({ name: 'Ann' }, { name: 'Bea' }, options)",
			],
			update: 'Deprecated. Please use updateOne, updateMany or bulkWrite instead',
			updateMany: [
				'Change all documents that fit a filter',
				'db.crew.updateMany({ rank: 3 }, { $set: { rank: 4 } }, options)',
			],
			updateOne: [
				'Change the first document that fits a filter',
				"db.crew.updateOne({ name: 'Ann' }, { $inc: { rank: 1 } }, options)",
			],
			getDB: ['Give the database of the collection', 'db.crew.getDB()'],
			getVelto: ['Give the connection of the collection', 'db.crew.getVelto()'],
			getFullName: ['Give the name of the collection after that of its database', 'db.crew.getFullName()'],
			getName: ['Give the name of the collection', 'db.crew.getName()'],
			explain: [
				'Tell how the server would run what is called next',
				"db.crew.explain('executionStats').find({ rank: 3 })",
			],
		},
		'collection',
	),
};
