/*
 * Exercises the editable tree of documents and elements from outside: plain values go in, elements
 * and their editors change them, and the tests compare the generated values, the events and the
 * messages for wrong input. Steps within a test mostly build on those before, so their order
 * counts. Two helpers serve many tests: one finds an element by its path, the other collects
 * events. The tests of the JSON view share one path: text is read into a second document, which
 * takes over types and values from the shown one and is then applied to it.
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
	kDecoratedKeys,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
	UUID,
} from '@gannet/bson';
import { expect, test } from 'vitest';
import {
	createElementEditors,
	Document,
	DocumentEvents,
	type Element,
	ElementEvents,
	readTyped,
	toCanonicalEJSONString,
} from './index';

/** The element at a path, which has to be there. */
const at = (document: Document, ...path: (string | number)[]) => document.getChild(path) as Element;

/** All that a document tells from now on: the event without its first word, and the keys of the elements in its arguments. */
function recordEvents(document: Document) {
	const events: string[] = [];
	// Events of elements reach the document as well, so one listener for each name keeps both
	// kinds in a single order. Document events keep their prefix, which tells
	// "Document::VisibleElementsChanged document" from the event of a list.
	for (const name of [...Object.values(ElementEvents), ...Object.values(DocumentEvents)])
		document.on(name, (...args: unknown[]) => {
			// Keys are read while the event is being told, not when the test compares them. That
			// is why reverting the renamed "z" shows up as "Valid a".
			const keys = args.map(arg => (arg === document ? 'document' : String((arg as Element).currentKey)));
			events.push([name.replace('Element::', ''), ...keys].join(' '));
		});
	return events;
}

test('events tell each change where and when it happens', () => {
	const document = new Document({ a: 'x', list: ['y'] });
	const list = at(document, 'list');
	const events = recordEvents(document);
	const after = (change: () => unknown) => {
		change();
		// Empties the very array that the listeners push to, so that an expectation sees only the
		// events of its own change. Putting a new array in its place would cut the listeners off.
		return events.splice(0);
	};
	// The new children report first, from the outside in: b, then c. The edited element itself
	// follows, and "Edited" comes last.
	expect(after(() => at(document, 'a').edit({ b: { c: 1 } }))).toEqual(['Valid b', 'Valid c', 'Valid a', 'Edited a']);
	expect(after(() => at(document, 'a').rename('z'))).toEqual(['Edited z']);
	expect(after(() => at(document, 'z').setInvalid('1', 'Int32', 'no'))).toEqual(['Invalid z']);
	expect(after(() => at(document, 'z').revert())).toEqual(['Valid a', 'Reverted a']);
	expect(after(() => list.insertEnd('', 'z'))).toEqual(['Valid 1', 'Added 1 list']);
	// The item added above told of no visible change, because the list was still collapsed. From
	// here on it is expanded, and removing items tells it.
	expect(after(() => list.expand())).toEqual(['VisibleElementsChanged list document']);
	expect(after(() => at(document, 'list', 1).remove())).toEqual([
		'Removed 1 list',
		'VisibleElementsChanged list document',
	]);
	// A loaded item is reverted before it is removed, while the added one above simply goes. It
	// also stays in the tree as removed, which is why the cancel at the end can still report
	// "Valid 0" and "Reverted 0".
	expect(after(() => at(document, 'list', 0).remove())).toEqual([
		...['Valid 0', 'Reverted 0', 'Removed 0 list', 'VisibleElementsChanged list document'],
	]);
	expect(after(() => document.insertAfter(list, 'new', 1))).toEqual([
		...['Valid new', 'Added new document', 'Document::VisibleElementsChanged document'],
	]);
	// The field "a" is silent here, since it has been reverted already. Only the removed item and
	// the added field have something to undo.
	expect(after(() => document.cancel())).toEqual([
		...[
			'Valid 0',
			'Reverted 0',
			'Removed new document',
			'Document::VisibleElementsChanged document',
			'Document::Cancel',
		],
	]);
	expect(document.isModified()).toBe(false);
});

