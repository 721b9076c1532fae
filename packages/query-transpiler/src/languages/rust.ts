/*
 * Turns values and whole queries into Rust source text. Names of the library pass through `ours`,
 * which notes them for the `use` line. Documents and lists become one `bson!` call around plain
 * nested literals, and their members are counted on the way. `programHead` depends on that count,
 * so it has to be read after the code is written.
 */
import { quote } from '../strings';
import type { Language } from './language';
import { add, fitsInt32, getCalls, indentBy, inWords, layOut, writeDouble } from './layout';

const string = (value: string) => quote(value, '"', code => `\\u{${code}}`);
/**
 * An unmarked literal defaults to i32, so 3000000000 is written `3000000000_i64`.
 */
const integer = (digits: string) => (fitsInt32(digits) ? digits : `${digits}_i64`);
const padding = ' ';

/** How many arguments the functions have that may get fewer. */
const parameters: Record<string, number> = { BSONRegExp: 2, Code: 2, DBRef: 3, UUID: 1 };
/**
 * How many of them must be given; what follows is wrapped in `Some`. A class with optional
 * arguments needs an entry in both tables.
 */
const required: Record<string, number> = { BSONRegExp: 1, Code: 1, DBRef: 2, UUID: 0 };

export const rust: Language = ({ need }) => {
	const ours = (name: string) => {
		need('veltodb', name);
		return name;
	};
	/** Within the macro, documents and lists are written without it. */
	const bson = (literal: string, depth: number) => (depth ? literal : `${ours('bson')}!(${literal})`);
	const now = () => `${ours('DateTime')}::now().timestamp_millis()`;
	/** The macro calls itself for each of them, and may do so 128 times unless the program allows more. */
	let memberCount = 0;
	return {
		get programHead() {
			// The next power of two from four times the count: 51 members give 204 and so 256. A
			// getter is needed, as the count is still 0 when this object is made.
			const limit = 2 ** Math.ceil(Math.log2(4 * memberCount));
			return memberCount > 50 ? `#![recursion_limit = "${limit}"]` : undefined;
		},
		import: (module, names) => `use ${module}::{${layOut(names, 0, { trailingComma: true })}};`,
		null: 'null',
		boolean: String,
		string,
		integer,
		long: digits => `${digits}_i64`,
		double: value => writeDouble(value, 'f64::NAN', 'f64::INFINITY'),
		// The question mark hands a failure to the caller, so such code must stand in a function
		// that returns a Result, as `main` does below.
		decimal128: digits => `${ours('Decimal128')}::parse(${string(digits)})?`,
		objectId: hex => `${ours('ObjectId')}::${hex ? `parse(${string(hex)})?` : 'new()'}`,
		binary: (base64, subtype) => `${ours('Binary')}::parse(${string(base64)}, ${subtype})?`,
		date: date => `${ours('DateTime')}::${date ? `parse(${string(date.toISOString())})?` : 'now()'}`,
		dateFromNow: milliseconds => `${ours('DateTime')}::from_millis(${add(now(), milliseconds, integer)})`,
		dateText: () => `${ours('DateTime')}::now().to_string()`,
		now,
		construct(name, args) {
			// A class without an entry keeps its arguments as they are. `DBRef` with three gives
			// `a, b, Some(c)`, and `Code` with one gives `a, None`.
			const optional = args.slice(required[name] ?? args.length).map(argument => `Some(${argument})`);
			const missing = Array<string>(Math.max(0, (parameters[name] ?? 0) - args.length)).fill('None');
			const all = [...args.slice(0, required[name]), ...optional, ...missing];
			return `${ours(name)}::new(${all.join(', ')})`;
		},
		array(elements, depth) {
			memberCount += elements.length;
			return bson(`[${layOut(elements, depth)}]`, depth);
		},
		object(members, depth) {
			memberCount += members.length;
			return bson(
				`{${layOut(
					members.map(([key, value]) => `${string(key)}: ${value}`),
					depth,
					{ padding },
				)}}`,
				depth,
			);
		},
		// Rust doesn't convert numbers by itself, so both sides are cast; 7 and 2 give 3.5.
		divide: (left, right) => `${left} as f64 / ${right} as f64`,
		driver(program) {
			const { uri, variable, code, method, deleteOptions } = program;
			const isDelete = method === 'deleteMany';
			const optional = deleteOptions ? `Some(${deleteOptions})` : 'None';
			// Rust has no optional parameters, so a deletion passes `None` when it has no options.
			const calls = getCalls(isDelete ? { ...program, deleteOptions: optional } : program, string);
			const chain = calls.map(([call, argument]) => `        .${inWords(call)}(${indentBy('        ', argument)})`);
			// A deletion is one Result to unwrap, while a query's loop unwraps each document.
			const output = isDelete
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
