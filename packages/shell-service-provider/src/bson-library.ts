import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	calculateObjectSize,
	DBRef,
	Decimal128,
	Double,
	EJSON,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
} from '@gannet/bson';

/** What the shell uses of the BSON library. */
export const bson = {
	ObjectId,
	DBRef,
	MaxKey,
	MinKey,
	Timestamp,
	BSONSymbol,
	Code,
	Decimal128,
	Int32,
	Long,
	Binary,
	calculateObjectSize,
	Double,
	EJSON,
	BSONRegExp,
};

export type BSONLibrary = typeof bson;
