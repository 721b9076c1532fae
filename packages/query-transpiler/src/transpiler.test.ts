/*
 * Runs the transpiler of shell queries end to end: each table row or test hands over query text
 * and checks the code, value or error that comes back. Most tests go through the `compile` helper,
 * which loads a transpiler for one language and turns a single expression into code. Whole
 * programs are built with `compileWithDriver`, after which `getImports` is read from the same
 * transpiler, while `compileObject` yields values instead of text. Expected code is mostly
 * compared character for character, so layout, quotes and number suffixes count as behaviour. The
 * inputs are ordinary strings of this language, so a backslash meant for the query is written
 * twice.
 */
import { Code, DBRef, Decimal128, Long, MinKey, ObjectId } from '@gannet/bson';
import { expect, onTestFinished, test } from 'vitest';
import { compileObject, type DriverQuery, loadTranspiler, type OutputLanguage, outputLanguages } from '.';
import { quote } from './strings';

/**
 * The first four bytes of an id are its time in seconds: 5f0c1e2d is 1594629677, which is the
 * 2020-07-13T08:41:17 that `getTimestamp` must give further down.
 */
const id = '5f0c1e2d3a4b5c6d7e8f9a0b';
/** What Go needs for values that are parsed. */
const must = `func must[T any](value T, err error) T {
	if err != nil {
		log.Fatal(err)
	}
	return value
}`;

/**
 * Being async, it turns an error thrown by the synchronous `compile` of the transpiler into a
 * rejection, which is why the tests that use it check failures with `rejects`. The builders of
 * Java are asked for with `isIdiomatic`.
 */
async function compile(language: OutputLanguage, input: string, isIdiomatic = false): Promise<string> {
	return (await loadTranspiler(language)).compile(input, isIdiomatic);
}

// The `Record` type makes the type checker demand an expectation for each output language in every
// row. The strings test what each language would interpolate: in double quotes Ruby must escape
// `#{` and PHP must escape `$`, while in single quotes both stay as they are. -5000000000 lies
// below the 32-bit minimum of -2147483648, so Java and C# need the suffix `L` and Rust needs
// `_i64`. The Java list is written flat and then broken at each comma by the `replace`.
test.each<[string, Record<OutputLanguage, string>]>([
	[
		"{ 'a\\'b': '\\x41$x #{x} \\\\' }",
		{
			java: 'new Document("a\'b", "A$x #{x} \\\\")',
			python: "{'a\\'b': 'A$x #{x} \\\\'}",
			csharp: 'new Document { { "a\'b", "A$x #{x} \\\\" } }',
			javascript: "{ 'a\\'b': 'A$x #{x} \\\\' }",
			ruby: "{ 'a\\'b' => 'A$x #{x} \\\\' }",
			go: 'veltodb.Document{{"a\'b", "A$x #{x} \\\\"}}',
			rust: 'bson!({ "a\'b": "A$x #{x} \\\\" })',
			php: "['a\\'b' => 'A$x #{x} \\\\']",
		},
	],
	[
		"'#{x}$x\\v\\n\"'",
		{
			java: '"#{x}$x\\u000b\\n\\""',
			python: "'#{x}$x\\u000b\\n\"'",
			csharp: '"#{x}$x\\u000b\\n\\""',
			javascript: "'#{x}$x\\u000b\\n\"'",
			ruby: '"\\#{x}$x\\u{b}\\n\\""',
			go: '"#{x}$x\\u000b\\n\\""',
			rust: '"#{x}$x\\u{b}\\n\\""',
			php: '"#{x}\\$x\\u{b}\\n\\""',
		},
	],
	[
		`[null, true, -5000000000, 1.5, ObjectId('${id}')]`,
		{
			java: `Arrays.asList(null, true, -5000000000L, 1.5, new ObjectId("${id}"))`.replace(
				/\((.*)\)$/,
				(_, all) => `(\n    ${all.replaceAll(', ', ',\n    ')}\n)`,
			),
			python: `[\n    None,\n    True,\n    -5000000000,\n    1.5,\n    ObjectId('${id}')\n]`,
			csharp: `new Document[] {\n    null,\n    true,\n    -5000000000L,\n    1.5,\n    new ObjectId("${id}")\n}`,
			javascript: `[\n  null,\n  true,\n  -5000000000,\n  1.5,\n  new ObjectId('${id}'),\n]`,
			ruby: `[\n  nil,\n  true,\n  -5000000000,\n  1.5,\n  VeltoDB::ObjectId.new('${id}')\n]`,
			go: `${must}

[]veltodb.Document{
	nil,
	true,
	-5000000000,
	1.5,
	must(veltodb.ParseObjectId("${id}")),
}`,
			rust: `bson!([\n    null,\n    true,\n    -5000000000_i64,\n    1.5,\n    ObjectId::parse("${id}")?\n])`,
			php: `[\n    null,\n    true,\n    -5000000000,\n    1.5,\n    new ObjectId('${id}'),\n]`,
		},
	],
])('%s in every language', async (input, expected) => {
	// Pairs of language and code become one object, so a failure shows the differences of all
	// languages together and not just the first.
	const found = await Promise.all(outputLanguages.map(async language => [language, await compile(language, input)]));
	expect(Object.fromEntries(found)).toEqual(expected);
});

