/*
 * Renders BSON values in a browser and compares what the page holds with the expected notation,
 * tooltip, class and colour. The first test runs a table of cases through one render and matches
 * results to cases by position. The second puts three values into a dark theme inside a red
 * parent, which shows whether a value has a colour of its own or inherits one.
 */
import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
	UUID,
} from '@gannet/bson';
import { codePalette, palette } from '@gannet/kit/page';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { GannetComponentsProvider } from '../provider/provider';
import { BSONValue } from './bson-value';

const hex = '0123456789abcdef01234567';
/**
 * One character over the limit of 70: the text is cut to 70 and gets an ellipsis, while the title
 * keeps all 71.
 */
const long = 'x'.repeat(71);
/**
 * Stored as a 32-bit float, 0.1 is about 0.100000001; eight digits give 0.10000000, and dropping
 * the trailing zeros gives 0.1. 1e7 has no decimal point at eight digits, so its zeros must stay,
 * and 1e20 turns to exponent form, whose zeros stay too.
 */
const half = new Float32Array([0.5, 3, 1e7, 0.1, 1e20]);

test('every type has its notation', async () => {
	// A title is given only where the tooltip differs from the text. Lists are cut by characters,
	// not items: 150 ones joined by a comma and a space end after 100 characters, at the 34th one.
	const cases: [type: string, value: unknown, text: string, title?: string][] = [
		// Its frame is no text.
		['ObjectId', new ObjectId(hex), hex],
		['Date', new Date('2024-03-05T10:00:00Z'), '2024-03-05T10:00:00.000+00:00'],
		['Date', new Date('never'), 'Invalid Date'],
		['Int32', new Int32(5), '5'],
		['Double', new Double(-0.5), '-0.5'],
		['Int64', Long.fromString('9223372036854775807'), '9223372036854775807'],
		['Decimal128', Decimal128.fromString('1.50'), '1.50'],
		['Boolean', true, 'true'],
		['Null', null, 'null'],
		['Undefined', undefined, 'undefined'],
		['String', long, `"${long.slice(1)}…"`, long],
		// A tooltip of megabytes would hold up the page for seconds.
		['String', 'a'.repeat(1e6), `"${'a'.repeat(70)}…"`, `${'a'.repeat(4000)}…`],
		['BSONRegExp', new BSONRegExp('^a', 'i'), '/^a/i'],
		['BSONSymbol', new BSONSymbol('a'), "Symbol('a')"],
		['Code', new Code('f()'), "Code('f()')"],
		['Code', new Code('f()', { a: 1 }), `Code('f()', {"a":1})`],
		['DBRef', new DBRef('c', new ObjectId(hex)), `DBRef('c', '${hex}')`],
		['DBRef', new DBRef('c', 1, 'd'), "DBRef('c', '1', 'd')"],
		['Timestamp', new Timestamp({ t: 4294967295, i: 2 }), 'Timestamp({ t: 4294967295, i: 2 })'],
		['MinKey', new MinKey(), 'MinKey()'],
		['MaxKey', new MaxKey(), 'MaxKey()'],
		['Array', [], 'Array (empty)'],
		['Array', [1, 2, 3], 'Array (3)'],
		['Object', { toString: 1 }, 'Object'],
		['Binary', Binary.createFromBase64('AQID', 128), "Binary.createFromBase64('AQID', 128)"],
		['Binary', new Binary(new Uint8Array(1e6)), `Binary.createFromBase64('${'A'.repeat(100)}…', 0)`],
		['Binary', new Binary([1, 2], 6), '*********', 'Encrypted'],
		['Binary', new UUID('0123456789ab4def8123456789abcdef'), "UUID('01234567-89ab-4def-8123-456789abcdef')"],
		['Binary', new Binary([1, 255], 4), "UUID('01ff')"],
		['Binary', Binary.fromInt8Array(new Int8Array([-1, 127])), 'Binary.fromInt8Array(new Int8Array([-1, 127]))'],
		[
			'Binary',
			Binary.fromFloat32Array(half),
			'Binary.fromFloat32Array(new Float32Array([0.5, 3, 10000000, 0.1, 1.0000000e+20]))',
		],
		[
			'Binary',
			Binary.fromFloat32Array(new Float32Array(150).fill(1)),
			`Binary.fromFloat32Array(new Float32Array([${'1, '.repeat(34).slice(0, 100)}…]))`,
		],
		['Binary', Binary.fromPackedBits(new Uint8Array([7])), 'Binary.fromPackedBits(new Uint8Array([7]))'],
		['Binary', new Binary([39, 0, 1], 9), "Binary.createFromBase64('JwAB', 9)"],
		// What a conversion that failed leaves behind
		['Timestamp', 'soon', 'soon'],
	];
	// Each case must render exactly one element at the top level, since the children are matched
	// to the cases by index.
	const { container } = await render(
		cases.map(([type, value], index) => <BSONValue key={String(index)} type={type} value={value} />),
	);
	// textContent leaves out what CSS adds before and after an element, so an ObjectId yields its
	// digits alone.
	const shown = [...container.children].map(element => [element.textContent, element.getAttribute('title')]);
	expect(shown).toEqual(cases.map(([, , text, title = text]) => [text, title]));
});

test('types differ by class and colour', async () => {
	const { container } = await render(
		<GannetComponentsProvider darkMode>
			<div style={{ color: palette.red.base }}>
				<BSONValue type="Int32" value={5} />
				<BSONValue type="Int64" value={5} />
				<BSONValue type="Array" value={[]} />
			</div>
		</GannetComponentsProvider>,
	);
	const values = [...container.querySelectorAll('.element-value')];
	// The first class is the shared element-value and the second names the type. An array is
	// passed on without a type, hence unknown.
	expect(values.map(({ classList }) => classList[1])).toEqual([
		'element-value-is-int32',
		'element-value-is-int64',
		'element-value-is-unknown',
	]);
	// Computed colours are read as rgb(), so a palette colour is set on a spare element and read
	// back in the same form.
	const toRGB = (color: string) => {
		const probe = document.createElement('p');
		probe.style.color = color;
		return probe.style.color;
	};
	const { red } = palette;
	// Int32 has an entry in the colour table. Int64 and Array have none, so they take the red of
	// the parent.
	expect(values.map(value => getComputedStyle(value).color)).toEqual(
		[codePalette.dark[9], red.base, red.base].map(toRGB),
	);
});
