import type { BSONRegExp, Code, ObjectId } from '@gannet/bson';
import type { Collation } from './collation';
import { numberKey } from './numbers';
import { type Numeric, typeName } from './values';

/** One text for all values that compare as equal: for maps and sets of values. */
export function keyOf(value: unknown, collation?: Collation): string {
	const type = typeName(value);
	switch (type) {
		case 'int':
		case 'long':
		case 'double':
		case 'decimal':
			return `n${numberKey(value as Numeric)}`;
		case 'string':
		case 'symbol':
			return `s${collation ? collation.representative(String(value)) : value}`;
		case 'objectId':
			return `o${(value as ObjectId).hex}`;
		case 'date':
			return `d${(value as Date).getTime()}`;
		case 'bool':
			return `b${value}`;
		case 'array':
			return `[${(value as unknown[]).map(item => nested(keyOf(item, collation))).join('')}]`;
		case 'object':
			return `{${Object.entries(value as object)
				.map(([name, item]) => nested(name) + nested(keyOf(item, collation)))
				.join('')}}`;
		case 'binData':
			return `x${value}`;
		case 'timestamp':
			return `t${value}`;
		case 'regex':
			return `r${nested((value as BSONRegExp).pattern)}${(value as BSONRegExp).options}`;
		case 'javascript':
		case 'javascriptWithScope':
			return `j${nested((value as Code).code)}${keyOf((value as Code).scope)}`;
		default:
			return type;
	}
}

/** With its length in front, so that no text can pass for two. */
const nested = (key: string) => `${key.length}:${key}`;
