import { describeClass, type MemberTexts } from './describe-class';

const reading: MemberTexts = {
	batchSize: ['Set how many documents the server sends at a time', 'cursor.batchSize(100)'],
	close: ['Close the cursor, on the server too', 'cursor.close()'],
	forEach: [
		'Call a function with each document, until it gives false',
		'cursor.forEach(document => print(document.name))',
	],
	hasNext: ['Whether there is another document', 'cursor.hasNext()'],
	tryNext: ['Give the next document if there is one by now, else null', 'cursor.tryNext()'],
	isClosed: ['Whether the cursor is closed', 'cursor.isClosed()'],
	isExhausted: ['Whether the cursor is closed and all its documents have been read', 'cursor.isExhausted()'],
	itcount: ['Count the documents by reading them', 'cursor.itcount()'],
	toArray: ['Give all documents as a list', 'cursor.toArray()'],
	pretty: 'Deprecated. The shell provides auto-formatting so this method is no longer useful',
	map: ['Change each document by a function before it is given', 'cursor.map(document => document.name)'],
	maxTimeMS: ['Set how long the server may work, in milliseconds', 'cursor.maxTimeMS(1000)'],
	next: ['Give the next document', 'cursor.next()'],
	objsLeftInBatch: ['How many documents have come and have not been read', 'cursor.objsLeftInBatch()'],
};

const shaping: MemberTexts = {
	projection: ['Choose the fields of the documents', 'cursor.projection({ name: 1 })'],
	skip: ['Leave out the first documents', 'cursor.skip(20)'],
	sort: ['Set the order of the documents', 'cursor.sort({ name: 1 })'],
	explain: ['Tell how the server would run the query', "cursor.explain('executionStats')"],
};

const finding: MemberTexts = {
	addOption: ['Set a flag of the cursor by its number', 'cursor.addOption(16)'],
	allowDiskUse: ['Let the server sort on disk when its memory is too small', 'cursor.allowDiskUse()'],
	allowPartialResults: ['Go on when some shards do not answer', 'cursor.allowPartialResults()'],
	collation: ['Set the rules by which texts are compared', "cursor.collation({ locale: 'pt' })"],
	comment: ['Add a comment that the logs of the server will show', "cursor.comment('monthly report')"],
	count: 'Deprecated. Please use countDocuments of the collection instead',
	hint: ['Set the index to use', 'cursor.hint({ name: 1 })'],
	limit: ['Set how many documents to give at most', 'cursor.limit(20)'],
	max: ['Set the end of the range in the index, which itself is left out', 'cursor.max({ rank: 5 })'],
	maxAwaitTimeMS: ['Set how long the server may wait for new documents', 'cursor.maxAwaitTimeMS(1000)'],
	maxScan: 'Deprecated. Please use maxTimeMS instead',
	min: ['Set the beginning of the range in the index', 'cursor.min({ rank: 1 })'],
	noCursorTimeout: ['Keep the server from closing the cursor when it is not used', 'cursor.noCursorTimeout()'],
	oplogReplay: ['Read the oplog from a point in time. Newer servers do so by themselves', 'cursor.oplogReplay()'],
	readConcern: ['Set how far the data must have spread', "cursor.readConcern('majority')"],
	readPref: ['Choose the servers to read from', "cursor.readPref('secondary', [{ region: 'south' }])"],
	returnKey: ['Give the keys of the index instead of the documents', 'cursor.returnKey(true)'],
	showRecordId: ['Add the place of each document in the storage', 'cursor.showRecordId()'],
	size: ['Count the documents, with skip and limit', 'cursor.size()'],
	tailable: ['Keep the cursor of a capped collection open for new documents', 'cursor.tailable({ awaitData: true })'],
};

export const cursorHelp = {
	AbstractCursor: describeClass('Cursor Class', reading, 'cursor'),
	AggregateOrFindCursor: describeClass('Cursor Class', shaping, 'cursor'),
	AggregationCursor: describeClass('Aggregation Class', { ...reading, ...shaping }, 'aggregation-cursor'),
	RunCommandCursor: describeClass('The results of a command', reading, 'cursor'),
	Cursor: {
		...describeClass('Cursor Class', { ...reading, ...shaping, ...finding }, 'cursor'),
		iteration: {
			'no-cursor': 'no cursor',
			'type-it-for-more': 'Type "it" for more',
		},
	},
	ExplainableCursor: describeClass(
		'A find that is explained',
		{
			...reading,
			...shaping,
			...finding,
			finish: ['Give the explanation', 'db.crew.explain().find().finish()'],
		},
		'explainable',
	),
	ChangeStreamCursor: describeClass(
		'Changes as they happen',
		{
			...reading,
			hasNext: 'Deprecated. Wait for a change, and say whether there is one. Please use tryNext instead',
			tryNext: ['Give the next change if there is one by now, else null', 'stream.tryNext()'],
			next: ['Wait for the next change and give it', 'stream.next()'],
			itcount: ['Count the changes that are there by now', 'stream.itcount()'],
			getResumeToken: [
				'Give what another stream needs to go on from here',
				'db.crew.watch([], { resumeAfter: stream.getResumeToken() })',
			],
			...Object.fromEntries(
				['isExhausted', 'map', 'forEach', 'toArray', 'objsLeftInBatch'].map(name => [
					name,
					'Not available, as the changes have no end',
				]),
			),
		},
		'change-stream',
	),
};
