export * as BSON from '@gannet/bson';
export {
	Binary,
	BSONError,
	BSONRegExp,
	BSONSymbol,
	BSONType,
	Code,
	calculateObjectSize,
	DBRef,
	Decimal128,
	type Document,
	Double,
	deserialize,
	EJSON,
	Int32,
	kDecoratedKeys,
	kDecorateResult,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	serialize,
	Timestamp,
	UUID,
} from '@gannet/bson';
export * from './constants';
export * from './error-codes';
export * from './errors';
export * from './read-preference';
export * from './topology-constants';
export * from './write-effect';
