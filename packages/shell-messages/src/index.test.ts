/*
 * Checks how `Translator` looks up texts and groups, and what it does with keys that lead nowhere.
 */
import { expect, test } from 'vitest';
import { __, Translator } from '.';

test('texts are found by their keys, and groups with all that they say', () => {
	const translator = new Translator();
	translator.setLocale('de_DE');
	expect(translator.find('cli-repl.args.usage')).toMatch(/^\$ veltosh/);
	expect(translator.find('cli-repl.args')).toHaveProperty('moreInformation');
	expect(translator.find('cli-repl.args.usage.length')).toBeUndefined();
	expect(translator.find('constructor')).toBeUndefined();
	// Description, link, example and return value are joined by blank lines. The class has no text
	// for the last, so an empty one leaves the line breaks at the end.
	expect(translator.translateApiHelp('shell-api.classes.ObjectId.help')).toMatch(
		/^The ObjectId BSON Class\n\nhttps:.*\n\nnew ObjectId\(id: string\|number \[optional\]\)\n\n$/,
	);
	expect(translator.translateApiHelp('shell-api.classes.None.help')).toBeUndefined();
	expect(() => __('a."b"')).toThrow('[COMMON-90001] Could not translate key "a.\\"b\\""');
});