test('no error stays behind when its element leaves the tree', () => {
	const document = new Document({ a: { b: 'x' } });
	const errors = new Set<Element>();
	document.on('Element::Invalid', element => errors.add(element));
	document.on('Element::Valid', element => errors.delete(element));
	const fail = (element: Element) => {
		// The text "x" is no number, so this leaves the element invalid and the set with exactly
		// one error.
		createElementEditors(element).Int32.element.changeType('Int32');
		expect(errors.size).toBe(1);
	};
	for (const leave of [
		() => at(document, 'a').edit('text'),
		() => at(document, 'a').revert(),
		() => at(document, 'a').changeType('Array'),
	]) {
		// Brings the record back after the round before has put a text in its place, so that there
		// is a "b" again that can fail.
		at(document, 'a').revert();
		// Has to be fetched before the element leaves: once "a" holds a text, the path no longer
		// leads to it.
		const failed = at(document, 'a', 'b');
		fail(failed);
		leave();
		// Besides withdrawing the error, leaving gives the failed element its loaded value back.
		expect([errors.size, failed.generateObject()]).toEqual([0, 'x']);
	}
	const added = document.insertEnd('c', 'x');
	fail(added);
	added.remove();
	expect(errors.size).toBe(0);
});

test('items keep to their positions', () => {
	const document = new Document({ a: ['w', 'x', 'y', 'z'] });
	const list = at(document, 'a');
	const keys = () => [...(list.elements ?? [])].map(element => element.currentKey);
	const [, x, y, z] = list.elements ?? [];
	// In a list the given name yields to the position: behind x at 1 the new item gets 2, and y
	// and z move on to 3 and 4.
	const added = list.insertAfter(x, 'ignored', 'new') as Element;
	expect([added.key, added.currentKey, keys()]).toEqual([2, 2, [0, 1, 2, 3, 4]]);
	// For a loaded item `key` stays the position it was loaded at, 3, while `currentKey` follows
	// its present place, 4. Being pushed along by a neighbour counts neither as a rename nor as an
	// edit.
	expect([z.key, z.currentKey, z.isRenamed(), z.isEdited()]).toEqual([3, 4, false, false]);
	y.edit('changed');
	y.revert();
	x.remove();
	// Reverting y must not put it back to its loaded position 2, which the new item has now. The
	// removed x still holds position 1, since it was loaded; only the generated list leaves it
	// out.
	expect(keys()).toEqual([0, 1, 2, 3, 4]);
	expect(list.generateObject()).toEqual(['w', 'new', 'y', 'z']);
	// An added item really goes when it is removed: it loses its parent, and the items behind it
	// move back.
	added.remove();
	expect([keys(), added.parent, z.currentKey]).toEqual([[0, 1, 2, 3], undefined, 3]);
});

test('what can be edited', () => {
	// A property defined this way isn't enumerable, so the marks travel with the record without
	// showing up as a field.
	const decrypted = (fields: object, ...keys: string[]) =>
		Object.defineProperty(fields, kDecoratedKeys, { value: keys });
	const document = new Document(
		decrypted(
			{
				_id: 1,
				a: { _id: 2, __safeContent__: 3 },
				__safeContent__: { b: 4 },
				secret: 5,
				holder: decrypted({ c: 6 }, 'c'),
				code: new Code('x'),
			},
			'secret',
		) as never,
	);
	const added = document.insertEnd('_id', 7);
	const rights = (element: Element) =>
		[element.isKeyEditable() && 'key', element.isValueEditable() && 'value', !element.isNotActionable() && 'remove']
			.filter(Boolean)
			.join(' ');
	// The document's own _id is fixed altogether, and so is what lies in its own __safeContent__.
	// Inside a record the same names are freer: an _id can be changed there but not removed, and
	// __safeContent__ is like any other field. A field that came encrypted, or that holds one,
	// keeps its name but can change its value. Code can be renamed or removed, but its value can't
	// be edited.
	expect(rights(at(document, '_id'))).toBe('');
	expect(rights(at(document, 'a'))).toBe('key value remove');
	expect(rights(at(document, 'a', '_id'))).toBe('key value');
	expect(rights(at(document, 'a', '__safeContent__'))).toBe('key value remove');
	expect(rights(at(document, '__safeContent__', 'b'))).toBe('');
	expect(rights(at(document, 'secret'))).toBe('value remove');
	expect(rights(at(document, 'holder'))).toBe('value remove');
	expect(rights(at(document, 'code'))).toBe('key remove');
	// This _id was added, so it has all the rights that the loaded one of the same name lacks.
	expect(rights(added)).toBe('key value remove');
	at(document, 'a').remove();
	// Inside a record that has been removed there is nothing left to remove, although key and
	// value still count as editable.
	expect(rights(at(document, 'a', '__safeContent__'))).toBe('key value');

	const generated = document.generateObject({ excludeInternalFields: true });
	// The option leaves out __safeContent__, and "a" is missing because it was removed above. The
	// second _id shares its key with the first. The mark on "secret" has to survive, or the copy
	// would no longer tell that the field came encrypted.
	expect(Object.keys(generated)).toEqual(['_id', 'secret', 'holder', 'code']);
	expect(Reflect.get(generated, kDecoratedKeys)).toEqual(['secret']);
	expect(at(document, 'secret').isDuplicateKey('code')).toBe(true);
});

