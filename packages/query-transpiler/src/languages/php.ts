/*
 * Turns values and whole queries into PHP source text. `construct` notes each class it writes with
 * `need`, and `import` later gathers such names into one grouped `use`. Lists and documents both
 * become PHP arrays, so `object` has to mark those that could be confused, and `driver` adds the
 * client, the calls and the output.
 */
import { hasUnseen, quote } from '../strings';
import type { Language } from './language';
import { getCalls, indentBy, layOut, writeDouble } from './layout';

/** In double quotes a dollar sign can begin code. */
const string = (value: string) =>
	hasUnseen(value) ? quote(value, '"', code => `\\u{${code}}`).replaceAll('$', () => '\\$') : quote(value, "'");

export const php: Language = ({ need }) => {
	const construct = (name: string, args: readonly string[]) => {
		need('VeltoDB', name);
		return `new ${name}(${args.join(', ')})`;
	};
	return {
		programHead: "<?php\n\nrequire 'vendor/autoload.php';",
		import: (module, names) => `use ${module}\\{${layOut(names, 0, { trailingComma: true })}};`,
		null: 'null',
		boolean: String,
		string,
		integer: digits => digits,
		long: digits => construct('Long', [string(digits)]),
		double: value => writeDouble(value, 'NAN', 'INF'),
		decimal128: digits => construct('Decimal128', [string(digits)]),
		objectId: hex => construct('ObjectId', hex ? [string(hex)] : []),
		binary: (base64, subtype) => construct('Binary', [`base64_decode(${string(base64)})`, subtype]),
		date: date => `new DateTimeImmutable(${date ? string(date.toISOString()) : ''})`,
		// The sign comes with the number: -5000 gives `'-5000 milliseconds'`, which PHP reads
		// relative to the present.
		dateFromNow: milliseconds => `new DateTimeImmutable('${milliseconds} milliseconds')`,
		dateText: () => 'gmdate(DATE_RFC7231)',
		// `microtime(true)` gives seconds with a fraction; the parentheses make the cast apply to
		// the product and not to the seconds alone.
		now: () => '(int) (microtime(true) * 1000)',
		construct,
		array: (elements, depth) => `[${layOut(elements, depth, { trailingComma: true })}]`,
		// Keys 0 and 1 in this order get the cast, and so does a document without members, for
		// which `every` is true. A key such as `name` is enough to do without it.
		object(members, depth) {
			const pairs = members.map(([key, value]) => `${string(key)} => ${value}`);
			const text = `[${layOut(pairs, depth, { trailingComma: true })}]`;
			// These arrays are made objects: PHP has one kind of array, and they would count as lists.
			return members.every(([key], index) => key === String(index)) ? `(object) ${text}` : text;
		},
		divide: (left, right) => `${left} / ${right}`,
		driver(program) {
			const { uri, variable, code, method } = program;
			// Variables need their dollar sign in the argument too, so the name is passed on as
			// `$filter` or `$pipeline`.
			const calls = getCalls(program, string, `$${variable}`);
			const chain = calls.map(([call, argument]) => `    ->${call}(${indentBy('    ', argument)})`);
			const output =
				method === 'deleteMany'
					? 'echo $result->deletedCount, PHP_EOL;'
					: 'foreach ($result as $document) {\n    print_r($document);\n}';
			return `$${variable} = ${code};

$client = ${construct('VeltoClient', [string(uri)])};
$result = $client
${chain.join('\n')};
${output}
$client->close();`;
		},
	};
};