// Constant parts are reckoned while compiling: `Long.fromBits(1, 1)` is 1 * 2^32 + 1 = 4294967297.
// Whole numbers keep their digits where a double would lose them: 9007199254740993 is 2^53 + 1 and
// becomes a `Long`, a number beyond 64 bits becomes a `Decimal128`, and adding 1 to that gives a
// rounded `Double`. The current time must stay code, with the constants gathered around it: in
// `Date.now() / 1000 - 60` the 60 moves inside the division as 60 * 1000 = 60000. `__proto__`
// needs its brackets, since a plain key of that name would set the prototype.
test.each([
	// Numbers and what can be reckoned
	['[0x10, 010, 5., 24 * 60 * 60 * 1000, -(2), "a" + 1, 1 < 2]', "[16, 8, 5, 86400000, -2, 'a1', true]"],
	["NumberInt('12.7')", '12'],
	['9007199254740993', "new Long('9007199254740993')"],
	['-18446744073709551557', "new Decimal128('-18446744073709551557')"],
	['18446744073709551557 + 1', 'new Double(18446744073709552000)'],
	['Long(1).toString(16)', "'1'"],
	['Long.fromBits(1, 1)', "new Long('4294967297')"],
	['Double(5)', 'new Double(5)'],
	['-Infinity', '-Infinity'],
	['[Math.floor(7 / 2), ~~(7 / 2) | 0, ({}), (Math.max(1, 2)) + 1]', '[3, 3, {}, 3]'],
	["'\\u{1f600}'", "'😀'"],
	['/a\\/b/gi', '/a\\/b/i'],
	["RegExp('a/b', 'm')", '/a\\/b/m'],
	// Dates
	["Date('2020-01-02')", "'Thu, 02 Jan 2020 00:00:00 GMT'"],
	["new Date('2020-01-02')", "new Date('2020-01-02T00:00:00.000Z')"],
	["new Date('2020-01-02').getTime() / 2", '788961600000'],
	['new Date(Date.UTC(2020, 0, 2))', "new Date('2020-01-02T00:00:00.000Z')"],
	["ISODate('20200102')", "new Date('2020-01-02T00:00:00.000Z')"],
	["ISODate('2020-01-02T03:04:05')", "new Date('2020-01-02T03:04:05.000Z')"],
	['[Date(), new Date, new Date(), ISODate()]', '[Date(), new Date(), new Date(), new Date()]'],
	['new Date().getTime() - 24 * 60', 'Date.now() - 1440'],
	["new Date('1970-01-01').getTime() + 5", '5'],
	['-Date.now() - -5', '-Date.now() + 5'],
	['Date.now() / 1000 - 60', '(Date.now() - 60000) / 1000'],
	['new Date(Date.now() - 24 * 60 * 60 * 1000)', 'new Date(Date.now() - 86400000)'],
	['new Date(new Date() - new Date(5))', 'new Date(Date.now() - 5)'],
	['new Date(+new Date())', 'new Date()'],
	// Ids
	[`ObjectId('${id}').getTimestamp()`, "new Date('2020-07-13T08:41:17.000Z')"],
	['ObjectId.createFromTime(1)', "new ObjectId('000000010000000000000000')"],
	['ObjectId()', 'new ObjectId()'],
	// Documents
	['{ __proto__: 1, "b-c": 2, 1.50: 3, if: 4 }', "{ ['__proto__']: 1, 'b-c': 2, '1.5': 3, if: 4 }"],
	['[1, , undefined,]', '[1, null, null]'],
	[
		"{ $where: function ()  { /* 'a' */ return this.a } };",
		"{ $where: 'function ()  { /* \\'a\\' */ return this.a }' }",
	],
	['Timestamp(5, 1)', 'new Timestamp({ t: 5, i: 1 })'],
	["Code('x', { a: Date.now() })", "new Code('x', { a: Date.now() })"],
	["DBRef('c', { a: 1 }, 'd')", "new DBRef('c', { a: 1 }, 'd')"],
	["DBRef('c', Math.max(1, 2))", "new DBRef('c', 2)"],
])('%s in Node', async (input, expected) => {
	expect(await compile('javascript', input)).toBe(expected);
});