test.each<[string, (document: Document) => unknown, boolean]>([
	['a value of another type', document => at(document, 'a', 'b').setInvalid('x', 'Int32', 'no number'), true],
	['a new field with a taken name', document => document.insertEnd('a', 1), true],
	['a field that takes the name of another', document => at(document, 'c').rename('a'), true],
	['an item with a new field of a taken name', document => at(document, 'list', 0).insertEnd('d', 1), true],
	['a new value without a name', document => document.insertEnd('', 'x'), true],
	['a field that has lost its name', document => at(document, 'empty').rename(''), true],
	['a row that nobody has filled in', document => document.insertPlaceholder(), false],
	[
		'a new field in the place of a removed one',
		document => {
			// For a moment two fields are named "c". Removing must hit the loaded one, after which
			// the name is free for the new one.
			document.insertEnd('c', 1);
			at(document, 'c').remove();
		},
		false,
	],
	[
		'a new value without a name in a removed record',
		document => {
			// A value without a name is a mistake elsewhere, but here it would never be written,
			// as the record around it goes.
			at(document, 'a').remove();
			at(document, 'a').insertEnd('', 'x');
		},
		false,
	],
	[
		'two fields that have changed their names',
		document => {
			// The names change places by way of "e", so that no two fields share one at any step.
			// Both fields end up with a name that was loaded for the other, which is no clash.
			at(document, 'c').rename('e');
			at(document, 'a').rename('c');
			at(document, 'e').rename('a');
		},
		false,
	],
])('%s can keep a document from being saved', (_name, edit, isMistake) => {
	// The field "empty" holds an empty text, so without its name it looks just like a row that
	// nobody has filled in. It still counts as a mistake, while the placeholder doesn't.
	const document = new Document({ a: { b: 1 }, c: 2, list: [{ d: 1 }], empty: '' });
	expect(document.hasMistakes()).toBe(false);
	edit(document);
	expect(document.hasMistakes()).toBe(isMistake);
	document.cancel();
	expect(document.hasMistakes()).toBe(false);
});

test('a document has the fields that its elements show', () => {
	// In a literal, `__proto__: null` sets the prototype instead of making a field, so this record
	// inherits no methods. Its _bsontype is an ordinary field, which must not make the record pass
	// for a Long.
	const original = { '': 1, a: 2, b: 3, c: 4, __proto__: null, _bsontype: 'Long' };
	const document = new Document(original);
	at(document, 'b').rename('a');
	at(document, 'c').rename('');
	document.insertPlaceholder();
	// Of the two fields now named "a" the later one counts, which gives 3. The field that lost its
	// name is left out, as is the placeholder, so the loaded field with the empty name keeps its 1
	// and isn't overwritten with 4.
	expect(document.generateObject()).toEqual({ '': new Int32(1), a: new Int32(3), _bsontype: 'Long' });
	expect(document.generateOriginalObject()).toEqual({
		'': new Int32(1),
		a: new Int32(2),
		b: new Int32(3),
		c: new Int32(4),
		_bsontype: 'Long',
	});
	expect(new Document({ a: { _bsontype: 'Long', value: 'x' } }).generateObject()).toEqual({
		a: { _bsontype: 'Long', value: 'x' },
	});
});

const id = new ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b');
/**
 * What a failed conversion leaves behind: the input as it was, a flag and the message to show.
 */
const invalid = (value: unknown, message: string) => ({
	currentValue: value,
	currentTypeValid: false,
	invalidTypeMessage: message,
});

