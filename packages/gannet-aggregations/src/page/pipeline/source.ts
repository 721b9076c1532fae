import type { Document } from '@gannet/bson';
import { parse, syntax } from '@gannet/shell-literal-parser';
import {
	type ArrayExpression,
	type Comment,
	type Expression,
	parseExpressionAt,
	type SpreadElement,
	tokenizer,
	tokTypes,
} from 'acorn';
import { PipelineParserError } from './pipeline-parser-error';

/** Reads a text in the shell's syntax that has to be a document or a list. */
export function parseShellLiteral(text: string): Document {
	const value = parse(text, { mode: 'loose' });
	if (typeof value !== 'object' || value === null) throw new Error('Source expression is invalid');
	return value;
}

/** Gives the value of any text in the shell's syntax. Says where the syntax is broken; all else is up to the caller. */
function evaluate(text: string): unknown {
	try {
		return parse(text, { mode: 'loose' });
	} catch (error) {
		if (error instanceof SyntaxError && 'pos' in error) {
			throw new PipelineParserError(error.message, Number(error.pos));
		}
	}
}

/** The text of a pipeline and what the parser made of it. */
interface SourceTree {
	source: string;
	/** Null when a value in it isn't allowed or can't exist. */
	pipeline: Document[] | null;
	list: ArrayExpression;
	comments: readonly Comment[];
}

/** Fails unless the text is a list of whatever. One that holds at most comments stands for an empty list. */
export function parseList(text: string): SourceTree {
	const source = isBlank(text) ? `${text}\n[]` : text;
	const pipeline = evaluate(source);
	const comments: Comment[] = [];
	const list = parseExpressionAt(source, 0, { ...syntax, onComment: comments });
	if (list.type !== 'ArrayExpression') {
		throw new PipelineParserError('Pipeline must be an array of aggregation stages');
	}
	return { source, pipeline: Array.isArray(pipeline) ? pipeline : null, list, comments };
}

function isBlank(text: string): boolean {
	try {
		return tokenizer(text, syntax).getToken().type === tokTypes.eof;
	} catch {
		return false;
	}
}

interface CheckedSource {
	/** Null when the text can't be read as one. */
	pipeline: Document[] | null;
	syntaxErrors: readonly PipelineParserError[];
}

/** Reads the text of a pipeline, and tells everything that is wrong with it. */
export function checkSource(source: string): CheckedSource {
	try {
		const tree = parseList(source);
		const syntaxErrors = tree.list.elements.flatMap(element => checkElement(tree, element) ?? []);
		if (syntaxErrors.length === 0 && !tree.pipeline) throw new PipelineParserError('Invalid pipeline');
		return { pipeline: tree.pipeline, syntaxErrors };
	} catch (error) {
		if (!(error instanceof PipelineParserError)) throw error;
		return { pipeline: null, syntaxErrors: [error] };
	}
}

function checkElement(
	{ source, pipeline }: SourceTree,
	element: Expression | SpreadElement | null,
): PipelineParserError | undefined {
	if (element?.type !== 'ObjectExpression') {
		return new PipelineParserError('Each element of the pipeline array must be an object', element?.start);
	}
	const [property, ...others] = element.properties;
	if (property?.type !== 'Property' || property.computed || others.length > 0) {
		return new PipelineParserError(oneFieldMessage, (property ?? element).start);
	}
	const { key, value } = property;
	const unrecognized = checkOperator(getKeyName(key));
	if (unrecognized) return new PipelineParserError(unrecognized, key.start);
	if (!pipeline && !isLiteral(source.slice(element.start, element.end))) {
		return new PipelineParserError('Stage value is invalid', findMistake(source, value));
	}
}

const oneFieldMessage = 'A pipeline stage specification object must contain exactly one field.';

const checkOperator = (name: string) =>
	name.startsWith('$') ? undefined : `Unrecognized pipeline stage name${name && `: '${name}'`}`;

export const getKeyName = (key: Expression | { type: 'PrivateIdentifier' }): string =>
	key.type === 'Identifier' ? key.name : key.type === 'Literal' ? String(key.value) : '';

function isLiteral(text: string): boolean {
	try {
		return Boolean(parseShellLiteral(text));
	} catch {
		return false;
	}
}

/** The place of the innermost value that can't be read, such as a word of a template that is still to be replaced. */
function findMistake(source: string, node: Expression | SpreadElement): number {
	let parts: (Expression | SpreadElement | null)[] = [];
	if (node.type === 'ArrayExpression') parts = node.elements;
	else if (node.type === 'ObjectExpression')
		parts = node.properties.map(part => (part.type === 'Property' ? part.value : part));
	const mistake = parts.find(part => part && !isLiteral(`{ value: ${source.slice(part.start, part.end)} }`));
	return mistake ? findMistake(source, mistake) : node.start;
}

/** Reads a stage that is written in two parts. Fails with what is wrong with it. */
export function parseStage(operator: string, value: string): Document {
	if (!operator.trim()) throw new PipelineParserError(oneFieldMessage);
	const unrecognized = checkOperator(operator);
	if (unrecognized) throw new PipelineParserError(unrecognized);
	if (!value.trim()) throw new PipelineParserError('Stage value can not be empty');
	evaluate(value); // says where the syntax is broken
	try {
		return parseShellLiteral(`{ ${JSON.stringify(operator)}: ${value}\n}`);
	} catch {
		throw new PipelineParserError('Stage value is invalid', findMistake(value, parseExpressionAt(value, 0, syntax)));
	}
}
