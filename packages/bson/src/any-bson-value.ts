import type { Binary } from './binary';
import type { Decimal128 } from './decimal128';
import type { Long } from './long';
import type { Double, Int32 } from './numbers';
import type { ObjectId } from './object-id';
import type { BSONRegExp, BSONSymbol, Code, DBRef, MaxKey, MinKey } from './other-values';
import type { Timestamp } from './timestamp';

/** Each of the classes; `_bsontype` tells them apart. */
export type AnyBSONValue =
	| Binary
	| BSONRegExp
	| BSONSymbol
	| Code
	| DBRef
	| Decimal128
	| Double
	| Int32
	| Long
	| MaxKey
	| MinKey
	| ObjectId
	| Timestamp;
