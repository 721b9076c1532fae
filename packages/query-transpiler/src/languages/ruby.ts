/*
 * Turns values and whole queries into Ruby source text. Classes are written with their module in
 * front, so `need` gets only the library's name and `import` a single `require`. The value writers
 * supply the code that `driver` assigns to a variable and passes to the chain of calls.
 */
import { hasUnseen, quote } from '../strings';
import type { Language } from './language';
import { add, getCalls, indentBy, inWords, layOut, utcFields, writeDouble } from './layout';

const indent = '  ';
const padding = ' ';

/** In double quotes a hash sign can begin code. */
const string = (value: string) =>
	hasUnseen(value) ? quote(value, '"', code => `\\u{${code}}`).replaceAll('#', '\\#') : quote(value, "'");

export const ruby: Language = ({ need }) => {
	const construct = (name: string, args: readonly string[]) => {
		need('veltodb');
		// Without arguments the parentheses are left out, as in `VeltoDB::ObjectId.new`.
		return `VeltoDB::${name}.new${args.length ? `(${args.join(', ')})` : ''}`;
	};
	return {
		import: module => `require '${module}'`,
		null: 'nil',
		boolean: String,
		string,
		integer: digits => digits,
		long: digits => construct('Long', [digits]),
		double: value => writeDouble(value, 'Float::NAN', 'Float::INFINITY'),
		decimal128: digits => construct('Decimal128', [string(digits)]),
		objectId: hex => construct('ObjectId', hex ? [string(hex)] : []),
		// `unpack1('m')` decodes Base64 without a further `require`.
		binary: (base64, subtype) => construct('Binary', [`${string(base64)}.unpack1('m')`, subtype]),
		date(date) {
			if (!date) return 'Time.now';
			// The seventh argument of `Time.utc` is in microseconds, hence 1000 for each
			// millisecond.
			return `Time.utc(${utcFields(date, 1000)})`;
		},
		// Ruby adds seconds to a time: 1500 gives `Time.now + 1.5`, and -250 gives `Time.now -
		// 0.25`.
		dateFromNow: milliseconds => add('Time.now', milliseconds / 1000),
		dateText: () => "Time.now.utc.strftime('%a, %d %b %Y %H:%M:%S GMT')",
		now: () => '(Time.now.to_f * 1000).to_i',
		construct,
		array: (elements, depth) => `[${layOut(elements, depth, { indent })}]`,
		object: (members, depth) =>
			`{${layOut(
				members.map(([key, value]) => `${string(key)} => ${value}`),
				depth,
				{ indent, padding },
			)}}`,
		// The call binds before the slash, so 7 and 2 give 3.5 and not 3.
		divide: (left, right) => `${left} / ${right}.to_f`,
		driver(program) {
			const { uri, variable, code, method } = program;
			const calls = getCalls(program, string);
			// A line that begins with a dot continues the expression above it.
			const chain = calls.map(([call, argument]) => `${indent}.${inWords(call)}(${indentBy(indent, argument)})`);
			const output = method === 'deleteMany' ? 'puts result.deleted_count' : 'result.each { |document| p document }';
			return `${variable} = ${code}

client = ${construct('VeltoClient', [string(uri)])}
result = client
${chain.join('\n')}
${output}
client.close`;
		},
	};
};