test.each<[from: unknown, type: string, result: object]>([
	['abc', 'Int32', invalid('abc', 'Value NaN is outside the valid Int32 range')],
	['abc', 'Date', invalid('abc', 'abc is not in a valid date format')],
	[5, 'Date', { currentValue: new Date(5) }],
	[null, 'Date', { currentValue: new Date(0) }],
	[id, 'ObjectId', { currentValue: id }],
	[id, 'String', { currentValue: id.hex }],
	[{ a: 1 }, 'String', { currentValue: '' }],
])('changing the type of %o to %s', (from, type, result) => {
	const element = at(new Document({ a: from }), 'a');
	element.changeType(type);
	// The new type is taken on even where the conversion fails: "abc" stays as it is but counts as
	// an invalid Int32. Numbers become dates as milliseconds, so 5 is 5 ms after the start of
	// 1970, and null is that start itself.
	expect(element).toMatchObject({ currentType: type, ...result });
});

test('a change of the type converts what was loaded or typed, and its own type gives that back', () => {
	const document = new Document({ id, price: new Double(12.75), place: { city: 'Varna' } });
	for (const element of document.elements) {
		const original = element.generateObject();
		// Several of these steps lose something, as 12.75 has no Int32. The last one returns to
		// the loaded type and must give the loaded value itself, not what the chain of conversions
		// has left of it.
		for (const type of ['Date', 'Array', 'Int32', 'Object', 'String', element.type]) element.changeType(type);
		expect(element.generateObject()).toStrictEqual(original);
		expect(element.isModified()).toBe(false);
	}
	const price = at(document, 'price');
	price.changeType('Int32');
	// Looking is no change.
	createElementEditors(price).Int32.start();
	createElementEditors(price).Int32.complete();
	price.changeType('Double');
	expect(price.generateObject()).toEqual(new Double(12.75));
	price.changeType('Int32');
	// Typing replaces what later conversions start from. Just opening the editor above left 12.75
	// in place, but after the 7 the way back to Double gives 7.
	createElementEditors(price).Int32.edit('7');
	price.changeType('Double');
	expect(price.generateObject()).toEqual(new Double(7));

	const place = at(document, 'place');
	place.changeType('Array');
	// The edit belongs to the list that the record has become. It has to outlast the detour
	// through Object, instead of the list being made afresh from the loaded city.
	place.elements?.lastElement?.edit('typed');
	place.changeType('Object');
	place.changeType('Array');
	expect(place.generateObject()).toEqual(['typed']);
});

test('a record or list has its elements until another value takes their place', () => {
	const document = new Document({ text: 'x', record: { a: 'y' } });
	const text = at(document, 'text');
	text.changeType('Array');
	expect(text.generateObject()).toEqual(['']);
	text.changeType('Object');
	// The one element is still there as a row to fill in. Without a name it counts in `size` but
	// gives no field.
	expect([text.generateObject(), text.elements?.size]).toEqual([{}, 1]);
	const record = at(document, 'record');
	record.changeType('Int64');
	// A record has no Int64, so the element is invalid for now; its fields are kept, and going
	// back to Object shows them unmodified.
	expect(record.isCurrentTypeValid()).toBe(false);
	record.changeType('Object');
	expect([record.isCurrentTypeValid(), record.generateObject(), record.isModified()]).toEqual([
		true,
		{ a: 'y' },
		false,
	]);
	record.edit('z');
	record.revert();
	expect(document.getChild(['record', 'a'])?.value).toBe('y');
});

