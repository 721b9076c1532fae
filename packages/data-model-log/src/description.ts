import { keepForeignFields, z } from '@gannet/gannet-user-data';

/** What diagrams read of a collection's rules. */
export interface CollectionSchema {
	readonly bsonType?: string | readonly string[];
	readonly properties?: Readonly<Record<string, CollectionSchema>>;
	readonly items?: CollectionSchema;
	readonly anyOf?: readonly CollectionSchema[];
	readonly [keyword: string]: unknown;
}

const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
	typeof value === 'object' && value !== null && !Array.isArray(value);

/** Passed on whole, whatever it holds. */
const anyRecord = z.custom<Readonly<Record<string, unknown>>>(isRecord, 'Expected an object');
const jsonSchema = z.custom<CollectionSchema>(
	value => isRecord(value) && 'bsonType' in value,
	'Expected a schema with a "bsonType"',
);

/** A log is written back whole, also by a version of the program that knows less of it than the one that began it. */
const record = <Shape extends z.ZodRawShape>(shape: Shape) => keepForeignFields(z.object(shape));

const relationshipEnd = record({
	/** Null until a collection is chosen. */
	ns: z.string().nullable(),
	/** 1 is drawn as "one", everything else as "many". */
	cardinality: z.number(),
	/** The names on the way to a field, outermost first. */
	fields: z.array(z.string()).readonly().nullable(),
});

const relationship = record({
	id: z.guid(),
	name: z.string().optional(),
	/** The local and the foreign end. */
	relationship: z.tuple([relationshipEnd, relationshipEnd]).readonly(),
	isInferred: z.boolean(),
});

const position = z.tuple([z.number(), z.number()]).readonly();

const collection = record({
	/** Database and collection. */
	ns: z.string(),
	jsonSchema,
	indexes: z.array(anyRecord).readonly(),
	shardKey: anyRecord.optional(),
	displayPosition: position,
});

const model = record({
	collections: z.array(collection).readonly(),
	relationships: z.array(relationship).readonly(),
});

const time = z.iso.datetime();
const editFields = { id: z.guid(), timestamp: time };

export const diagramEditSchema = z.discriminatedUnion('type', [
	record({ ...editFields, type: z.literal('SetModel'), model }),
	record({ ...editFields, type: z.literal('AddRelationship'), relationship }),
	record({ ...editFields, type: z.literal('UpdateRelationship'), relationship }),
	record({ ...editFields, type: z.literal('RemoveRelationship'), relationshipId: z.guid() }),
	record({ ...editFields, type: z.literal('MoveCollection'), ns: z.string(), newPosition: position }),
]);

export const diagramEditsSchema = z
	.array(diagramEditSchema)
	.min(1)
	.refine(([first]) => first?.type === 'SetModel', "First edit must be of type 'SetModel'")
	.readonly();

/** A diagram as it is stored: what it shows comes from replaying its edits. */
export const dataModelDescriptionSchema = z.object({
	id: z.string(),
	name: z.string(),
	/** The connection that it was made from; null for one that came from a file. */
	connectionId: z.string().nullable(),
	edits: diagramEditsSchema,
	createdAt: time,
	updatedAt: time,
});

export type RelationshipEnd = Readonly<z.output<typeof relationshipEnd>>;
export type Relationship = Readonly<z.output<typeof relationship>>;
export type DiagramCollection = Readonly<z.output<typeof collection>>;
export type DiagramModel = Readonly<z.output<typeof model>>;
export type DiagramEdit = Readonly<z.output<typeof diagramEditSchema>>;
export type DataModelDescription = Readonly<z.output<typeof dataModelDescriptionSchema>>;
