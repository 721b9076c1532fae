/*
 * Checks how text is cut into tokens, by comparing readable lists of names and texts. One helper
 * runs the lexer up to the end token, and another joins what isn't hidden into a single string.
 * The last test compares lines and columns instead.
 */
import { expect, test } from 'vitest';
import { ECMAScriptLexer } from './lexer';
import { EOF, type Token, TokenType } from './tokens';

function tokenize(input: string, strictMode = false): Token[] {
	const lexer = new ECMAScriptLexer(input);
	lexer.strictMode = strictMode;
	const tokens: Token[] = [];
	// The end token is pushed as well, because the condition looks at the last one, and the slice
	// takes it off again.
	do tokens.push(lexer.nextToken());
	while (tokens[tokens.length - 1].type !== EOF);
	return tokens.slice(0, -1);
}

const nameOf = (type: number) => Object.entries(TokenType).find(([, number]) => number === type)?.[0];

/** The tokens that aren't hidden, by name; a name alone is one whose text is clear. */
const describe = (tokens: Token[]) =>
	tokens
		.filter(({ isHidden }) => !isHidden)
		.map(({ type, text }) => `${nameOf(type)} ${text}`)
		.join(', ');

// Several cases show where a form stops: `0179` gives 017 and then 9, since an octal number takes
// digits up to 7, and `(/a` gives a division sign, since no second slash closes a pattern.
test.each([
	['a / b / c', 'Identifier a, Divide /, Identifier b, Divide /, Identifier c'],
	['1 /= 2', 'IntegerLiteral 1, DivideAssign /=, IntegerLiteral 2'],
	['a /* x */ \n / b / 2', 'Identifier a, Divide /, Identifier b, Divide /, IntegerLiteral 2'],
	['/a[/]\\/b/gi', 'RegularExpressionLiteral /a[/]\\/b/gi'],
	['= /=a/', 'Assign =, RegularExpressionLiteral /=a/'],
	['(/a', 'OpenParen (, Divide /, Identifier a'],
	[
		'010 0o17 08 0179',
		'OctalIntegerLiteral 010, OctalIntegerLiteral 0o17, IntegerLiteral 0, IntegerLiteral 8, OctalIntegerLiteral 017, IntegerLiteral 9',
	],
	[
		'0x1F 0x 1e3 5. .5 .',
		'HexIntegerLiteral 0x1F, IntegerLiteral 0, Identifier x, IntegerLiteral 1e3, DecimalLiteral 5., DecimalLiteral .5, Dot .',
	],
	[
		'undefined undefinedA null True let',
		'UndefinedLiteral undefined, Identifier undefinedA, NullLiteral null, Identifier True, Identifier let',
	],
	['>>>= => ** `', 'RightShiftLogicalAssign >>>=, Assign =, MoreThan >, Multiply *, Multiply *, UnexpectedCharacter `'],
	['"a\\"b" \'\\\n\'', 'StringLiteral "a\\"b", StringLiteral \'\\\n\''],
	['"a', 'UnexpectedCharacter ", Identifier a'],
	["'\\1'", "UnexpectedCharacter ', UnexpectedCharacter \\, IntegerLiteral 1, UnexpectedCharacter '"],
	['/*=', 'Divide /, MultiplyAssign *='],
	['größe 한글 \\u0061b', 'Identifier größe, Identifier 한글, Identifier \\u0061b'],
	['😀 \u3000', 'UnexpectedCharacter \ud83d, UnexpectedCharacter \ude00, UnexpectedCharacter \u3000'],
])('%j', (input, expected) => {
	const tokens = tokenize(input);
	expect(describe(tokens)).toBe(expected);
	// Hidden tokens count here too: joined again, the pieces must give back the whole input.
	expect(tokens.map(({ text }) => text).join('')).toBe(input);
});

test('the strict mode reserves words and knows no octal numbers', () => {
	expect(describe(tokenize('let 010', true))).toBe('Let let, IntegerLiteral 0, IntegerLiteral 10');
});

test('lines end at line feeds alone', () => {
	// The `\r` before `d` takes up a column like other characters, so `c` stands at 2 and `d` at 4
	// of the same line.
	const places = tokenize('a\r\n\tb /*\n*/ "\\\n" c\rd').filter(({ isHidden }) => !isHidden);
	expect(places.map(({ line, column }) => [line, column])).toEqual([
		[1, 0],
		[2, 1],
		[3, 3],
		[4, 2],
		[4, 4],
	]);
});