test('editors keep what is typed until it is complete', () => {
	const date = new Date('2024-01-02T09:00:00Z');
	const dateText = '2024-01-02T09:00:00.000+00:00';
	const document = new Document({
		Date: date,
		Double: new Double(1.5),
		Int64: new Long(5),
		ObjectId: id,
		Int32: 7,
		Null: null,
	});
	const open = (type: 'Date' | 'Double' | 'Int64' | 'ObjectId' | 'Int32' | 'Null') => {
		const element = at(document, type);
		return { element, editor: createElementEditors(element)[type] };
	};
	// The columns are the type, the text shown, the value once the editor is open, what is typed,
	// and the result. The Int64 text is 2^53 + 1, which a JavaScript number can't hold: a detour
	// through one would end in 2 instead of 3.
	for (const [type, shown, typed, text, value] of [
		['Date', dateText, dateText, '2025-01-01', new Date('2025-01-01')],
		['ObjectId', id.hex, id.hex, 'a'.repeat(24), new ObjectId('a'.repeat(24))],
		['Double', '1.5', new Double(1.5), '1e3', new Double(1000)],
		['Int64', '5', new Long(5), '9007199254740993', new Long('9007199254740993')],
		['Int32', '7', new Int32(7), '9.', new Int32(9)],
	] as const) {
		const { element, editor } = open(type);
		expect([editor.value(), editor.size()]).toEqual([shown, shown.length]);
		editor.start();
		// Opening the editor turns dates and ids into their text, while numbers stay typed values.
		// Neither counts as an edit, and completing without typing puts the value back.
		expect([element.currentValue, element.isEdited()]).toEqual([typed, false]);
		editor.complete();
		expect([element.currentValue, element.isEdited()]).toEqual([element.value, false]);
		editor.start();
		editor.edit(text);
		// The raw text stays in the element while it is being typed, but the generated value is
		// converted already: "9." gives the Int32 9 before the editor is completed.
		expect([element.currentValue, editor.value(), element.generateObject()]).toEqual([text, text, value]);
		editor.complete();
		// Completing a second time must leave the finished value alone.
		editor.complete();
		expect(element).toMatchObject({ currentValue: value, currentType: type });
	}
	// Nothing is rounded or guessed: 30 February doesn't roll over into March, and 12.75 isn't cut
	// to 12. An Int32 may end in a bare point, as "9." does above, but a Double may not. "5.000"
	// fails as an Int32, although "5.00" is read as 5 in the table for readTyped.
	for (const [type, text, message] of [
		['Date', 'yesterday', 'yesterday is not in a valid date format'],
		['Date', '3.2.2026 14:00', '3.2.2026 14:00 is not in a valid date format'],
		['Date', '2026-02-30', '2026-02-30 is not in a valid date format'],
		['Date', '2026-02-03 05:06 PM', '2026-02-03 05:06 PM is not in a valid date format'],
		['Int32', '12.75', '12.75 is not a whole number, as a value of the type Int32 has to be'],
		['Int32', '5.000', '5.000 is not a whole number, as a value of the type Int32 has to be'],
		['Int64', '9007199254740993.5', '9007199254740993.5 is not a whole number, as a value of the type Int64 has to be'],
		['Double', '1.', 'Please enter at least one digit after the decimal'],
		['Double', 'abc', 'abc is not a valid double format'],
		['Double', '1,5', '1,5 is not a valid double format'],
		['Int64', '-', "Value '-' is not a valid Int64 value"],
		['Int32', 'abc', 'Value NaN is outside the valid Int32 range'],
		['ObjectId', '', 'An ObjectId is 24 hexadecimal digits'],
	] as const) {
		const { element, editor } = open(type);
		editor.edit(text);
		editor.complete();
		expect(element).toMatchObject({ currentType: type, ...invalid(text, message) });
		// The editor goes on showing the wrong text, so that it can be corrected rather than typed
		// anew.
		expect(editor.value()).toBe(text);
	}
	expect([open('Null').editor.value(), open('Null').editor.size()]).toEqual(['null', 4]);

	const at10 = new Document({ date });
	// A time without a zone is taken as UTC, whatever the zone of the machine.
	createElementEditors(at(at10, 'date')).Date.edit('2025-01-01 10:00');
	expect(at10.generateObject()).toEqual({ date: new Date('2025-01-01T10:00Z') });

	// The largest 64-bit number of milliseconds lies far beyond the 8.64e15 that a JavaScript date
	// can reach. Opening and closing the editor must neither reject such a date nor change it.
	const distant = Document.FromEJSON('{ "date": { "$date": { "$numberLong": "9223372036854775807" } } }');
	const { Date: editor } = createElementEditors(at(distant, 'date'));
	editor.start();
	editor.complete();
	expect([at(distant, 'date').isCurrentTypeValid(), distant.isModified()]).toEqual([true, false]);
});

test('a date is shown as a text that means the same date, also one without a zone that is still being typed', () => {
	// The first and last texts are the two ends of what a date can hold; the last one is midnight
	// UTC because of its zone. Year 0 has a 29 February, and 02:30 on that day in 2027 is skipped
	// by clocks in Central Europe, so reading it as local time could shift it.
	for (const text of ['-271821-04-20', '0000-02-29T00:00Z', '2027-03-28 02:30', '+275760-09-13 01:00 +0100']) {
		const element = at(new Document({ a: new Date(0) }), 'a');
		const { Date: editor } = createElementEditors(element);
		editor.edit(text);
		const date = element.generateObject();
		const shown = editor.value();
		// Types the shown text in again: it has to lead to the same date.
		editor.edit(shown);
		expect([element.generateObject(), shown]).toEqual([date, (date as Date).toISOString().replace('Z', '+00:00')]);
	}
});

