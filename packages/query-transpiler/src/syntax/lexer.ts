import { EOF, strictWords, Token, TokenType, typesByText } from './tokens';

const unicodeEscape = String.raw`\\u[\dA-Fa-f]{4}`;
/** Only characters of the Basic Multilingual Plane stand in names. */
const basic = String.raw`(?![\u{10000}-\u{10ffff}])`;
const nameStart = String.raw`(?:[$\w]|${basic}[\p{L}\p{Nl}]|${unicodeEscape})`;
const namePart = String.raw`(?:[$\w]|${basic}[\p{L}\p{Nl}\p{M}\p{Nd}\p{Pc}\u200c\u200d\u30fb\uff65]|${unicodeEscape})`;
const codePoint = String.raw`\{0*(?:10|[\dA-Fa-f])?[\dA-Fa-f]{1,4}\}`;
const escapeSequence = String.raw`\\(?:[^1-9xu\r]|\r\n?|x[\dA-Fa-f]{2}|u(?:[\dA-Fa-f]{4}|${codePoint}))`;
const inLine = String.raw`\n\r\u2028\u2029`;
const classInPattern = String.raw`\[(?:[^${inLine}\]\\]|\\[^${inLine}])*\]`;
const inPattern = (except: string) => String.raw`(?:[^${inLine}${except}/[\\]|\\[^${inLine}]|${classInPattern})`;

const form = (type: number, source: string, flags = '') => ({ type, pattern: new RegExp(source, `y${flags}`) });

const anyOperator = 0;

/** What a token can look like. No two of them begin alike, or the first one that fits is the longest. */
const forms = [
	form(TokenType.WhiteSpaces, String.raw`[\t\v\f \u00a0]+`),
	form(TokenType.Identifier, `(?!\\d)${nameStart}${namePart}*`, 'u'),
	form(TokenType.StringLiteral, String.raw`"(?:[^"\\\n\r]|${escapeSequence})*"|'(?:[^'\\\n\r]|${escapeSequence})*'`),
	form(TokenType.LineTerminator, `[${inLine}]`),
	form(TokenType.HexIntegerLiteral, String.raw`0[xX][\dA-Fa-f]+`),
	form(TokenType.OctalIntegerLiteral, '0[oO]?[0-7]+'),
	form(TokenType.DecimalLiteral, String.raw`(?:(?:0|[1-9]\d*)\.\d*|\.\d+)(?:[eE][-+]?\d+)?`),
	form(TokenType.IntegerLiteral, String.raw`(?:0|[1-9]\d*)(?:[eE][-+]?\d+)?`),
	form(TokenType.MultiLineComment, String.raw`/\*.*?\*/`, 's'),
	form(TokenType.SingleLineComment, `//[^${inLine}]*`),
	form(TokenType.RegularExpressionLiteral, `/${inPattern('*')}${inPattern('')}*/${namePart}*`, 'u'),
	form(
		anyOperator,
		String.raw`>>>=|===|!==|>>>|<<=|>>=|[-+*/%&|^=!<>]=|\+\+|--|&&|\|\||<<|>>|[-+*/%&|^=!<>~?:;,.()[\]{}]`,
	),
];

/** After these a slash divides; after all others it begins a regular expression. */
const operands = new Set([
	TokenType.Identifier,
	TokenType.NullLiteral,
	TokenType.UndefinedLiteral,
	TokenType.BooleanLiteral,
	TokenType.This,
	TokenType.CloseBracket,
	TokenType.CloseParen,
	TokenType.OctalIntegerLiteral,
	TokenType.IntegerLiteral,
	TokenType.DecimalLiteral,
	TokenType.HexIntegerLiteral,
	TokenType.StringLiteral,
	TokenType.PlusPlus,
	TokenType.MinusMinus,
]);

/** Cuts shell syntax into tokens that cover all of it: what begins no other token is an UnexpectedCharacter. */
export class ECMAScriptLexer {
	/** Reserves nine more words and knows no octal numbers. */
	strictMode = true;
	readonly #source: string;
	#position = 0;
	/** That of the last token that isn't hidden. */
	#lastType: number | undefined;

	constructor(source: string) {
		this.#source = source;
	}

	isRegexPossible(): boolean {
		return this.#lastType === undefined || !operands.has(this.#lastType);
	}

	nextToken(): Token {
		const start = this.#position;
		const type = start < this.#source.length ? this.#read() : EOF;
		const token = new Token(type, this.#source, start, this.#position);
		if (!token.isHidden) this.#lastType = type;
		return token;
	}

	/** Moves past the next token and gives its type. */
	#read(): number {
		const start = this.#position;
		// Both halves of a character beyond the first 65536 are unexpected, except inside other tokens.
		const isHalf = (this.#source.charCodeAt(start) & 0xf800) === 0xd800;
		for (const { type, pattern } of isHalf ? [] : forms) {
			if (type === TokenType.OctalIntegerLiteral && this.strictMode) continue;
			if (type === TokenType.RegularExpressionLiteral && !this.isRegexPossible()) continue;
			pattern.lastIndex = start;
			if (!pattern.test(this.#source)) continue;
			this.#position = pattern.lastIndex;
			if (type !== TokenType.Identifier && type !== anyOperator) return type;
			const text = this.#source.slice(start, this.#position);
			if (text === 'true' || text === 'false') return TokenType.BooleanLiteral;
			return typesByText.get(text) ?? (this.strictMode ? strictWords.get(text) : undefined) ?? type;
		}
		this.#position++;
		return TokenType.UnexpectedCharacter;
	}
}
