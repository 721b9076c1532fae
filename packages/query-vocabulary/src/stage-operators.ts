/*
 * Holds the table of aggregation stages and the lists derived from it. A row is built in layers:
 * the basic word, then the shared defaults, then the columns that the stage states itself, and
 * last its comment and snippet in finished form. The derived lists are computed once, when the
 * module loads, so they have to stand after the table. The filtered ones hold the very row objects
 * of the table, not copies, so a change to a row would show in all of them. A new stage needs just
 * one entry, with its flags set there.
 */
import { type CompletionRow, type Word, word } from './completion-row';
import {
	ANY_COLLECTION_NAMESPACE,
	ANY_NAMESPACE,
	COLLECTION,
	DATABASE,
	ENVS,
	ON_PREM,
	QDL,
	SKYLOFT,
} from './environments';
import { unindent } from './unindent';

/**
 * Defaults that a row takes over unless the stage states the column itself. A stated list replaces
 * the default and is not merged with it: apiVersions: [] takes $collStats out of the stable API,
 * while $sample states only namespaces and keeps [1]. The spread copies references, so rows
 * without a list of their own share these arrays, and none of them may be changed in place. With
 * satisfies, the values are checked against CompletionRow but the type keeps exactly these six
 * keys; an annotation would make the keyof typeof below cover every column of a row.
 */
const stageColumns = {
	env: ENVS,
	namespaces: ANY_NAMESPACE,
	apiVersions: [1],
	outputStage: false,
	fullScan: false,
	firstStage: false,
} satisfies Partial<CompletionRow>;

/**
 * All three texts are required, so a stage that lacks one does not compile. The same type serves
 * the raw texts passed in and the finished ones in the row. The comment is unindented first and
 * then gets a star before each line; the other way round, the indentation would be stuck behind
 * the stars. It ends with a line break, so the snippet can follow directly. A comment must not
 * contain the closing mark of a block comment. Stops are written with a backslash before the
 * dollar sign, or the template literal would evaluate them as expressions.
 */
type StageTexts = Record<'description' | 'comment' | 'snippet', string>;
/**
 * Required makes the default columns present in each row, so the filters below can read their
 * flags without a check for undefined. The keys come from the defaults: a column added there is at
 * once accepted by the helper and guaranteed in the row, provided CompletionRow knows it. The
 * version is either the lowest server version, such as "3.4.0", or a range, as for $vectorSearch.
 * The name is no unique key: $merge has a row with five stops for SKYLOFT and ON_PREM and one with
 * eight for QDL. Since their environments do not overlap, choosing a single one leaves one row.
 */
type StageOperator = Word & StageTexts & Required<Pick<CompletionRow, keyof typeof stageColumns>>;

/** A stage offered everywhere unless its columns say otherwise. Comment and snippet may be indented like the code. */
const stage = (
	name: `$${string}`,
	version: CompletionRow['version'],
	{ comment, snippet, ...columns }: StageTexts & Partial<Pick<CompletionRow, keyof typeof stageColumns>>,
): StageOperator => ({
	...word(name, 'stage', version),
	label: name,
	...stageColumns,
	...columns,
	comment: `/**\n${unindent(comment).replace(/^/gm, ' * ')}\n */\n`,
	snippet: unindent(snippet),
});