// Zeros behind the point vanish in whole numbers, but a Decimal128 keeps them, since its digits
// are part of the value. The zone is subtracted: 05:06:07 at +0100 is 04:06:07 UTC.
test.each([
	['5.00', 'Int32', new Int32(5)],
	[' 5.0 ', 'Int64', new Long(5)],
	['NaN', 'Double', new Double(Number.NaN)],
	['1.000', 'Decimal128', new Decimal128('1.000')],
	['2021-03-04 05:06:07 +0100', 'Date', new Date('2021-03-04T04:06:07Z')],
])('%j that is typed as %s is %o', (text, type, value) => {
	expect(readTyped(text, type)).toEqual(value);
});

test('pasted text in brackets becomes what it describes', () => {
	const document = new Document({ a: 'x' });
	const element = at(document, 'a');
	const events = recordEvents(document);
	const editor = createElementEditors(element).String;
	editor.paste('{\n"b": [1, { "$oid": "5f0c1e2d3a4b5c6d7e8f9a0b" }]\n}');
	expect(element.generateObject()).toEqual({ b: [new Int32(1), id] });
	expect(events.slice(-2)).toEqual(['Edited a', 'Converted a']);
	element.revert();
	// Text in brackets that can't be read is refused instead of being pasted as plain text. So is
	// a record that names a field twice, and both leave the element unmodified.
	expect(() => editor.paste('[no list]')).toThrow(SyntaxError);
	expect(() => editor.paste('{ "b": 1, "b": 2 }')).toThrow('another field "b"');
	expect(element.isModified()).toBe(false);
	const count = at(new Document({ count: 5 }), 'count');
	const { Int32: countEditor } = createElementEditors(count);
	countEditor.start();
	countEditor.paste('{ "b": 1 }');
	// The paste has turned the number into a record while its editor was open. Completing must not
	// try to read that as an Int32.
	countEditor.complete();
	expect(count.generateObject()).toEqual({ b: new Int32(1) });
	editor.paste('plain');
	expect(element.currentValue).toBe('plain');
});

test('canonical text has the usual numbers and dates as people write them', () => {
	const value = {
		numbers: [new Int32(1), new Double(1.5), new Double(1), new Double(-0), new Double(Number.NaN), new Long(2)],
		dates: [new Date('2020-01-01'), new Date('1960-01-01'), new Date(8.64e15)],
	};
	// A number is written plainly only if it is finite and not negative zero, and a Long keeps its
	// type. Dates before 1970 or after the year 9999 stay as milliseconds: 1 January 1960 is 3653
	// days before 1970, thus -315619200000.
	expect(JSON.parse(toCanonicalEJSONString(value))).toEqual({
		numbers: [1, 1.5, 1, { $numberDouble: '-0.0' }, { $numberDouble: 'NaN' }, { $numberLong: '2' }],
		dates: [
			{ $date: '2020-01-01T00:00:00.000Z' },
			{ $date: { $numberLong: '-315619200000' } },
			{ $date: { $numberLong: '8640000000000000' } },
		],
	});
	// These records only look like typed values: where a text belongs they hold a record whose
	// `toString` is no function. Converting that with Number would throw, so only texts may be
	// converted.
	const hostile = { a: { $numberInt: { toString: '1' } }, b: { $date: { $numberLong: { toString: '1' } } } };
	expect(JSON.parse(toCanonicalEJSONString(hostile))).toEqual(hostile);
	expect(toCanonicalEJSONString({ a: 1 })).toBe('{\n  "a": 1\n}');
	// An indent that is given as undefined differs from one left out, which means 2 blanks.
	expect(toCanonicalEJSONString({ a: 1 }, { indent: undefined })).toBe('{"a":1}');
	// Only members of a record or list are made readable, so a number that stands alone keeps its
	// type.
	expect(toCanonicalEJSONString(new Int32(1), { indent: 0 })).toBe('{"$numberInt":"1"}');
});

