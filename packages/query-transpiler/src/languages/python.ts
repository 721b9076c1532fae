/*
 * Turns values and whole queries into Python source text. Helpers such as `ours` and `datetime`
 * note an import and return the name to write, so a name obtained through them is also noted.
 * `driver` puts the query in a variable and chains the calls under their Python names.
 */
import { quote } from '../strings';
import type { Language } from './language';
import { fitsOnLine, getCalls, indentBy, inWords, layOut, utcFields, writeDouble } from './layout';

export const python: Language = ({ need }) => {
	const ours = (name: string) => {
		need('veltodb', name);
		return name;
	};
	const datetime = () => {
		// `timezone` is noted along with the class because the dates written here name
		// `timezone.utc`.
		need('datetime', 'datetime', 'timezone');
		return 'datetime';
	};
	const string = (value: string) => quote(value, "'");
	const construct = (name: string, args: readonly string[]) => `${ours(name)}(${args.join(', ')})`;
	const present = () => `${datetime()}.now(timezone.utc)`;
	return {
		import: (module, names) =>
			`from ${module} import ${fitsOnLine(names) ? names.join(', ') : `(${layOut(names, 0)})`}`,
		null: 'None',
		boolean: value => (value ? 'True' : 'False'),
		string,
		integer: digits => digits,
		long: digits => construct('Long', [digits]),
		double: value => writeDouble(value, "float('nan')", "float('inf')"),
		decimal128: digits => construct('Decimal128', [string(digits)]),
		objectId: hex => construct('ObjectId', hex ? [string(hex)] : []),
		binary(base64, subtype) {
			need('base64', 'b64decode');
			return construct('Binary', [`b64decode(${string(base64)})`, subtype]);
		},
		date(date) {
			if (!date) return present();
			// Python counts microseconds, so 250 milliseconds become 250000.
			return `${datetime()}(${utcFields(date, 1000)}, tzinfo=timezone.utc)`;
		},
		dateFromNow(milliseconds) {
			need('datetime', 'timedelta');
			// The sign moves to the operator: -5000 gives `- timedelta(milliseconds=5000)`.
			const unit = `timedelta(milliseconds=${Math.abs(milliseconds)})`;
			return `${present()} ${milliseconds < 0 ? '-' : '+'} ${unit}`;
		},
		// GMT is fixed text in the format, which holds because the time is taken in UTC.
		dateText: () => `${present()}.strftime('%a, %d %b %Y %H:%M:%S GMT')`,
		now: () => `int(${present()}.timestamp() * 1000)`,
		construct,
		array: (elements, depth) => `[${layOut(elements, depth)}]`,
		object: (members, depth) =>
			`{${layOut(
				members.map(([key, value]) => `${string(key)}: ${value}`),
				depth,
			)}}`,
		divide: (left, right) => `${left} / ${right}`,
		driver(program) {
			const { uri, variable, code, method } = program;
			// The assignment and the call must both use this name.
			const name = variable === 'filter' ? 'query' : variable; // `filter` is a function of Python
			const calls = getCalls(program, string, name);
			// `deleteMany` becomes `delete_many`. The lines may begin with a dot because the
			// program puts the chain in parentheses.
			const chain = calls.map(([call, argument]) => `    .${inWords(call)}(${indentBy('    ', argument)})`);
			const output =
				method === 'deleteMany' ? 'print(result.deleted_count)' : `for document in result:\n    print(document)`;
			return `${name} = ${code}

client = ${construct('VeltoClient', [string(uri)])}
result = (
    client
${chain.join('\n')}
)
${output}
client.close()`;
		},
	};
};
