/*
 * Puts each text through both findJSONMistake and checkJSON, which have to agree on whether it is
 * sound and on what the message names. Only findJSONMistake also gives the place.
 */
import { expect, test } from 'vitest';
import { checkJSON, findJSONMistake } from './index';

test.each([
	['{"a": {"b": 1}, "b": [{"a": 1}, {"a": "\\"a\\": 1, {"}], "c": {"a": ["a", "a"]}}'],
	['{"a":1,"b":{"a":2},"a":3}', '"a"', 19],
	['[{"\\u0061":1}, {"a":1, "\\u0061" : 2}]', '"a"', 23],
	['{"__proto__": 1, "__proto__": 2}', '"__proto__"', 17],
	['{"a": "\\ud83d\\uDE00 \\ud7ff \\\\ud83d"}'],
	['{"a": "\\\\\\uD83D \\ude00"}', '\\uD83D', 9],
	['{"a": "\\ud83d\\ude00\\ude00"}', '\\ude00', 19],
	['{"a": 1,}', 'JSON', 8],
	['{"a"', 'JSON', 4],
])('in %s the field or place %s at %s is a mistake', (text, message?: string, position?: number) => {
	const mistake = findJSONMistake(text);
	expect(mistake?.position).toBe(position);
	// Without a message the text is sound, so a throw here fails the test.
	if (!message) return checkJSON(text);
	expect(mistake?.message).toContain(message);
	expect(() => checkJSON(text)).toThrow(message);
});