// Bodies are not translated, so spaces, line breaks and tabs within them must survive. The rows
// mix old and new syntax because the text still has to be parsed to find where a function ends.
test.each([
	'function () { var a = 1; if (this.b) a = 2; else a = 3; return a > 2; }',
	'function () {\n\t\tvar a = this.b\n\n\t\treturn a > 2\n\t}',
	'async function () { return await this.a }',
	'function () { return this.a > new Date() - Math.random() }',
	'x => ({ a: x, b: [x, 1] })',
	'async (a, { b }) => a + b',
	'() => { return () => this.a }',
	'function ({ a } = {}, ...rest) { const f = x => x.length; for (const x of rest) { f(`it`) } return a?.b ?? 1 }',
])('functions of ordinary JavaScript are sent as their text: %s', async source => {
	expect(await compile('python', `{ $where: ${source} }`)).toContain(`'$where': ${quote(source, "'")}`);
	// The same must hold outside `$where`, here for an element of an array.
	expect(await compile('python', `[${source}, 1]`)).toContain(quote(source, "'"));
	// Only the first `return` or `=>` gets a stray `=` after it, for example `return = a > 2`.
	// That this is refused shows that the function is checked as JavaScript and not just copied.
	const broken = source.replace(/return|=>/, '$& =');
	await expect(compile('python', `{ $where: ${broken} }`)).rejects.toThrow();
});

