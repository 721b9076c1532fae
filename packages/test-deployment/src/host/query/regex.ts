/*
 * Converts a BSON regular expression to a JavaScript one: options from a leading group join the
 * given ones, and extended syntax is stripped from the source because JavaScript has no flag for
 * it.
 */
import type { BSONRegExp } from '@gannet/bson';
import { CommandError } from '../errors';

/** The server's options and syntax as JavaScript's. */
export function compileRegex({ pattern, options }: BSONRegExp, flags = ''): RegExp {
	const inline = /^\(\?([imsx]+)\)/.exec(pattern);
	const wanted = new Set(options + (inline?.[1] ?? ''));
	let source = inline ? pattern.slice(inline[0].length) : pattern;
	if (wanted.has('x')) source = withoutComments(source);
	const allFlags = [...wanted].filter(option => 'ims'.includes(option)).join('') + flags;
	try {
		return new RegExp(source, `${allFlags}u`);
	} catch {
		try {
			return new RegExp(source, allFlags); // escapes that only the older syntax allows
		} catch (error) {
			throw new CommandError(51091, `Regular expression is invalid: ${(error as Error).message}`);
		}
	}
}

/**
 * Escapes and character classes are matched first and kept, so `\d [ #]` becomes `\d[ #]`.
 */
const withoutComments = (source: string) =>
	source.replaceAll(/\\.|\[(?:\\.|[^\]])*\]|\s+|#.*/gs, part => (/^[\s#]/.test(part) ? '' : part));
