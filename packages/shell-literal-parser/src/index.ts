import { getLineInfo, parse as parseScript } from 'acorn';
import { checkTree } from './check-tree';
import { executeAST } from './execute';
import { buildOptions, type ParseOptions } from './parse-options';

export { binaryOperators, SORT_ORDERS, toOperand, unaryOperators } from './execute';
export { ISODate } from './iso-date';
export { ParseMode, type ParseOptions } from './parse-options';

/** For whoever looks for places in a text with the same parser. */
export const syntax = { ecmaVersion: 2019 } as const;

// Between brackets a document reads as an expression, and a comment at the end leaves the closing bracket alone.
const before = '(\n';
const after = '\n)';

/**
 * The value of a text in the shell's syntax, made without running any of it: a small evaluator knows the few names and
 * calls that may stand there. Gives "" for what isn't allowed and throws where the text or a value in it is malformed.
 */
export const parse = (text: string, options?: ParseOptions): unknown => read(text, options);

/** The same for a sort order: one whose fields a record would put into another order comes as a Map. */
export const parseSort = (text: string, options?: ParseOptions): unknown => read(text, options, true);

export default parse;

function read(text: string, options?: ParseOptions, isSort?: boolean): unknown {
	const effective = buildOptions(options);
	const source = before + text + after;
	let hasComment = false;
	const onComment = () => {
		hasComment = true;
	};
	try {
		const program = parseScript(source, { ...syntax, sourceType: 'script', onComment });
		if ((hasComment && !effective.allowComments) || !checkTree(program, effective)) return '';
		return executeAST(program, source, isSort);
	} catch (error) {
		if (error instanceof SyntaxError && 'pos' in error) placeInText(error, text);
		throw error;
	}
}

/** Tells the place of a syntax error as the text's author sees it, without what stands around the text. */
function placeInText(error: SyntaxError & { pos?: unknown; loc?: unknown }, text: string) {
	const index = Math.min(Math.max(Number(error.pos) - before.length, 0), text.length);
	const { line, column } = getLineInfo(text, index);
	error.pos = index;
	error.loc = { line, column, index };
	error.message = error.message.replace(/\(\d+:\d+\)$/, `(${line}:${column})`);
}
