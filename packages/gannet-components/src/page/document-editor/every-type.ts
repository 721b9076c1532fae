import { EJSON } from '@gannet/bson';

/** A document with a value of every type, for stories and tests. */
export const everyType = EJSON.parse(
	`{
		"_id": { "$oid": "65e6f1a2b3c4d5e6f7a8b9c0" },
		"string": "Sofia",
		"lines": "First line\\nSecond line",
		"int32": 42,
		"int64": { "$numberLong": "9007199254740993" },
		"double": 3.5,
		"decimal128": { "$numberDecimal": "19.90" },
		"boolean": true,
		"null": null,
		"date": { "$date": "2024-03-05T10:00:00Z" },
		"objectId": { "$oid": "0123456789abcdef01234567" },
		"object": { "street": "Vitosha 1", "zip": "1000" },
		"array": [1, { "name": "a" }],
		"binary": { "$binary": { "base64": "AQID", "subType": "00" } },
		"uuid": { "$uuid": "01234567-89ab-4def-8123-456789abcdef" },
		"regExp": { "$regularExpression": { "pattern": "^a", "options": "i" } },
		"symbol": { "$symbol": "gannet" },
		"code": { "$code": "f()" },
		"timestamp": { "$timestamp": { "t": 1709632800, "i": 1 } },
		"minKey": { "$minKey": 1 },
		"maxKey": { "$maxKey": 1 },
		"reference": { "$ref": "places", "$id": 7 }
	}`,
	{ relaxed: false },
) as Record<string, unknown>;