test('a document comes back from the JSON view with the types it had', () => {
	const values = [
		...[new Int32(1), new Long(1), new Long('9007199254740993'), new Decimal128('1.50'), new Date(0), null, true],
		...[new Double(1), new Double(1.5), new Double(1e10), new Double(1e300), new Double(-0), new Double(Number.NaN)],
		...[new Binary([1], 5), new UUID(), new BSONRegExp('a', 'i'), new BSONSymbol('s'), new Code('x', { a: 'y' })],
		...[new DBRef('c', id, 'db'), new MaxKey(), new MinKey(), new Timestamp({ t: 1, i: 2 }), 'text', id],
	];
	const fields = Object.fromEntries(values.map((value, i) => [`field${i}`, value]));
	// The same values stand as fields, as items and deeper down, since types have to be found
	// again at all of these places.
	const original = { _id: id, ...fields, list: values, nested: { fields, list: [fields] } };
	const shown = new Document(original);
	const edited = Document.FromEJSON(shown.toEJSON());
	edited.preserveTypes(shown);
	edited.restoreValues(shown);
	shown.apply(edited);
	expect(shown.generateObject()).toStrictEqual(original);
	expect(shown.isModified()).toBe(false);
});

// A plain number takes its type from the value that it belongs to, even where that has moved:
// behind the new 0, the 1 is still a Double. A type written in the text wins over that, and
// 9007199254740993 becomes a Long because a Double would lose its last digit.
test.each<[string, original: unknown, text: string, result: unknown]>([
	[
		'an item before others',
		[new Double(1), { a: new Double(2) }],
		'[0, 1, { "a": 2 }]',
		[new Int32(0), new Double(1), { a: new Double(2) }],
	],
	['a changed number', new Double(1), '2', new Double(2)],
	['a large changed number', new Double(1), '10000000000', new Double(1e10)],
	['a number with a type', new Double(1), '{ "$numberLong": "1" }', new Long(1)],
	['an integer that becomes a Double', [new Int32(1)], '[{ "$numberDouble": "1.0" }]', [new Double(1)]],
	['more digits than a Double has', new Double(1), '9007199254740993', new Long('9007199254740993')],
	[
		'a neighbour of code',
		[new Code('x', { a: new Double(1) }), 'y'],
		'[{ "$code": "x", "$scope": { "a": 1 } }]',
		[new Code('x', { a: new Double(1) })],
	],
	[
		'a neighbour of what only looks like an id',
		{ x: { $oid: id.hex }, y: 'y' },
		`{ "x": { "$oid": "${id.hex}" }, "y": "z" }`,
		{ x: { $oid: id.hex }, y: 'z' },
	],
	[
		'a neighbour of records that look like other values',
		{ x: [{ $date: '2020-01-01T10:00' }, { $numberInt: '5' }], z: { $numberInt: '5', unit: 'kg' }, y: 'y' },
		'{ "x": [{ "$date": "2020-01-01T10:00" }, 5], "z": { "$numberInt": "5", "unit": "kg" }, "y": "z" }',
		{ x: [{ $date: '2020-01-01T10:00' }, { $numberInt: '5' }], z: { $numberInt: '5', unit: 'kg' }, y: 'z' },
	],
])('%s written in the JSON view', (_, original, text, result) => {
	const shown = new Document({ a: original });
	const edited = Document.FromEJSON(`{ "a": ${text} }`);
	// Both steps compare with the shown document and so must come before it is changed by `apply`.
	// They also settle what text alone can't: a loaded record with just the field $oid reads like
	// an id, but has to stay a record when only its neighbour "y" changes.
	edited.preserveTypes(shown);
	edited.restoreValues(shown);
	shown.apply(edited);
	expect(shown.generateObject()).toStrictEqual({ a: result });
});

test('applied fields replace those that took their names', () => {
	const document = new Document({ a: 'x', b: 'y' });
	at(document, 'b').rename('a');
	document.insertPlaceholder();
	document.apply({ a: 'z', '': 'empty' });
	// One "a" is left of the two, and the field with the empty name is a real one, not the
	// placeholder.
	expect(document.generateObject()).toEqual({ a: 'z', '': 'empty' });
});

