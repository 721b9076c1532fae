/*
 * Checks generated programs by running them with the real tools of each language. `run` writes the
 * program and a substitute driver into a temporary folder, executes the commands and reads the
 * printed calls as JSON. The test compares these with the calls that the query should lead to: a
 * find with all its options, deletions, and pipelines with and without stages. The texts and
 * values at the top are chosen to be hard to write in at least one language. Languages whose tools
 * aren't installed are skipped.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parse } from '@gannet/shell-literal-parser';
import { jsonValue, sample } from 'fast-check';
import { build } from 'vite';
import { afterAll, expect, test } from 'vitest';
import { type DriverQuery, loadTranspiler, type OutputLanguage } from '..';
import { print } from './print';

// Runs the programs that come out, with a module in place of the driver that prints what it is asked to do: what the
// query bar sends. Compilers take their time, so this waits to be asked for: GANNET_COMPILERS=1 npm test -- packages/query-transpiler
const isAskedFor = Boolean(process.env.GANNET_COMPILERS);

const drivers = join(dirname(fileURLToPath(import.meta.url)), 'drivers');
/**
 * Made when the module loads, even if the tests are then skipped, and removed after them.
 */
const folder = mkdtempSync(join(tmpdir(), 'gannet-compilers-'));
afterAll(() => rmSync(folder, { recursive: true }));

interface Tools {
	/** The programs that must be there. */
	tools: string[];
	/** The file that the program is written to. */
	file: string;
	/** Where the module of the driver goes. */
	driver?: [source: string, target: string];
	/**
	 * Run in this order in the language's folder. Only the output of the last one is read, so that
	 * must be the program itself.
	 */
	commands: string[][];
}

/**
 * An entry without `driver` must be javascript or java, because `run` builds the drivers of these
 * two itself. The target paths are where each language looks for a module: Go under src in GOPATH,
 * PHP where the program loads it from.
 */
const languages: Record<OutputLanguage, Tools> = {
	python: {
		tools: ['python3'],
		file: 'main.py',
		driver: ['veltodb.py', 'veltodb.py'],
		commands: [['python3', 'main.py']],
	},
	javascript: {
		tools: ['node'],
		file: 'main.mjs',
		commands: [['node', 'main.mjs']],
	},
	ruby: {
		tools: ['ruby'],
		file: 'main.rb',
		driver: ['veltodb.rb', 'veltodb.rb'],
		commands: [['ruby', '-I.', 'main.rb']],
	},
	php: {
		tools: ['php'],
		file: 'main.php',
		driver: ['veltodb.php', 'vendor/autoload.php'],
		commands: [['php', 'main.php']],
	},
	go: {
		tools: ['go'],
		file: 'main.go',
		driver: ['veltodb.go', 'src/veltodb/veltodb.go'],
		commands: [['go', 'run', 'main.go']],
	},
	rust: {
		tools: ['rustc'],
		file: 'main.rs',
		driver: ['veltodb.rs', 'veltodb.rs'],
		commands: [
			['rustc', '--edition=2021', '--crate-type=rlib', 'veltodb.rs'],
			['rustc', '--edition=2021', '-L.', '--extern=veltodb', 'main.rs'],
			['./main'],
		],
	},
	java: {
		tools: ['javac', 'java'],
		file: 'Main.java',
		commands: [
			['javac', '-encoding', 'UTF-8', 'Main.java'],
			['java', 'Main'],
		],
	},
	csharp: {
		tools: ['mcs', 'mono'],
		file: 'main.cs',
		driver: ['VeltoDB.cs', 'VeltoDB.cs'],
		commands: [
			['mcs', 'main.cs', 'VeltoDB.cs'],
			['mono', 'main.exe'],
		],
	},
};

/**
 * `which` ends with status 0 only if it finds the tool. If `which` itself can't be started, the
 * status is null and the tool counts as missing.
 */