// The second column is the end of the error code. An empty statement doesn't count, so `;` holds 0
// statements. The expected tokens are listed by the number of their type, which puts the brace (8)
// before the comma (10). `constructor` must be as undefined as any other name, although ordinary
// objects inherit a property called that. The `%j` in the title keeps the empty input visible as a
// pair of quotes.
test.each([
	['', 'RUNTIME', 'Expression contains 0 statements. Input should be a single statement'],
	[';', 'RUNTIME', 'Expression contains 0 statements. Input should be a single statement'],
	['{}; {}', 'RUNTIME', 'Expression contains 2 statements. Input should be a single statement'],
	['{ a: 1', 'SYNTAX', "mismatched input '<EOF>' expecting {'}', ','}"],
	['{ a: { $gt: 5 }, "a": { $lt: 9 } }', 'SYNTAX', 'There is another field "a" before this one'],
	['{ a: 1 ? 2 : 3 }', 'UNIMPLEMENTED', "'TernaryExpressionContext' not yet implemented"],
	['{ a: this }', 'UNIMPLEMENTED', "'ThisExpressionContext' not yet implemented"],
	['a = 1', 'UNIMPLEMENTED', "'AssignmentExpressionContext' not yet implemented"],
	['{ a: 1 }, { b: 2 }', 'UNIMPLEMENTED', "'ExpressionSequenceContext' not yet implemented"],
	['for (;;) x', 'UNIMPLEMENTED', "'ForStatementContext' not yet implemented"],
	['{ get a() {} }', 'UNIMPLEMENTED', "'PropertyGetterContext' not yet implemented"],
	["BinData(256, '')", 'RUNTIME', 'A byte is a whole number from 0 to 255'],
	['Binary([1.5])', 'RUNTIME', 'A byte is a whole number from 0 to 255'],
	['{ a: b }', 'REFERENCE', "Symbol 'b' is undefined"],
	['{ a: constructor }', 'REFERENCE', "Symbol 'constructor' is undefined"],
	[`ObjectId('${id}').foo()`, 'ATTRIBUTE', "'foo' not an attribute of ObjectId"],
	["'x'.length", 'UNIMPLEMENTED', "'GetAttributeExpressionContext' not yet implemented"],
	['NaN()', 'TYPE', 'NaN is not callable'],
	['{ a: MinKey }', 'TYPE', 'MinKey must be called'],
	['Long()', 'ARGUMENT', "Argument count mismatch: 'Long' requires least one argument"],
	['Long(1, 2, 3)', 'ARGUMENT', "Argument count mismatch: 'Long' expects 2 args and got 3"],
	["DBRef('a')", 'ARGUMENT', "Argument count mismatch: too few arguments passed to 'DBRef'"],
	[
		'ObjectId({})',
		'ARGUMENT',
		"Argument type mismatch: 'ObjectId' expects types _numeric, _string, ObjectId, [optional] but got type _object for argument at index 0",
	],
	["Decimal128('1', 2)", 'ARGUMENT', 'Argument count mismatch: Decimal128 requires one argument'],
	['Code(1)', 'ARGUMENT', 'Argument type mismatch: Code requires first argument to be a string'],
	["Code('', 1)", 'ARGUMENT', "Code expects argument 'scope' to be object"],
	['Date({})', 'ARGUMENT', 'Invalid argument to Date: requires no args, one string/number, or up to 7 numbers'],
	["ObjectId('1')", 'RUNTIME', 'An ObjectId is 24 hexadecimal digits, 12 bytes or a whole number of seconds'],
	["BSONRegExp('a', 'q')", 'RUNTIME', "Invalid flag 'q' passed to Regexp"],
	["RegExp('(')", 'RUNTIME', 'Invalid regular expression: /(/: Unterminated group'],
])('%j fails', async (input, kind, message) => {
	// Both the code and the whole message must match, while other properties of the error are
	// ignored.
	await expect(compile('python', input)).rejects.toMatchObject({ code: `E_SHELLTRANSPILERS_${kind}`, message });
});

// Sums with the current time can be written out as code, but these need a rounding, a remainder, a
// text or a fraction of a millisecond. Reckoning them while compiling would freeze the moment of
// compilation into the output, so they must fail instead.
test.each([
	'Math.floor(Date.now() / 1000)',
	'Date.now() % 5',
	'~~Date.now()',
	'new Date() + 5',
	'new Date(Date.now() / 1000)',
	'new Date(Date.now() - 0.5)',
	'Date.now() * 1.23456789',
])('%s is refused: its value would stay that of today', async input => {
	await expect(compile('python', `{ a: ${input} }`)).rejects.toThrow('is only known when the code runs');
});

// Midnight in New York is 05:00 UTC in January, five hours behind. With UTC as the zone, a mix-up
// of local time and UTC would go unnoticed.
test('a date of numbers is one of the local time, as in the query bar', async () => {
	const { TZ } = process.env;
	process.env.TZ = 'America/New_York';
	// The zone belongs to the whole process, so it has to be put back even when the expectation
	// fails. An unset variable must be deleted, because assigning `undefined` to it would store
	// the text 'undefined'.
	onTestFinished(() => {
		if (TZ === undefined) delete process.env.TZ;
		else process.env.TZ = TZ;
	});
	expect(await compile('javascript', 'new Date(2020, 0, 2)')).toBe("new Date('2020-01-02T05:00:00.000Z')");
});

const options = { uri: 'veltodb://localhost', database: 'shop', collection: 'orders' };

