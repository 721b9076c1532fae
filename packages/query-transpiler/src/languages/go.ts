/*
 * Writes Go code: small functions for single values, and `driver` for a main function that
 * connects, runs the query and prints the result. Packages are registered through `need` while the
 * text is made, which matters because Go refuses to compile an unused import. Calls that also
 * return an error are either wrapped in the `must` helper, inside an expression, or followed by a
 * check, as statements of their own.
 */
import { quote } from '../strings';
import type { Language } from './language';
import { capitalized, getCalls, indentBy, layOut, utcFields, writeDouble } from './layout';

const string = (value: string) => quote(value, '"');
const indent = '\t';
/**
 * Go demands a comma after the last element when the closing brace stands on a line of its own.
 */
const trailingComma = true;

/** A list of ids would be long if each of them was checked by itself. */
const must = `func must[T any](value T, err error) T {
	if err != nil {
		log.Fatal(err)
	}
	return value
}`;

export const go: Language = ({ need, declare }) => {
	const from = (name: string, code: string) => {
		need(name);
		return code;
	};
	const construct = (name: string, args: readonly string[]) =>
		from('veltodb', `veltodb.New${name}(${args.join(', ')})`);
	/** Leaves the program when a call fails. */
	const checked = (name: string, call: string) =>
		from('log', `${name}, err := ${call}\nif err != nil {\n\tlog.Fatal(err)\n}`);
	// A call with two results can't stand inside a literal, so `must` reduces it to one. The
	// helper's body uses `log`, hence that import beside the one for the parser.
	const parsed = (module: string, parse: string, text: string) => {
		declare(must);
		need('log');
		return from(module, `must(${parse}(${string(text)}))`);
	};
	return {
		programHead: 'package main',
		import: module => `import "${module}"`,
		null: 'nil',
		boolean: String,
		string,
		integer: digits => digits,
		// A bare number in an `any` would become an `int`; the conversion fixes the type.
		long: digits => `int64(${digits})`,
		double: value => {
			if (!Number.isFinite(value)) need('math');
			return writeDouble(value, 'math.NaN()', 'math.Inf(1)');
		},
		decimal128: digits => parsed('veltodb', 'veltodb.ParseDecimal128', digits),
		objectId: hex => (hex ? parsed('veltodb', 'veltodb.ParseObjectId', hex) : construct('ObjectId', [])),
		binary: (base64, subtype) =>
			construct('Binary', [parsed('encoding/base64', 'base64.StdEncoding.DecodeString', base64), subtype]),
		date(date) {
			if (!date) return from('time', 'time.Now()');
			// `time.Date` counts the part below a second in nanoseconds, hence the factor 1e6 for
			// milliseconds: 5 becomes 5000000.
			return from('time', `time.Date(${utcFields(date, 1e6)}, time.UTC)`);
		},
		dateFromNow: milliseconds => from('time', `time.Now().Add(${milliseconds} * time.Millisecond)`),
		dateText: () => from('time', 'time.Now().UTC().Format(time.RFC1123)'),
		now: () => from('time', 'time.Now().UnixMilli()'),
		construct,
		array: (elements, depth) => {
			const members = layOut(elements, depth, { indent, trailingComma });
			return depth ? `[]any{${members}}` : from('veltodb', `[]veltodb.Document{${members}}`);
		},
		object: (members, depth) => {
			const pairs = members.map(([key, value]) => `{${string(key)}, ${value}}`);
			return from('veltodb', `veltodb.Document{${layOut(pairs, depth, { indent, trailingComma })}}`);
		},
		// Go doesn't mix numeric types and truncates integer division, so both sides are
		// converted: 1 and 2 give 0.5.
		divide: (left, right) => `float64(${left}) / float64(${right})`,
		driver(program) {
			const { uri, variable, code, method } = program;
			const calls = getCalls(program, string);
			const isDelete = method === 'deleteMany';
			if (!isDelete) calls.push(['toArray', '']);
			// The dot ends the line instead of opening the next one, because Go would put a
			// semicolon after a closing parenthesis at a line's end.
			const chain = calls.map(([call, argument]) => `.\n\t${capitalized(call)}(${indentBy('\t', argument)})`).join('');
			const output = isDelete
				? 'fmt.Println(result.DeletedCount)'
				: 'for _, document := range result {\n\tfmt.Println(document)\n}';
			const main = [
				`${variable} := ${code}`,
				`${checked('client', construct('VeltoClient', [string(uri)]))}\ndefer client.Close()`,
				`${checked('result', `client${chain}`)}\n${output}`,
			].join('\n\n');
			// Lines that hold nothing but tabs are emptied, so the blank lines between the
			// statements carry no indentation.
			return from('fmt', `func main() {\n\t${indentBy('\t', main).replace(/^\t+$/gm, '')}\n}`);
		},
	};
};