const isInstalled = (tool: string) => spawnSync('which', [tool]).status === 0;

/** Java wants each class in its own file. */
function writeJavaDriver(target: string) {
	// The lookahead splits before each "public class" and keeps these words in the piece. What
	// stands before the first class is dropped, so the package and the imports are written anew
	// for each file.
	const [, ...classes] = readFileSync(join(drivers, 'Veltodb.java'), 'utf8').split(/^(?=public class )/m);
	const imports = 'import java.util.*;\nimport java.util.stream.*;\n';
	for (const source of classes)
		writeFileSync(
			join(target, `${source.match(/class (\w+)/)?.[1]}.java`),
			`package veltodb;\n${imports.replace('java.util.*', 'java.util.ArrayList;\nimport java.util.Arrays;\nimport java.util.Base64;\nimport java.util.Date;\nimport java.util.LinkedHashMap;\nimport java.util.List;\nimport java.util.Map')}${source}`,
		);
}

/** Node can't load the classes as they are. */
async function writeNodeDriver(target: string) {
	const lib = { entry: join(drivers, 'veltodb.mjs'), formats: ['es' as const], fileName: 'index' };
	// Empties the target folder first, so package.json must be written after it. The `fileName`
	// above and the path in "exports" have to agree.
	await build({ configFile: false, logLevel: 'warn', build: { lib, outDir: target, emptyOutDir: true } });
	writeFileSync(join(target, 'package.json'), '{ "type": "module", "exports": "./index.js" }');
}