/** Every stage of an aggregation, by name. Those that write have a row for the data federation, too. */
export const STAGE_OPERATORS: readonly StageOperator[] = [
	stage('$addFields', '3.4.0', {
		description: 'Adds fields to the documents; a field that is there already gets the new value.',
		comment: `
			newField: The name of the field to add.
			expression: What gives its value.
		`,
		snippet: `
			{
			  \${1:newField}: \${2:expression}, \${3:...}
			}
		`,
	}),
	stage('$bucket', '3.4.0', {
		fullScan: true,
		description: 'Sorts the documents into groups whose limits you set.',
		comment: `
			groupBy: The expression whose value decides on the group.
			boundaries: The lower limit of each group in rising order, then the upper limit of the last.
			default: The name of the group for everything outside the limits.
			output: {
			  outputN: A field of the result and the accumulator that gives its value. Without any, the documents are counted.
			}
		`,
		snippet: `
			{
			  groupBy: \${1:expression},
			  boundaries: [\${2:lowerLimit}, \${3:...}],
			  default: \${4:name},
			  output: {
			    \${5:outputN}: {
			      \${6:accumulator}: \${7:expression}
			    }
			  }
			}
		`,
	}),
	stage('$bucketAuto', '3.4.0', {
		fullScan: true,
		description: 'Sorts the documents into a given number of groups of about the same size.',
		comment: `
			groupBy: The expression whose value decides on the group.
			buckets: The number of groups.
			output: {
			  outputN: A field of the result and the accumulator that gives its value. Without any, the documents are counted.
			}
			granularity: The series of round numbers that the limits are taken from, for example "R10" or "1-2-5".
		`,
		snippet: `
			{
			  groupBy: \${1:expression},
			  buckets: \${2:number},
			  output: {
			    \${3:outputN}: {
			      \${4:accumulator}: \${5:expression}
			    }
			  },
			  granularity: '\${6:string}'
			}
		`,
	}),
	stage('$changeStream', '4.2.0', {
		env: [SKYLOFT, ON_PREM],
		namespaces: [DATABASE],
		firstStage: true,
		description: 'Follows the changes of the data and gives a document for each.',
		comment: `
			allChangesForCluster: Whether to follow all databases. Only for the database "admin".
			fullDocument: When an update brings the whole document along:
			  "default", "required", "updateLookup" or "whenAvailable".
			fullDocumentBeforeChange: When a change brings the document along as it was before:
			  "off", "whenAvailable" or "required".
			resumeAfter: The token of the change to go on after.
			showExpandedEvents: Whether to tell of new indexes, changed options and the like, too.
			startAfter: Like resumeAfter, and it can also go on after a change that ended a stream.
			startAtOperationTime: The time to start from.
		`,
		snippet: `
			{
			  allChangesForCluster: \${1:boolean},
			  fullDocument: '\${2:string}',
			  fullDocumentBeforeChange: '\${3:string}',
			  resumeAfter: \${4:resumeToken},
			  showExpandedEvents: \${5:boolean},
			  startAfter: \${6:resumeToken},
			  startAtOperationTime: \${7:time}
			}
		`,
	}),
	stage('$collStats', '3.4.0', {
		namespaces: ANY_COLLECTION_NAMESPACE,
		apiVersions: [],
		firstStage: true,
		description: 'Gives statistics of the collection or view.',
		comment: `
			latencyStats: {
			  histograms: Whether to add how many operations took how long.
			}
			storageStats: {
			  scale: What sizes are divided by: 1024 gives them in kilobytes.
			}
			count: Give an empty record to learn the number of documents.
			queryExecStats: Give an empty record to learn how often the whole collection was read.
		`,
		snippet: `
			{
			  latencyStats: {
			    histograms: \${1:boolean}
			  },
			  storageStats: {
			    scale: \${2:number}
			  },
			  count: {},
			  queryExecStats: {}
			}
		`,
	}),
	stage('$count', '2.2.0', {
		description: 'Gives one document with the number of documents that came in.',
		comment: 'Provide the name of the field for the number.',
		snippet: `'\${1:string}'`,
	}),
	stage('$currentOp', '3.6.0', {
		namespaces: [DATABASE],
		firstStage: true,
		description: 'Gives a document for each operation that is running on the server.',
		comment: `
			allUsers: Whether to include the operations of other users.
			idleConnections: Whether to include connections that do nothing.
			idleCursors: Whether to include cursors that nobody is reading from.
			idleSessions: Whether to include sessions that do nothing.
			localOps: Whether to ask only the router that answers, not the shards behind it.
		`,
		snippet: `
			{
			  allUsers: \${1:boolean},
			  idleConnections: \${2:boolean},
			  idleCursors: \${3:boolean},
			  idleSessions: \${4:boolean},
			  localOps: \${5:boolean}
			}
		`,
	}),
	stage('$densify', '5.1.0', {
		description: 'Adds documents where a sequence of numbers or dates has gaps.',
		comment: `
			field: The field that holds the sequence.
			partitionByFields: The fields whose values make sequences of their own.
			range: {
			  step: The distance from one value to the next.
			  unit: For dates, what the step counts: "hour", "day", "month" and so on.
			  bounds: Where to fill gaps: "full", "partition" or a lower and an upper limit.
			}
		`,
		snippet: `
			{
			  field: '\${1:fieldName}',
			  partitionByFields: ['\${2:fieldName}', \${3:...}],
			  range: {
			    step: \${4:number},
			    unit: '\${5:unit}',
			    bounds: '\${6:full}'
			  }
			}
		`,
	}),
	stage('$documents', '4.4.9', {
		namespaces: [DATABASE],
		firstStage: true,
		description: 'Starts the pipeline with documents written down in it.',
		comment: 'Provide an expression that gives a list of documents.',
		snippet: `
			{
			  \${1:expression}
			}
		`,
	}),
	stage('$facet', '3.4.0', {
		description: 'Sends the same documents through several pipelines and gives all results in one document.',
		comment: `
			outputFieldN: The field for the result of a pipeline.
			stageN: The stages of that pipeline.
		`,
		snippet: `
			{
			  \${1:outputFieldN}: [\${2:stageN}, \${3:...}]
			}
		`,
	}),
	stage('$fill', '5.3.0', {
		description: 'Gives a value to fields that are null or missing.',
		comment: `
			partitionBy: The expression whose values make groups to fill separately.
			partitionByFields: The same as a list of fields. Give one of the two.
			sortBy: The order of the documents. The methods need it.
			output: {
			  fieldN: {
			    value: An expression for the missing value, or
			    method: "linear" for a value between the neighbours, "locf" for the last one before.
			  }
			}
		`,
		snippet: `
			{
			  partitionBy: \${1:expression},
			  sortBy: {
			    \${2:fieldName}: \${3:1}
			  },
			  output: {
			    \${4:fieldN}: {
			      method: '\${5:linear}'
			    }
			  }
			}
		`,
	}),
	stage('$geoNear', '2.4.0', {
		description: 'Gives the documents by their distance from a point, the nearest first.',
		comment: `
			near: The point to measure from.
			distanceField: The field for the distance.
			maxDistance: How far away a document may be, in metres.
			minDistance: How far away it has to be.
			query: Conditions on the documents, in the syntax of a query.
			includeLocs: The field for the place that was measured, when documents have several.
			spherical: Whether to measure on a sphere instead of a plane.
			key: The field with the index to use, when there are several.
		`,
		snippet: `
			{
			  near: {
			    type: 'Point',
			    coordinates: [\${1:longitude}, \${2:latitude}]
			  },
			  distanceField: '\${3:fieldName}',
			  maxDistance: \${4:number},
			  minDistance: \${5:number},
			  query: {
			    \${6:query}
			  },
			  includeLocs: '\${7:fieldName}',
			  spherical: \${8:boolean},
			  key: '\${9:fieldName}'
			}
		`,
	}),
	stage('$graphLookup', '3.4.0', {
		description: 'Follows references from document to document within a collection and adds all that it finds.',
		comment: `
			from: The collection to search.
			startWith: The expression that gives the first value to look for.
			connectFromField: The field with the references to follow.
			connectToField: The field that they refer to.
			as: The field for the list of documents found.
			maxDepth: How many references to follow at most.
			depthField: The field in which each document found gets its number of steps.
			restrictSearchWithMatch: Further conditions on the documents, in the syntax of a query.
		`,
		snippet: `
			{
			  from: '\${1:collection}',
			  startWith: \${2:expression},
			  connectFromField: '\${3:fieldName}',
			  connectToField: '\${4:fieldName}',
			  as: '\${5:fieldName}',
			  maxDepth: \${6:number},
			  depthField: '\${7:fieldName}',
			  restrictSearchWithMatch: {
			    \${8:query}
			  }
			}
		`,
	}),
	stage('$group', '2.2.0', {
		fullScan: true,
		description: 'Joins documents with the same key into one document for each key.',
		comment: `
			_id: The expression that gives the key.
			fieldN: A field of the result and the accumulator that gives its value.
		`,
		snippet: `
			{
			  _id: \${1:expression},
			  \${2:fieldN}: {
			    \${3:accumulatorN}: \${4:expressionN}
			  }
			}
		`,
	}),
	stage('$indexStats', '3.2.0', {
		apiVersions: [],
		firstStage: true,
		description: 'Tells how often each index of the collection was used.',
		comment: 'No parameters.',
		snippet: '{}',
	}),
	stage('$limit', '2.2.0', {
		description: 'Limits the number of documents that flow into subsequent stages.',
		comment: 'Provide the number of documents to limit.',
		snippet: `\${1:number}`,
	}),
	stage('$listLocalSessions', '3.6.0', {
		env: [SKYLOFT, ON_PREM],
		namespaces: [DATABASE],
		firstStage: true,
		description: 'Lists the sessions that the server knows and has not passed on to the others yet.',
		comment: `
			users: The users whose sessions to list, each with user and db, or
			allUsers: Whether to list those of all users.
		`,
		snippet: `
			{
			  users: [
			    {
			      user: '\${1:user}',
			      db: '\${2:database}'
			    }, \${3:...}
			  ]
			}
		`,
	}),
	stage('$lookup', '3.2.0', {
		description: 'Adds the matching documents of another collection.',
		comment: `
			from: The other collection.
			localField: The field of these documents to compare.
			foreignField: The field of the others to compare it with.
			as: The field for the list of matching documents.
			let: Variables for the pipeline, each with its expression. Optional.
			pipeline: Stages that the other documents pass through first. Optional.
		`,
		snippet: `
			{
			  from: '\${1:collection}',
			  localField: '\${2:fieldName}',
			  foreignField: '\${3:fieldName}',
			  as: '\${4:fieldName}'
			}
		`,
	}),
	stage('$match', '2.2.0', {
		description: 'Filters the document stream to allow only matching documents to pass through to subsequent stages.',
		comment: 'query: The conditions, in the syntax of a query.',
		snippet: `
			{
			  \${1:query}
			}
		`,
	}),
	stage('$merge', '4.1.11', {
		env: [SKYLOFT, ON_PREM],
		outputStage: true,
		description: 'Merges the resulting documents into a collection, optionally overriding existing documents.',
		comment: `
			into: The collection to write to, or a record with db and coll.
			on: The field, or the list of fields, by which a document is the same.
			let: Variables for a pipeline that stands in whenMatched.
			whenMatched: What to do when the document is there already:
			  "merge", "replace", "keepExisting", "fail" or a pipeline.
			whenNotMatched: What to do when it is not: "insert", "discard" or "fail".
		`,
		snippet: `
			{
			  into: '\${1:collection}',
			  on: '\${2:fieldName}',
			  let: '\${3:variables}',
			  whenMatched: '\${4:merge}',
			  whenNotMatched: '\${5:insert}'
			}
		`,
	}),
	stage('$merge', '4.0.0', {
		env: [QDL],
		outputStage: true,
		description: 'Merges the resulting documents into a collection, optionally overriding existing documents.',
		comment: `
			into: {
			  skyloft: {
			    clusterName: The cluster to write to.
			    db: Its database.
			    coll: The collection.
			    projectId: The project of the cluster, when it is another one.
			  }
			}
			on: The field, or the list of fields, by which a document is the same.
			let: Variables for a pipeline that stands in whenMatched.
			whenMatched: What to do when the document is there already:
			  "merge", "replace", "keepExisting", "fail" or a pipeline.
			whenNotMatched: What to do when it is not: "insert", "discard" or "fail".
		`,
		snippet: `
			{
			  into: {
			    skyloft: {
			      clusterName: '\${1:cluster}',
			      db: '\${2:database}',
			      coll: '\${3:collection}',
			      projectId: '\${4:project}'
			    }
			  },
			  on: '\${5:fieldName}',
			  let: {
			    \${6:variables}
			  },
			  whenMatched: '\${7:merge}',
			  whenNotMatched: '\${8:insert}'
			}
		`,
	}),
	stage('$out', '2.2.0', {
		env: [SKYLOFT, ON_PREM],
		outputStage: true,
		description: 'Writes the result of a pipeline to a new or existing collection.',
		comment: `
			db: The database to write to.
			coll: The collection. What it holds is replaced.
			timeseries: Makes a time-series collection. Optional.
			  timeField: The field with the time of each document.
			  bucketMaxSpanSeconds: The longest time that is stored together.
			  granularity: How often documents come: "seconds", "minutes" or "hours".
		`,
		snippet: `
			{
			  db: '\${1:database}',
			  coll: '\${2:collection}',
			  /*
			  timeseries: {
			    timeField: '\${3:fieldName}',
			    bucketMaxSpanSeconds: \${4:number},
			    granularity: '\${5:string}'
			  }
			  */
			}
		`,
	}),
	stage('$out', '4.0.0', {
		env: [QDL],
		outputStage: true,
		description: 'Writes the result of a pipeline to a cloud cluster, an S3 bucket or Azure Blob Storage.',
		comment: `
			Give one of the three targets.
			s3: {
			  bucket: The bucket to write to.
			  region: Its region.
			  filename: The name of the file, or an expression for it.
			  format: {
			    name: The kind of file: "bson", "csv", "json", "parquet" and others.
			    maxFileSize: The size from which a further file is begun.
			    maxRowGroupSize: The largest group of rows. Only for Parquet.
			    columnCompression: How columns are compressed. Only for Parquet.
			  }
			  errorMode: Whether to go on after an error ("continue") or not ("stop").
			}
			skyloft: {
			  db: The database to write to.
			  coll: The collection.
			  projectId: The project of the cluster.
			  clusterName: The cluster.
			}
			azure: {
			  serviceURL: The address of the storage account.
			  containerName: The container to write to.
			  region: Its region.
			  filename: The name of the file, or an expression for it.
			  format: As for s3.
			  errorMode: As for s3.
			}
		`,
		snippet: `
			{
			  s3: {
			    bucket: '\${1:bucket}',
			    region: '\${2:region}',
			    filename: '\${3:filename}',
			    format: {
			      name: '\${4:json}',
			      maxFileSize: '\${5:size}',
			      maxRowGroupSize: '\${6:size}',
			      columnCompression: '\${7:compression}'
			    },
			    errorMode: '\${8:stop}'
			  }
			}
		`,
	}),
	stage('$project', '2.2.0', {
		description: 'Chooses the fields of the documents and can add computed ones.',
		comment: 'specification(s): The fields, each with 1 to keep it, 0 to leave it out, or an expression.',
		snippet: `
			{
			  \${1:specification(s)}
			}
		`,
	}),
	stage('$rankFusion', '8.1.0', {
		env: [SKYLOFT],
		namespaces: [COLLECTION],
		apiVersions: [],
		description: 'Runs several searches and joins their results by the rank that a document has in each.',
		comment: `
			input: {
			  pipelines: {
			    nameN: The stages of a search.
			  }
			}
			combination: {
			  weights: {
			    nameN: How much the rank in that search counts; 1 unless it is given.
			  }
			}
			scoreDetails: Whether to add how the rank came about.
		`,
		snippet: `
			{
			  input: {
			    pipelines: {
			      \${1:nameN}: [\${2:stageN}, \${3:...}]
			    }
			  },
			  combination: {
			    weights: {
			      \${4:nameN}: \${5:number}
			    }
			  },
			  scoreDetails: \${6:boolean}
			}
		`,
	}),
	stage('$redact', '2.6.0', {
		description: 'Leaves out parts of the documents by what the documents themselves say.',
		comment: 'expression: Gives $$DESCEND, $$PRUNE or $$KEEP for each document and those inside it.',
		snippet: `
			{
			  \${1:expression}
			}
		`,
	}),
	stage('$replaceRoot', '3.4.0', {
		description: 'Puts another document in the place of each, for example one that it holds.',
		comment: 'newRoot: The expression that gives the new document.',
		snippet: `
			{
			  newRoot: \${1:expression}
			}
		`,
	}),
	stage('$replaceWith', '4.2.0', {
		description: 'Puts another document in the place of each, for example one that it holds.',
		comment: 'newDocument: The fields of the new document, or an operator that gives it.',
		snippet: `
			{
			  \${1:newDocument}
			}
		`,
	}),
	stage('$sample', '3.2.0', {
		namespaces: ANY_COLLECTION_NAMESPACE,
		description: 'Chooses documents at random.',
		comment: 'size: How many.',
		snippet: `
			{
			  size: \${1:number}
			}
		`,
	}),
	stage('$search', '4.1.11', {
		env: [SKYLOFT],
		namespaces: [COLLECTION],
		apiVersions: [],
		description: 'Searches the documents through a search index.',
		comment: `
			index: The name of the search index.
			text: The search. Other operators can take its place, such as phrase, autocomplete or compound.
			  query: What to look for.
			  path: The field, or the list of fields, to look in.
		`,
		snippet: `
			{
			  index: '\${1:default}',
			  text: {
			    query: '\${2:string}',
			    path: '\${3:fieldName}'
			  }
			}
		`,
	}),
	stage('$searchMeta', '4.4.9', {
		env: [SKYLOFT],
		namespaces: [COLLECTION],
		apiVersions: [],
		description: 'Tells how many documents a search finds, in all or by group, without giving them.',
		comment: `
			index: The name of the search index.
			count: {
			  type: "total" for the exact number, "lowerBound" for a quick one.
			}
			text: The search. Other operators can take its place, such as facet.
			  query: What to look for.
			  path: The field, or the list of fields, to look in.
		`,
		snippet: `
			{
			  index: '\${1:default}',
			  count: {
			    type: '\${2:total}'
			  },
			  text: {
			    query: '\${3:string}',
			    path: '\${4:fieldName}'
			  }
			}
		`,
	}),
	stage('$set', '4.2.0', {
		description: 'Adds fields to the documents; a field that is there already gets the new value.',
		comment: `
			field: The name of the field to set.
			expression: What gives its value.
		`,
		snippet: `
			{
			  \${1:field}: \${2:expression}, \${3:...}
			}
		`,
	}),
	stage('$setWindowFields', '5.0.0', {
		description: 'Adds fields whose values come from the documents around each one.',
		comment: `
			partitionBy: The expression whose values make groups of their own.
			sortBy: The order of the documents in a group.
			output: {
			  fieldN: {
			    functionN: What computes the value, with its expression.
			    window: {
			      documents: The first and the last document around this one to take, counted from it, or
			      range: the same by the value that the documents are sorted by.
			      unit: For dates, what the range counts.
			    }
			  }
			}
		`,
		snippet: `
			{
			  partitionBy: \${1:expression},
			  sortBy: {
			    \${2:fieldName}: \${3:1}
			  },
			  output: {
			    \${4:fieldN}: {
			      \${5:functionN}: \${6:expression},
			      window: {
			        documents: [\${7:'unbounded'}, \${8:'current'}]
			      }
			    }
			  }
			}
		`,
	}),
	stage('$skip', '2.2.0', {
		description: 'Leaves out the first documents.',
		comment: 'Provide the number of documents to skip.',
		snippet: `\${1:number}`,
	}),
	stage('$sort', '2.2.0', {
		description: 'Sorts the documents.',
		comment: 'fieldN: A field to sort by: 1 for rising, -1 for falling order.',
		snippet: `
			{
			  \${1:fieldN}: \${2:1}
			}
		`,
	}),
	stage('$sortByCount', '3.4.0', {
		description: 'Counts how often each value occurs, the most frequent first.',
		comment: 'expression: What gives the value.',
		snippet: `
			{
			  \${1:expression}
			}
		`,
	}),
	stage('$unionWith', '4.4.0', {
		description: 'Adds the documents of another collection after these.',
		comment: `
			coll: The other collection.
			pipeline: The stages that its documents pass through first. Optional.
		`,
		snippet: `
			{
			  coll: '\${1:collection}',
			  pipeline: [\${2:stageN}, \${3:...}]
			}
		`,
	}),
	stage('$unset', '4.2.0', {
		description: 'Leaves out fields of the documents.',
		comment: 'Provide the name of a field, or a list of names.',
		snippet: `'\${1:string}'`,
	}),
	stage('$unwind', '2.2.0', {
		description: 'Gives a document for each element of a list.',
		comment: `
			path: The field with the list, after a dollar sign.
			includeArrayIndex: The field for the position of the element. Optional.
			preserveNullAndEmptyArrays: Whether to keep documents without an element.
		`,
		snippet: `
			{
			  path: '\${1:path}',
			  includeArrayIndex: '\${2:fieldName}',
			  preserveNullAndEmptyArrays: \${3:boolean}
			}
		`,
	}),
	stage('$vectorSearch', '>=6.0.10 <7.0.0 || >=7.0.2', {
		env: [SKYLOFT],
		namespaces: [COLLECTION],
		apiVersions: [],
		firstStage: true,
		description: 'Finds the documents whose vectors are nearest to a given one.',
		comment: `
			index: The name of the vector search index.
			path: The field with the vectors.
			queryVector: The vector to compare them with.
			numCandidates: How many neighbours to look at: more find better ones and take longer.
			limit: How many documents to give.
			filter: Conditions on the documents, in the syntax of a query.
			exact: Whether to compare with every vector; numCandidates goes without then.
		`,
		snippet: `
			{
			  index: '\${1:string}',
			  path: '\${2:fieldName}',
			  queryVector: [\${3:number}, \${4:...}],
			  numCandidates: \${5:number},
			  limit: \${6:number},
			  filter: {
			    \${7:query}
			  },
			  exact: \${8:boolean}
			}
		`,
	}),
];

