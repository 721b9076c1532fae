/*
 * Turns values and whole queries into JavaScript source text for Node. Classes of the driver are
 * noted with `need` as they are written, for the import line above the program. `object` and
 * `array` take members that are already code and only lay them out, while `driver` joins the query
 * and the calls on the client into one awaited chain.
 */
import { quote } from '../strings';
import type { Language } from './language';
import { add, getCalls, indentBy, layOut } from './layout';

const indent = '  ';
const padding = ' ';
const trailingComma = true;

/** `__proto__` would name the prototype. */
function writeKey(key: string): string {
	// Quotes alone would still set the prototype; a computed key makes an ordinary member.
	if (key === '__proto__') return "['__proto__']";
	// `$match` stays bare, while `a.b` gets quotes.
	return /^[a-z_$][\w$]*$/i.test(key) ? key : quote(key, "'");
}

export const javascript: Language = ({ need }) => {
	const string = (value: string) => quote(value, "'");
	const construct = (name: string, args: readonly string[]) => {
		need('veltodb', name);
		return `new ${name}(${args.join(', ')})`;
	};
	const array = (elements: readonly string[], depth: number) =>
		`[${layOut(elements, depth, { indent, trailingComma })}]`;
	return {
		import: (module, names) => `import {${layOut(names, 0, { indent, padding, trailingComma })}} from '${module}';`,
		null: 'null',
		boolean: String,
		string,
		integer: digits => digits,
		// The digits are passed as a string, since a number literal loses precision above 2 ** 53.
		long: digits => construct('Long', [string(digits)]),
		// A bare 5 would pass for an integer, so it becomes `new Double(5)`, while 1.5 stays as it
		// is. A template would write -0 as 0.
		double: value =>
			Number.isInteger(value) ? construct('Double', [Object.is(value, -0) ? '-0' : `${value}`]) : `${value}`,
		decimal128: digits => construct('Decimal128', [string(digits)]),
		objectId: hex => construct('ObjectId', hex ? [string(hex)] : []),
		binary(base64, subtype) {
			need('veltodb', 'Binary');
			return `Binary.createFromBase64(${string(base64)}, ${subtype})`;
		},
		date: date => `new Date(${date ? string(date.toISOString()) : ''})`,
		dateFromNow: milliseconds => `new Date(${add('Date.now()', milliseconds)})`,
		dateText: () => 'Date()',
		now: () => 'Date.now()',
		regExp: (pattern, flags) => `/${pattern}/${flags}`,
		construct: (name, args) => construct(name, name === 'Timestamp' ? [`{ t: ${args[0]}, i: ${args[1]} }`] : args),
		array,
		object(members, depth) {
			// The keys b and 1 come back as 1 and b, and a repeated key comes back once. Either
			// way the names differ from the members, and a map is written.
			const names = Object.keys(Object.fromEntries(members));
			if (members.some(([key], index) => key !== names[index])) {
				// A map keeps the order: an object would put names first that look like numbers.
				const pairs = members.map(([key, value]) => `[${string(key)}, ${value}]`);
				return `new Map(${array(pairs, depth)})`;
			}
			const properties = members.map(([key, value]) => `${writeKey(key)}: ${value}`);
			return `{${layOut(properties, depth, { indent, padding, trailingComma })}}`;
		},
		divide: (left, right) => `${left} / ${right}`,
		driver(program) {
			const { uri, variable, code, method } = program;
			const calls = getCalls(program, string);
			// A cursor has to be read into a list, after its other calls; a deletion gives its
			// result directly.
			if (method !== 'deleteMany') calls.push(['toArray', '']);
			const chain = calls.map(([call, argument]) => `${indent}.${call}(${indentBy(indent, argument)})`);
			return `const ${variable} = ${code};

const client = ${construct('VeltoClient', [string(uri)])};
const result = await client
${chain.join('\n')};
console.log(result);
await client.close();`;
		},
	};
};
