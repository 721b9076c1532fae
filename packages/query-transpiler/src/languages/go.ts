import { quote } from '../strings';
import type { Language } from './language';
import { capitalized, getCalls, indentBy, layOut, operators, utcFields, writeDouble } from './layout';

const string = (value: string) => quote(value, '"');
const indent = '\t';
const trailingComma = true;

export const go: Language = ({ need, declarations }) => {
	const from = (name: string, code: string) => {
		need(name);
		return code;
	};
	const construct = (name: string, args: readonly string[]) =>
		from('veltodb', `veltodb.New${name}(${args.join(', ')})`);
	/** Leaves the program when a call fails. */
	const checked = (name: string, call: string) =>
		from('log', `${name}, err := ${call}\nif err != nil {\n\tlog.Fatal(err)\n}`);
	const parsed = (root: string, type: string, text: string) =>
		declarations.addVar(root, name => checked(name, from('veltodb', `veltodb.Parse${type}(${string(text)})`)));
	return {
		programHead: 'package main',
		import: module => `import "${module}"`,
		null: 'nil',
		boolean: String,
		string,
		integer: digits => digits,
		long: digits => `int64(${digits})`,
		double: value => {
			if (!Number.isFinite(value)) need('math');
			return writeDouble(value, 'math.NaN()', 'math.Inf(1)');
		},
		decimal128: digits => parsed('decimal', 'Decimal128', digits),
		objectId: hex => (hex ? parsed('objectID', 'ObjectId', hex) : construct('ObjectId', [])),
		date(date) {
			if (!date) return from('time', 'time.Now()');
			return from('time', `time.Date(${utcFields(date, 1e6)}, time.UTC)`);
		},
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
		...operators,
		binary: (left, operator, right) =>
			operator === '/' ? `float64(${left}) / float64(${right})` : operators.binary(left, operator, right),
		driver(program) {
			const { uri, variable, code, method } = program;
			const calls = getCalls(program, string);
			const isDelete = method === 'deleteMany';
			if (!isDelete) calls.push(['toArray', '']);
			const chain = calls.map(([call, argument]) => `.\n\t${capitalized(call)}(${indentBy('\t', argument)})`).join('');
			const output = isDelete
				? 'fmt.Println(result.DeletedCount)'
				: 'for _, document := range result {\n\tfmt.Println(document)\n}';
			const main = [
				...(declarations.length ? [declarations.toString()] : []),
				`${variable} := ${code}`,
				`${checked('client', construct('VeltoClient', [string(uri)]))}\ndefer client.Close()`,
				`${checked('result', `client${chain}`)}\n${output}`,
			].join('\n\n');
			return from('fmt', `func main() {\n\t${indentBy('\t', main).replace(/^\t+$/gm, '')}\n}`);
		},
	};
};
