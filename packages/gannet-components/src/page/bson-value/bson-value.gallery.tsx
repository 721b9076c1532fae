/*
 * Parses a list of Extended JSON values and draws each through BSONValue, with the type name that
 * BsonTypeCaster derives from the parsed value.
 */
import { EJSON } from '@gannet/bson';
import { BsonTypeCaster } from '@gannet/bson-type-checker';
import { BSONValue } from './bson-value';

/**
 * The long is 2^53 + 1, which a JavaScript number can't hold, so it is written as text under
 * $numberLong.
 */
const values = EJSON.parse(
	`[{"$oid":"65e6f1a2b3c4d5e6f7a8b9c0"},"Sofia\\n  Sozopol",42,3.5,{"$numberLong":"9007199254740993"},{"$numberDecimal":"19.90"},
	true,null,{"$date":"2024-03-05T10:00:00Z"},[1,2],[],{"a":1},{"$binary":{"base64":"AQID","subType":"00"}},
	{"$binary":{"base64":"AQID","subType":"06"}},{"$uuid":"01234567-89ab-4def-8123-456789abcdef"},
	{"$regularExpression":{"pattern":"^a","options":"i"}},{"$code":"f()"},{"$timestamp":{"t":1709632800,"i":1}},{"$minKey":1}]`,
	{ relaxed: false },
) as unknown[];

export default {
	'Values by type': () => (
		<div style={{ font: '12px/16px monospace' }}>
			{values.map((value, index) => (
				<BSONValue key={String(index)} type={BsonTypeCaster.type(value)} value={value} />
			))}
		</div>
	),
};