/** The calls that a program made, without the differences between the languages' names. */
async function run(language: OutputLanguage, query: DriverQuery): Promise<unknown> {
	const { file, driver, commands } = languages[language];
	const place = join(folder, language);
	// Also makes the language's own folder, which the steps below need. Later runs use the same
	// folder and overwrite its files.
	mkdirSync(join(place, 'veltodb'), { recursive: true });
	if (language === 'javascript') await writeNodeDriver(join(place, 'node_modules/veltodb'));
	else if (driver) cpSync(join(drivers, driver[0]), join(place, driver[1]), { recursive: true });
	else writeJavaDriver(join(place, 'veltodb'));
	const transpiler = await loadTranspiler(language);
	const code = transpiler.compileWithDriver(query, false);
	writeFileSync(join(place, file), `${transpiler.getImports()}\n\n${code}\n`);
	// With modules off, Go finds the driver through GOPATH. The locale makes tools that go by it
	// read and print UTF-8.
	const env = { ...process.env, GO111MODULE: 'off', GOPATH: place, LC_ALL: 'C.UTF-8' };
	// A command that ends with an error throws here and fails the test. No shell is involved, so
	// the arguments need no quoting.
	const outputs = commands.map(([command, ...args]) =>
		execFileSync(command, args, { cwd: place, env, encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'] }),
	);
	const lines = String(outputs.at(-1)).trim().split('\n');
	// The Rust program prints each call on its own line, so the lines ["connect","u"] and
	// ["db","d"] are joined into one list. The others print the whole list as their last line.
	const text = language === 'rust' ? `[${lines.filter(line => line[0] === '[').join(',')}]` : String(lines.at(-1));
	// Quotes whole numbers of 16 to 19 digits, since JSON.parse would round them:
	// [9007199254740993] becomes ["9007199254740993"]. The characters around them keep decimals
	// and parts of longer numbers out.
	const exact = text.replace(/(?<=[:[,])-?\d{16,19}(?=[\],}])/g, '"$&"');
	// A driver may print a date as a list with its text. ["2020-01-02T03:04:05.678Z"] becomes
	// 1577934245678, like the milliseconds that others print.
	const calls: [string, ...unknown[]][] = JSON.parse(exact, (key, value) =>
		key === '$date' && Array.isArray(value) ? Date.parse(value[0]) : value,
	);
	// Makes delete_many and deleteMany both "deletemany".
	return calls.map(([name, ...args]) => [name.replaceAll('_', '').toLowerCase(), ...args]);
}

/**
 * Each text holds something that a string literal may give a meaning to: quotes, backslashes,
 * control characters, interpolation, format marks or ends of comments. In the last one a digit
 * follows the NUL, which a short octal escape would swallow.
 */
const texts = [
	'\'"`\\',
	'\\\'\\"',
	'a\nb\r\tc\0d\x7f',
	// biome-ignore lint/suspicious/noTemplateCurlyInString: other languages would fill these in
	'$x ${x} {$x} #{x} #$x #@x %s %{x} {} {x} {{',
	'\\n \\u0041 \\x41 \\',
	'*/ // # -- <?php ?>',
	'é 한글 😀 \u2028\u2029\u0085\ufeff\u202e',
	'\x001 \x07',
];
/**
 * The numbers lie on both sides of the 32-bit limits, and 9007199254740993 is one that a double
 * can't hold. Backslashes are doubled because this is itself a template literal.
 */
const values = `{
	_id: ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b'), other: ObjectId('000000000000000000000000'),
	numbers: [0, -1, 1.5, -2.25, 2147483647, 2147483648, -2147483649, 0x10, 010, 1e3, 5000000000, 0.1 + 0.2, 7 / 2],
	longs: [NumberLong('9007199254740993'), NumberLong(-5), Long(1, 1), 9007199254740993], int: NumberInt(5),
	decimals: [NumberDecimal('1.50'), Decimal128('-1E+3')], double: Double(2.5),
	dates: [ISODate('2020-01-02T03:04:05.678Z'), new Date(0), new Date('1969-12-31T23:59:59.999Z')],
	where: function () { return 'a' + "b" }, parentheses: [([1, 2]), ({ a: (1) })], many: [${Array.from({ length: 400 }, (_, index) => index).join()}],
	patterns: [/a\\/b"'\\d$/, /x/im, BSONRegExp('#{x} $y', 'x')],
	code: [Code('return "1"'), Code('x', { a: [1, { b: 'c' }] })], reference: DBRef('c', ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b'), 'd'),
	keys: [MinKey(), MaxKey()], timestamp: Timestamp(5, 1), symbol: Symbol('s'),
	uuids: [UUID('00010203-0405-0607-0809-0a0b0c0d0e0f'), BinData(4, 'AAECAwQFBgcICQoLDA0ODw==')],
	bytes: [BinData(0, 'AP/+'), new BinData(5, 'AQI='), Binary([1, 255], 128), Binary.createFromBase64('')],
	others: [null, undefined, true, false, {}, [], [null], [[]], { '0': 'a' }, { __proto__: 1, constructor: 2, 'a.b': 3, class: 4 }]
}`;
/**
 * Uses each text as a key as well as a value, except those that contain a NUL.
 */
const keys = Object.fromEntries(texts.filter(text => !text.includes('\0')).map(text => [text, text]));
/**
 * Any documents and lists, the same in each run. PHP has no keys that begin with a NUL, and Mono rounds the smallest
 * numbers.
 */
const others = JSON.stringify(sample(jsonValue({ stringUnit: 'binary' }), { seed: 35, numRuns: 60 }), (_key, value) =>
	typeof value === 'number' && Math.abs(value) < 1e-300 ? 0 : value,
).replaceAll('\\u0000', '');
const filter = `{ others: ${others}, texts: ${JSON.stringify(texts)}, keys: ${JSON.stringify(keys)}, values: ${values} }`;
/**
 * The connection string and the names hold quotes and interpolation marks too, since they are
 * written into the program as literals like the rest.
 */
const options = { uri: `veltodb://a:b@localhost/?${texts[0]}${texts[3]}`, database: texts[3], collection: texts[1] };

test.for(Object.entries(languages))(
	'%s runs what the query says',
	{ timeout: 300_000 },
	async ([name, { tools }], { skip }) => {
		// `skip` ends the test by throwing, so nothing after it runs.
		if (!isAskedFor) skip('set GANNET_COMPILERS=1 to run it');
		const missing = tools.filter(tool => !isInstalled(tool));
		if (missing.length) {
			console.warn(`${name} isn't checked: there is no ${missing.join(' and no ')}.`);
			skip(`no ${missing.join(', ')}`);
		}
		const language = name as OutputLanguage;
		// Each program is expected to begin with these three calls, whatever it does next.
		const start = [
			['connect', options.uri],
			['db', options.database],
			['collection', options.collection],
		];
		const found = await run(language, {
			options,
			exportMode: 'Query',
			filter,
			project: '{ a: 1 }',
			sort: "[['a', -1]]",
			collation: "{ locale: 'de', strength: 1 }",
			hint: '{ a: 1 }',
			limit: '5',
			maxTimeMS: '100',
		});
		// The order counts, because the lists are compared item by item. The sort given as pairs
		// must arrive as a document, and the limit given as text must arrive as a number.
		const rest = [
			['project', { a: 1 }],
			['sort', { a: -1 }],
			['collation', { locale: 'de', strength: 1 }],
			['hint', { a: 1 }],
			['limit', 5],
			['maxtimems', 100],
		];
		// What is expected comes from the parser of the query bar and not from the transpiler, so
		// both must agree on the meaning of the filter.
		expect(found).toEqual([...start, ['find', print(parse(filter, { mode: 'loose' }))], ...rest]);

		const deletion = { options, exportMode: 'Delete Query', filter: '{ a: { $gt: new Date() } }' } as const;
		// The date is taken when the program runs, so its value can't be known here.
		const deleted = ['deletemany', { a: { $gt: expect.anything() } }];
		expect(await run(language, deletion)).toEqual([...start, deleted]);
		// For a deletion these two must arrive as a second argument of the same call and not as
		// calls of their own.
		const besideFilter = { collation: "{ locale: 'de', strength: 1 }", hint: '{ a: 1 }' };
		expect(await run(language, { ...deletion, ...besideFilter })).toEqual([
			...start,
			[...deleted, { collation: { locale: 'de', strength: 1 }, hint: { a: 1 } }],
		]);

		// Each value here depends on the moment of running, so the program has to contain the
		// reckoning and not its result.
		const present = `{
			t: { $gt: Date.now() - 1000 * 60 }, s: Date(), id: ObjectId(), n: Date.now() / 1000 - 60,
			d: new Date(Date.now() - 30 * 24 * 60 * 60 * 1000), f: new Date(new Date().getTime() + 500)
		}`;
		const pipeline = `[{ $match: ${present} }, { $limit: 5 }, { $project: { _id: 0, 'a': '$b' } }]`;
		const aggregated = await run(language, { options, exportMode: 'Pipeline', aggregation: pipeline });
		// A precision of -6 allows a difference of less than 500000, here about eight minutes in
		// milliseconds; -3 allows 500, for the field in seconds. This leaves time for compiling
		// and starting the program.
		const $match = {
			t: { $gt: expect.closeTo(Date.now() - 60_000, -6) },
			s: expect.any(String),
			id: { $ObjectId: expect.any(Array) },
			n: expect.closeTo(Date.now() / 1000 - 60, -3),
			d: { $date: expect.closeTo(Date.now() - 30 * 24 * 3_600_000, -6) },
			f: { $date: expect.closeTo(Date.now() + 500, -6) },
		};
		const stages = [{ $match }, { $limit: 5 }, { $project: { _id: 0, a: '$b' } }];
		expect(aggregated).toEqual([...start, ['aggregate', stages]]);

		// An empty list has no element to show its type, yet it must still compile and arrive as
		// an empty list.
		const empty = await run(language, { options, exportMode: 'Pipeline', aggregation: '[]' });
		expect(empty).toEqual([...start, ['aggregate', []]]);
	},
);