test('a program holds all parts, with its imports and declarations', async () => {
	const go = await loadTranspiler('go');
	// `replace` with a string changes only the first 5, which gives a second valid id. Two ids
	// show that `must` is declared once however often it is called.
	const filter = `{ a: { $in: [ObjectId('${id}'), ObjectId('${id.replace('5', '6')}')] } }`;
	expect(go.compileWithDriver({ options, exportMode: 'Query', filter, sort: "{ a: 'desc' }", limit: '5' })).toBe(
		`${must}

func main() {
	filter := veltodb.Document{
		{"a", veltodb.Document{
			{"$in", []any{
				must(veltodb.ParseObjectId("${id}")),
				must(veltodb.ParseObjectId("${id.replace('5', '6')}")),
			}},
		}},
	}

	client, err := veltodb.NewVeltoClient("veltodb://localhost")
	if err != nil {
		log.Fatal(err)
	}
	defer client.Close()

	result, err := client.
		Db("shop").
		Collection("orders").
		Find(filter).
		Sort(veltodb.Document{{"a", -1}}).
		Limit(5).
		ToArray()
	if err != nil {
		log.Fatal(err)
	}
	for _, document := range result {
		fmt.Println(document)
	}
}`,
	);
	expect(go.getImports()).toBe('package main\n\nimport "fmt"\nimport "log"\nimport "veltodb"');
	// The imports are those of the latest compilation: `fmt`, `log` and the package line of the
	// program must not linger after a plain expression.
	go.compile('{ a: 1 }');
	expect(go.getImports()).toBe('import "veltodb"');
});

// An empty collection name counts as missing. The last row has no options either, so its syntax
// error has to be reported ahead of the missing metadata.
test.each<[Partial<DriverQuery>, string]>([
	[{ options }, "Need to pass 'aggregation' or 'filter' when compiling with driver syntax"],
	[{ options: { ...options, collection: '' }, filter: '{}' }, 'Missing required metadata to generate drivers syntax'],
	[{ filter: '{}', project: '{' }, "mismatched input '<EOF>' expecting"],
])('a program of %o is refused', async (query, message) => {
	const python = await loadTranspiler('python');
	// `compileWithDriver` throws synchronously, so the call is wrapped in a function and only the
	// loading is awaited. The cast lets rows leave out required parts.
	expect(() => python.compileWithDriver(query as DriverQuery)).toThrow(message);
});