/**
 * Names in the order of the table, one for each row and not one for each stage: the 40 rows give
 * 40 entries but 38 different names, as $merge and $out occur twice. That does no harm to a lookup
 * with includes, but a count or a list to display needs the repeats removed first.
 */
export const STAGE_OPERATOR_NAMES = STAGE_OPERATORS.map(({ name }) => name);
/**
 * Four rows for two stages, $merge and $out, each once for SKYLOFT and ON_PREM and once for QDL.
 * To learn whether a stage writes, comparing the name is enough; for its snippet or version the
 * environment matters, since $merge counts from 4.1.11 in one row and from 4.0.0 in the other. A
 * further stage that writes has to set outputStage itself: the default is false, and without the
 * flag it would be missing here with no error from the compiler.
 */
export const OUT_STAGES = STAGE_OPERATORS.filter(({ outputStage }) => outputStage);
/**
 * Holds $bucket, $bucketAuto and $group. Membership rests on the fullScan flag alone; nothing is
 * worked out from the description or the snippet of a stage. The flag is independent of the
 * others: these three keep the default environments, namespaces and API versions, so they are
 * offered wherever their server version allows. The tests compare the names as one string in table
 * order, so a stage that gains the flag, or a changed order, has to be reflected there.
 */
export const FULL_SCAN_STAGES = STAGE_OPERATORS.filter(({ fullScan }) => fullScan);
/**
 * Seven rows whose firstStage flag is set. This is only data: whoever checks a pipeline has to
 * compare the position of a stage with this list. The flag says nothing about where a stage may
 * run. $changeStream, $currentOp, $documents and $listLocalSessions are tied to a database,
 * $vectorSearch to a collection, $collStats takes the collection namespaces, and $indexStats keeps
 * the default. Nor does it decide on the stable API: $currentOp keeps version 1, while $collStats,
 * $indexStats and $vectorSearch have an empty list.
 */
export const REQUIRED_AS_FIRST_STAGE = STAGE_OPERATORS.filter(({ firstStage }) => firstStage);
