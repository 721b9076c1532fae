import type { Document } from '@gannet/bson';
import type { ServerType, TopologyType } from '@gannet/driver';

/** "unavailable" when in-use encryption isn't configured, "disabled" while it is switched off. */
export type CSFLEMode = 'enabled' | 'disabled' | 'unavailable';

export interface ServerDescription {
	address: string;
	type: ServerType;
	tags: Record<string, string>;
	isWritable: boolean;
	error: Error | null;
}

export interface TopologyDescription {
	type: TopologyType;
	setName: string | null;
	/** By address. */
	servers: ReadonlyMap<string, ServerDescription>;
}

export interface Role {
	role: string;
	db: string;
}

export interface Privilege {
	/** An empty name stands for every database or collection. */
	resource: { db?: string; collection?: string; cluster?: boolean; anyResource?: boolean };
	actions: string[];
}

/** What a deployment says about itself and about the user who is signed in. */
export interface InstanceInfo {
	auth: { user: { user: string; db: string } | null; roles: Role[]; privileges: Privilege[] };
	build: { version: string; isEnterprise: boolean };
	/** A server that keeps its host to itself only leaves the two numbers, as 0. */
	host: {
		os?: string;
		os_family?: string;
		kernel_version?: string;
		kernel_version_string?: string;
		arch?: string;
		cpu_cores?: number;
		/** In hertz. */
		cpu_frequency: number;
		memory_bits: number;
	};
	genuineVeltoDB: { isGenuine: boolean; dbType: string };
	dataLake: { isDataLake: boolean; version: string | null };
	featureCompatibilityVersion: string | null;
	/** A deployment of the cloud service. */
	isSkyloft: boolean;
	/** A development deployment of the cloud service on the user's own machine. */
	isLocalSkyloft: boolean;
	csfleMode: CSFLEMode;
}

/** Figures of a server at one moment. What only emulates VeltoDB may leave any of them out. */
export interface ServerStatus {
	/** The name that the server gives itself. */
	host?: string;
	localTime?: Date;
	/** How many operations of each kind there have been. */
	opcounters?: { readonly [kind: string]: number };
	globalLock?: Record<'activeClients' | 'currentQueue', { readers: number; writers: number }>;
	/** In bytes, since the server started. */
	network?: { bytesIn: number; bytesOut: number };
	connections?: { current: number };
	/** In megabytes. */
	mem?: { virtual?: number; resident?: number; mapped?: number };
}

export interface DatabaseStats {
	name: string;
	collection_count: number;
	document_count: number;
	index_count: number;
	storage_size: number;
	data_size: number;
	index_size: number;
}

export interface DatabaseInfo extends DatabaseStats {
	/** The name. */
	_id: string;
	/** Known from the user's privileges or roles only: the server didn't list it. */
	is_non_existent: boolean;
}

export type CollectionType = 'collection' | 'view' | 'timeseries';

export interface CollectionValidation {
	validator?: Document;
	validationAction?: string;
	validationLevel?: string;
}

export interface CollectionInfo {
	/** The namespace. */
	_id: string;
	name: string;
	database: string;
	/** The flags up to `normal` are what the namespace says about the collection. */
	system: boolean;
	oplog: boolean;
	command: boolean;
	special: boolean;
	specialish: boolean;
	normal: boolean;
	type: CollectionType;
	readonly: boolean;
	collation: Document | null;
	/** The collection that a view shows, and how. */
	view_on: string | null;
	pipeline: Document[] | null;
	clustered: boolean;
	/** Has fields that can be queried while they are encrypted. */
	fle2: boolean;
	validation: CollectionValidation | null;
}

export interface ListedCollectionInfo extends CollectionInfo {
	/** Known from the user's privileges only: the server didn't list it. */
	is_non_existent: boolean;
}

/** A view has no documents of its own: its counts are 0 and the two optional fields are missing. */
export interface CollectionStats {
	ns: string;
	name: string;
	database: string;
	is_capped?: boolean;
	document_count: number;
	document_size?: number;
	avg_document_size: number;
	storage_size: number;
	free_storage_size: number;
	index_count: number;
	index_size: number;
}

export type IndexType = 'regular' | 'geospatial' | 'hashed' | 'text' | 'wildcard' | 'clustered' | 'columnstore';
export type IndexProperty = 'unique' | 'sparse' | 'partial' | 'ttl' | 'collation';

/** A field of an index with its direction or the kind of the index. */
export type IndexKeyPair = readonly [field: string, value: number | string];

export interface IndexDefinition {
	ns: string;
	name: string;
	key: Document;
	version: number;
	/** The entries of `key` in the order of the index, which `key` itself may have lost. */
	fields: { field: string; value: unknown }[];
	/** Every other option of the index, such as `hidden` or `expireAfterSeconds`. */
	extra: Document;
	usageHost: string;
	/** Missing when the server didn't tell how often the index was used. */
	usageCount?: number;
	usageSince: Date;
	type: IndexType;
	cardinality: 'single' | 'compound';
	properties: IndexProperty[];
	/** Missing when the server didn't tell it, as is `relativeSize` then. */
	size?: number;
	/** In percent of the collection's largest index. */
	relativeSize?: number;
}

export interface SearchIndex {
	name: string;
	type: 'search' | 'vectorSearch';
	/** "BUILDING", "FAILED", "PENDING", "READY", "STALE", "DELETING" or another text. */
	status: string;
	queryable: boolean;
	latestDefinition: Document;
}

export interface UpdatePreview {
	changes: { before: Document; after: Document }[];
	/** Why nobody knows what the update would change: the time was over before the server had tried it, or it can't try. */
	untried?: 'timeout' | 'unsupported';
}

export interface EncryptedFields {
	/** Each path is the list of the field names from the document's root. */
	encryptedFields: string[][];
	equalityQueryableEncryptedFields: string[][];
}