// Several operators on one field are joined by `and`, and `$options` is folded into its `$regex`
// wherever it stands, winning over the flags of a literal. If one operator of a field has no
// builder, the whole condition falls back to `eq` with a document: `$unknown` takes `$gt` along
// with it. Likewise `$mergeObjects` makes the whole `$group` a document. `$near` gets its builder
// only when both distances are given, and then the maximum comes first: 4, 3.
test.each([
	['{}', 'new Document()'],
	['{ a: 1, b: { $gt: 5 } }', 'and(eq("a", 1), gt("b", 5))'],
	['{ a: { $gt: 1, $lt: 5 } }', 'and(gt("a", 1), lt("a", 5))'],
	["{ a: { $options: 'i', $regex: 'x', $ne: 'X' }, b: 1 }", 'and(and(regex("a", "x", "i"), ne("a", "X")), eq("b", 1))'],
	["{ a: { $regex: /x/m, $options: 'i' } }", 'regex("a", "x", "i")'],
	['{ a: { $not: { $gt: 1, $lt: 5 } } }', 'not(and(gt("a", 1), lt("a", 5)))'],
	['{ a: { $not: /x/i } }', 'not(regex("a", "x", "i"))'],
	['{ a: { $elemMatch: { $gt: 5 } } }', 'elemMatch("a", new Document("$gt", 5))'],
	['{ a: { $elemMatch: { b: 1, c: { $lt: 2 } } } }', 'elemMatch("a", and(eq("b", 1), lt("c", 2)))'],
	['{ a: { b: 1, c: 2 } }', 'eq("a", new Document("b", 1).append("c", 2))'],
	[
		"{ a: { $near: { $geometry: { type: 'Point', coordinates: [1, 2] }, $maxDistance: 3 } } }",
		`eq(
    "a",
    new Document("$near", new Document("$geometry", new Document("type", "Point").append("coordinates", Arrays.asList(1, 2)))
            .append("$maxDistance", 3))
)`,
	],
	['{ a: { $eq: /x/ } }', 'eq("a", new Document("$eq", new BSONRegExp("x")))'],
	["{ a: { $eq: (new RegExp('x')) } }", 'eq("a", new Document("$eq", new BSONRegExp("x")))'],
	['{ a: { $eq: Date.UTC(2020, 0) } }', 'eq("a", 1577836800000L)'],
	[
		"{ a: { $bitsAllSet: BinData(0, 'AQ==') } }",
		'eq(\n    "a",\n    new Document("$bitsAllSet", new Binary(Base64.getDecoder().decode("AQ=="), 0))\n)',
	],
	['{ a: { $exists: NumberLong(0) } }', 'eq("a", new Document("$exists", 0L))'],
	['{ a: { gt: 5 } }', 'eq("a", new Document("gt", 5))'],
	['{ a: { $gt: 5, $unknown: 6 } }', 'eq("a", new Document("$gt", 5).append("$unknown", 6))'],
	['{ $or: [{ a: 1 }, { b: { $exists: 0 } }] }', 'or(Arrays.asList(eq("a", 1), exists("b", false)))'],
	["{ $expr: { $gt: ['$a', 1] } }", 'expr(new Document("$gt", Arrays.asList("$a", 1)))'],
	["{ $where: function () { return 'a b' } }", 'where("function () { return \'a b\' }")'],
	["{ $text: { $search: 'a', $language: 'en' } }", 'text("a", new TextSearchOptions().language("en"))'],
	['{ a: { $geoWithin: { $centerSphere: [[1, -2], 3] } } }', 'geoWithinCenterSphere("a", 1, -2, 3)'],
	[
		"{ a: { $near: { $geometry: { type: 'Point', coordinates: [1, 2] }, $minDistance: 3, $maxDistance: 4 } } }",
		'near("a", new Point(new Position(1, 2)), 4, 3)',
	],
	[
		"[{ $match: { a: 1 } }, { $sort: { a: -1, s: { $meta: 'textScore' } } }]",
		'Arrays.asList(\n    match(eq("a", 1)),\n    sort(orderBy(descending("a"), metaTextScore("s")))\n)',
	],
	[
		'{ $project: { _id: 1, l: { $slice: 5 } } }',
		'project(\n    fields(\n        include("_id"),\n        computed("l", new Document("$slice", 5))\n    )\n)',
	],
	['{ $project: { _id: 0, a: 1, b: 2 } }', 'project(\n    fields(excludeId(), include("a"), computed("b", 2))\n)'],
	["{ $group: { _id: '$a', n: { $sum: 1 }, m: { $max: '$b' } } }", 'group("$a", sum("n", 1), max("m", "$b"))'],
	[
		"{ $group: { _id: null, n: { $sum: 1 }, m: { $mergeObjects: '$b' } } }",
		`new Document("$group", new Document("_id", null)
    .append("n", new Document("$sum", 1))
    .append("m", new Document("$mergeObjects", "$b")))`,
	],
	[
		"{ $unwind: { path: '$a', preserveNullAndEmptyArrays: true } }",
		'unwind(\n    "$a",\n    new UnwindOptions().preserveNullAndEmptyArrays(true)\n)',
	],
	['{ $set: { a: 1 } }', 'new Document("$set", new Document("a", 1))'],
])('%s with the builders of Java', async (input, expected) => {
	expect(await compile('java', input, true)).toBe(expected);
});

// These don't fall back to plain documents: a known operator or stage with a malformed argument is
// an error. Even `1.0` is refused as a sort direction, although it equals 1.
test.each([
	['{ $gt: 5 }', '$gt cannot be top-level'],
	['{ a: { $mod: [1] } }', '$mod requires an array of 2-elements'],
	['{ $sort: { a: 1.0 } }', "$sort key ordering must be specified using a number or {$meta: 'textScore'}"],
	['{ $sample: { count: 5 } }', 'Unrecognized option to $sample: count'],
	["{ $lookup: { from: 'a' } }", "Missing option 'localField' in $lookup"],
	[
		"{ a: { $geoWithin: { $geometry: { type: 'Polygon', coordinates: [[[0, 0], [1, 1], [0, 0]]] } } } }",
		'$geometry inner array must have at least 4 elements (has 3)',
	],
])('%s has no builders', async (input, message) => {
	await expect(compile('java', input, true)).rejects.toThrow(message);
});

