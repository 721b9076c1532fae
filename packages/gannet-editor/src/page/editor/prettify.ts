import type { Options } from 'prettier';
import parserBabel from 'prettier/parser-babel';
import prettier from 'prettier/standalone';
import type { EditorLanguage } from './languages';

const parsers = { json: 'json', javascript: 'babel', 'javascript-expression': '__js_expression' };

/** Lays a text out anew. Throws when it isn't valid in the language. */
export function prettify(
	code: string,
	language: EditorLanguage = 'javascript-expression',
	options: Options = {},
): string {
	return prettier
		.format(code, {
			parser: parsers[language],
			plugins: [parserBabel],
			printWidth: 50,
			trailingComma: 'none',
			...options,
		})
		.trim();
}