test('applied fields replace those of the document, also removed ones', () => {
	const document = new Document({ a: 0, b: 2, d: 4 });
	at(document, 'd').remove();
	document.apply({ n: 0, a: 1, c: 3, d: 5 });
	// The removed "d" comes back because the new record names it. "b" isn't named, so it is marked
	// as removed but keeps its place behind "a".
	expect([...document.elements].map(element => [element.currentKey, element.isRemoved()])).toEqual([
		...[
			['n', false],
			['a', false],
			['b', true],
			['c', false],
			['d', false],
		],
	]);
	// Fields that were there before take the given value as it is, a plain 1 or 5, while the added
	// "n" and "c" come out as Int32.
	expect(document.generateObject()).toEqual({ n: new Int32(0), a: 1, c: new Int32(3), d: 5 });
	document.apply({ d: 5, c: 3, a: 1, n: 0 });
	// The elements follow the order of the applied record, and the removed "b" moves along with
	// "a". Comparing texts after the cancel checks that the loaded order returns, too.
	expect([...document.elements].map(element => element.currentKey)).toEqual(['d', 'c', 'a', 'b', 'n']);
	document.cancel();
	expect([document.toEJSON(), document.isModified()]).toEqual([new Document({ a: 0, b: 2, d: 4 }).toEJSON(), false]);
});

test('documents are read from text', () => {
	expect(Document.FromEJSONArray('[{ "a": 1 }, {}]').map(document => document.generateObject())).toEqual([
		{ a: new Int32(1) },
		{},
	]);
	expect(Document.FromEJSONArray('{ "a": 1 }')).toHaveLength(1);
	// The id is valid Extended JSON but no record, so it can't be a document. The last text would
	// silently lose a field if it were accepted.
	for (const text of ['5', '[]', '{ "$oid": "5f0c1e2d3a4b5c6d7e8f9a0b" }', '{', '{ "a": 1, "a": 2 }'])
		expect(() => Document.FromEJSON(text)).toThrow();
	expect(new Document({ _id: id }).getStringId()).toBe(id.hex);
	expect(new Document({ _id: { a: id } }).getStringId()).toBe(`{"a":{"$oid":"${id.hex}"}}`);
	expect([new Document({}).getStringId(), new Document({}).getId()]).toEqual([null, null]);
	// A UUID counts as subtype 4, and the count goes into lists: one stands in a field and one in
	// the list, beside the binary of subtype 3.
	expect(new Document({ a: new UUID(), b: [new UUID(), new Binary([], 3)] }).findUUIDs()).toEqual({
		subtype3Count: 1,
		subtype4Count: 2,
	});
});

test('only the first elements are shown until more are asked for', () => {
	const many = Object.fromEntries(Array.from({ length: 30 }, (_, i) => [`f${i}`, i]));
	const document = new Document({ ...many, list: Object.values(many) });
	expect(document.getVisibleElements()).toHaveLength(25);
	document.setMaxVisibleElementsCount(100);
	const list = at(document, 'list');
	// The 30 numbers and the list itself make 31; a collapsed list adds none of its items.
	expect([list.getVisibleElements().length, document.getTotalVisibleElementsCount()]).toEqual([0, 31]);
	document.expand();
	// Expanding the document opens the list as well. The list has a limit of its own, still 25
	// although the document's was raised to 100, hence 31 + 25 = 56.
	expect([list.getVisibleElements().length, document.getTotalVisibleElementsCount()]).toEqual([25, 56]);
	document.collapse();
	expect(list.expanded).toBe(false);
});

test('the state of a card', () => {
	const document = new Document({ a: 1 });
	const events: unknown[] = [];
	for (const name of Object.values(DocumentEvents))
		document.on(name, (...args: unknown[]) => events.push([name, ...args]));
	const error = Object.assign(new Error('no'), { errInfo: { reason: 1 } });
	document.startEditing();
	// The second call tells nothing, as the document is being edited already: the events below
	// have "EditingStarted" once.
	document.startEditing();
	document.setModifiedEJSONString('{}');
	document.onUpdateStart();
	document.onUpdateError(error);
	// Success ends the editing and drops the modified text, so "EditingFinished" follows without a
	// call of its own. The error before it did not end the editing.
	document.onUpdateSuccess({ a: 2 });
	expect([document.editing, document.modifiedEJSONString]).toEqual([false, null]);
	document.markForDeletion();
	document.onRemoveSuccess();
	document.finishDeletion();
	expect(events).toEqual([
		['Document::EditingStarted'],
		['Document::UpdateStarted'],
		['Document::UpdateError', error, error.errInfo],
		['Document::UpdateSuccess', { a: 2 }],
		['Document::EditingFinished'],
		['Document::MarkedForDeletion'],
		['Document::RemoveSuccess'],
		['Document::DeletionFinished'],
	]);
});