// The same text `{ a: 1 }` has to become a condition, a projection or an order, depending on the
// part it is given for. A collation has no such builders and stays a document.
test('each part of a Java program has builders of its own', async () => {
	const java = await loadTranspiler('java');
	const query = { filter: '{ a: 1 }', project: '{ a: 1 }', sort: '{ a: 1 }', collation: "{ locale: 'de' }" };
	const code = java.compileWithDriver({ options, exportMode: 'Query', ...query });
	expect(code).toContain('filter = eq("a", 1);');
	expect(code).toContain('.project(include("a"))');
	expect(code).toContain('.sort(ascending("a"))');
	expect(code).toContain('.collation(new Document("locale", "de"))');
	expect(java.getImports()).toContain('import static veltodb.Projections.include;');
});

// JavaScript objects list keys that look like whole numbers first, so `{ b: 1, 2: -1 }` would be
// read as 2, then b. That is harmless in a filter but changes what a sort means, so orders are
// written as a `Map` in Node and as a dictionary in Python.
test('the fields of a sort order stay in their order, and others come as the query bar sends them', async () => {
	const query = {
		options,
		exportMode: 'Query',
		filter: '{ a: { b: 1, 2: 1 } }',
		project: "{ $sort: { b: 1, '2': 1 } }",
	} as const;
	const ordered = [
		[
			'javascript',
			"{ a: { '2': 1, b: 1 } }",
			"{ $sort: new Map([['b', 1], ['2', 1]]) }",
			"new Map([['b', 1], ['2', -1]])",
		],
		['python', "{'a': {'2': 1, 'b': 1}}", "{'$sort': {'b': 1, '2': 1}}", "{'b': 1, '2': -1}"],
	] as const;
	for (const [language, filter, project, order] of ordered) {
		const transpiler = await loadTranspiler(language);
		// All four spellings mean b: 1, then 2: -1. In the list of pairs b appears twice: it keeps
		// its first place but takes its last value, so -1 gives way to 'asc', which is 1.
		for (const sort of [
			'{ b: 1, 2: -1 }',
			"({ b: 'asc', 2: 'desc' })",
			"[['b', -1], ['2', 'desc'], ['b', 'asc']]",
			"new Map([['b', 1], ['2', -1]])",
		]) {
			const code = transpiler.compileWithDriver({ ...query, sort, hint: sort }, false);
			for (const part of [filter, `project(${project})`, `sort(${order})`, `hint(${order})`])
				expect(code).toContain(part);
		}
	}
});

test('the output "object" is the value itself', () => {
	const input = `{
		b: [1 + 2 + 3, 0 || 'x\\'y', '1' == 1], a: Long(5), d: Decimal128('1.5'),
		f: function () { return 1 }, k: MinKey(), c: Code('x', { a: 1 }), r: DBRef('c', 1), now: new Date()
	}`;
	const value = compileObject(input) as Record<string, unknown>;
	// `toEqual` ignores the order of keys, so the order is checked by itself: b, a, d, f, k, c, r,
	// now.
	expect(Object.keys(value).join('')).toBe('badfkcrnow');
	expect(value).toEqual({
		b: [6, "x'y", true],
		a: new Long(5),
		d: new Decimal128('1.5'),
		f: 'function () { return 1 }',
		k: new MinKey(),
		c: new Code('x', { a: 1 }),
		r: new DBRef('c', 1),
		now: expect.any(Date),
	});
	// Both results differ on each run, so only their types can be checked. `Date()` without `new`
	// gives a string, not a `Date`.
	expect(compileObject('[Date(), ObjectId()]')).toEqual([expect.any(String), expect.any(ObjectId)]);
	expect(() => compileObject('a')).toThrow("Symbol 'a' is undefined");
});
