import { quote } from '../strings';
import type { Language } from './language';
import { fitsInt32, getCalls, indentBy, inWords, layOut, operators, writeDouble } from './layout';

const string = (value: string) => quote(value, '"', code => `\\u{${code}}`);
const padding = ' ';

/** How many arguments the functions have that may get fewer. */
const parameters: Record<string, number> = { BSONRegExp: 2, Code: 2, DBRef: 3, UUID: 1 };
const required: Record<string, number> = { BSONRegExp: 1, Code: 1, DBRef: 2, UUID: 0 };

export const rust: Language = ({ need }) => {
	const ours = (name: string) => {
		need('veltodb', name);
		return name;
	};
	/** Within the macro, documents and lists are written without it. */
	const bson = (literal: string, depth: number) => (depth ? literal : `${ours('bson')}!(${literal})`);
	return {
		import: (module, names) => `use ${module}::{${layOut(names, 0, { trailingComma: true })}};`,
		null: 'null',
		boolean: String,
		string,
		integer: digits => (fitsInt32(digits) ? digits : `${digits}_i64`),
		long: digits => `${digits}_i64`,
		double: value => writeDouble(value, 'f64::NAN', 'f64::INFINITY'),
		decimal128: digits => `${ours('Decimal128')}::parse(${string(digits)})?`,
		objectId: hex => `${ours('ObjectId')}::${hex ? `parse(${string(hex)})?` : 'new()'}`,
		date: date => `${ours('DateTime')}::${date ? `parse(${string(date.toISOString())})?` : 'now()'}`,
		dateText: () => `${ours('DateTime')}::now().to_string()`,
		now: () => `${ours('DateTime')}::now().timestamp_millis()`,
		construct(name, args) {
			const optional = args.slice(required[name] ?? args.length).map(argument => `Some(${argument})`);
			const missing = Array<string>(Math.max(0, (parameters[name] ?? 0) - args.length)).fill('None');
			const all = [...args.slice(0, required[name]), ...optional, ...missing];
			return `${ours(name)}::new(${all.join(', ')})`;
		},
		array: (elements, depth) => bson(`[${layOut(elements, depth)}]`, depth),
		object: (members, depth) =>
			bson(
				`{${layOut(
					members.map(([key, value]) => `${string(key)}: ${value}`),
					depth,
					{ padding },
				)}}`,
				depth,
			),
		...operators,
		binary: (left, operator, right) =>
			operator === '/' ? `${left} as f64 / ${right} as f64` : operators.binary(left, operator, right),
		driver(program) {
			const { uri, variable, code, method } = program;
			const calls = getCalls(program, string);
			const chain = calls.map(([call, argument]) => `        .${inWords(call)}(${indentBy('        ', argument)})`);
			const output =
				method === 'deleteMany'
					? 'println!("{}", result?.deleted_count);'
					: 'for document in result {\n        println!("{}", document?);\n    }';
			return `fn main() -> Result<(), Box<dyn std::error::Error>> {
    let ${variable} = ${indentBy('    ', code)};

    let client = ${ours('VeltoClient')}::new(${string(uri)})?;
    let result = client
${chain.join('\n')};
    ${output}
    Ok(())
}`;
		},
	};
};
