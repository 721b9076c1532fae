/** Every type of token in the order of the types' numbers, from 1, with the text of those that have only one. */
const texts = {
	RegularExpressionLiteral: null,
	LineTerminator: null,
	OpenBracket: '[',
	CloseBracket: ']',
	OpenParen: '(',
	CloseParen: ')',
	OpenBrace: '{',
	CloseBrace: '}',
	SemiColon: ';',
	Comma: ',',
	Assign: '=',
	QuestionMark: '?',
	Colon: ':',
	Dot: '.',
	PlusPlus: '++',
	MinusMinus: '--',
	Plus: '+',
	Minus: '-',
	BitNot: '~',
	Not: '!',
	Multiply: '*',
	Divide: '/',
	Modulus: '%',
	RightShiftArithmetic: '>>',
	LeftShiftArithmetic: '<<',
	RightShiftLogical: '>>>',
	LessThan: '<',
	MoreThan: '>',
	LessThanEquals: '<=',
	GreaterThanEquals: '>=',
	Equals: '==',
	NotEquals: '!=',
	IdentityEquals: '===',
	IdentityNotEquals: '!==',
	BitAnd: '&',
	BitXOr: '^',
	BitOr: '|',
	And: '&&',
	Or: '||',
	MultiplyAssign: '*=',
	DivideAssign: '/=',
	ModulusAssign: '%=',
	PlusAssign: '+=',
	MinusAssign: '-=',
	LeftShiftArithmeticAssign: '<<=',
	RightShiftArithmeticAssign: '>>=',
	RightShiftLogicalAssign: '>>>=',
	BitAndAssign: '&=',
	BitXorAssign: '^=',
	BitOrAssign: '|=',
	NullLiteral: 'null',
	UndefinedLiteral: 'undefined',
	BooleanLiteral: null,
	IntegerLiteral: null,
	DecimalLiteral: null,
	HexIntegerLiteral: null,
	OctalIntegerLiteral: null,
	Break: 'break',
	Do: 'do',
	Instanceof: 'instanceof',
	Typeof: 'typeof',
	Case: 'case',
	Else: 'else',
	New: 'new',
	Var: 'var',
	Catch: 'catch',
	Finally: 'finally',
	Return: 'return',
	Void: 'void',
	Continue: 'continue',
	For: 'for',
	Switch: 'switch',
	While: 'while',
	Debugger: 'debugger',
	Function: 'function',
	This: 'this',
	With: 'with',
	Default: 'default',
	If: 'if',
	Throw: 'throw',
	Delete: 'delete',
	In: 'in',
	Try: 'try',
	Class: 'class',
	Enum: 'enum',
	Extends: 'extends',
	Super: 'super',
	Const: 'const',
	Export: 'export',
	Import: 'import',
	Implements: null,
	Let: null,
	Private: null,
	Public: null,
	Interface: null,
	Package: null,
	Protected: null,
	Static: null,
	Yield: null,
	Identifier: null,
	StringLiteral: null,
	WhiteSpaces: null,
	MultiLineComment: null,
	SingleLineComment: null,
	UnexpectedCharacter: null,
} as const;

type TokenName = keyof typeof texts;

const names = Object.keys(texts) as TokenName[];

export const TokenType = Object.fromEntries(names.map((name, index) => [name, index + 1])) as Record<TokenName, number>;

export const EOF = -1;

const hidden = new Set([
	TokenType.LineTerminator,
	TokenType.WhiteSpaces,
	TokenType.MultiLineComment,
	TokenType.SingleLineComment,
]);

/** A piece of the input. There are very many of them, so they keep only what can't be worked out. */
export class Token {
	readonly type: number;
	readonly input: string;
	readonly start: number;
	readonly end: number;

	constructor(type: number, input: string, start: number, end: number) {
		this.type = type;
		this.input = input;
		this.start = start;
		this.end = end;
	}

	get text(): string {
		return this.type === EOF ? '<EOF>' : this.input.slice(this.start, this.end);
	}

	/** The parser passes over these, but they tell it where lines end. */
	get isHidden(): boolean {
		return hidden.has(this.type);
	}

	/** From 1. Only line feeds end a line. */
	get line(): number {
		return this.input.slice(0, this.start).split('\n').length;
	}

	/** From 0. */
	get column(): number {
		return this.start - (this.start && this.input.lastIndexOf('\n', this.start - 1) + 1);
	}
}

/** The types of the tokens that can have only one text, by that text. */
export const typesByText = new Map<string, number>(
	names.flatMap(name => (texts[name] ? [[texts[name], TokenType[name]]] : [])),
);

/** Words that are names unless the lexer is strict. */
export const strictWords = new Map(
	names.slice(TokenType.Implements - 1, TokenType.Yield).map(name => [name.toLowerCase(), TokenType[name]]),
);

const escapes: Record<string, string> = { '\n': '\\n', '\r': '\\r', '\t': '\\t' };

/** How error messages show a piece of the input. */
export const displayText = (text: string) => `'${text.replace(/[\n\r\t]/g, character => escapes[character])}'`;

function displayType(type: number): string {
	if (type === EOF) return '<EOF>';
	const name = names[type - 1];
	return texts[name] ? `'${texts[name]}'` : name;
}

/** How error messages show what could have stood at a place. */
export function displayTypes(types: readonly number[]): string {
	const shown = [...new Set(types)].sort((a, b) => a - b).map(displayType);
	return shown.length === 1 ? shown[0] : `{${shown.join(', ')}}`;
}
