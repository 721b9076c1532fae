/*
 * Builds a syntax tree by recursive descent with one shared index into a list of tokens. The lexer
 * first runs to the end, and hidden tokens are left out of the list but remembered as neighbours,
 * because some rules depend on line ends. Statement readers lead down to the expression reader,
 * which groups operators by numeric levels. Taking a token moves the index on; where two readings
 * are possible, the first is tried, and its syntax error sets the index back for the second.
 * Readers therefore report what doesn't fit by throwing, and the nodes of a failed attempt are
 * simply dropped.
 */
import { parse } from 'acorn';
import { ShellTranspilersSyntaxError } from '../errors';
import { ECMAScriptLexer } from './lexer';
import { displayText, displayTypes, EOF, type Token, TokenType } from './tokens';
import { type ParseNode, RuleNode } from './tree';

const {
	RegularExpressionLiteral,
	LineTerminator,
	OpenBracket,
	CloseBracket,
	OpenParen,
	CloseParen,
	OpenBrace,
	CloseBrace,
	SemiColon,
	Comma,
	Assign,
	MoreThan,
	QuestionMark,
	Colon,
	Dot,
	PlusPlus,
	MinusMinus,
	Plus,
	Minus,
	NullLiteral,
	UndefinedLiteral,
	BooleanLiteral,
	IntegerLiteral,
	DecimalLiteral,
	HexIntegerLiteral,
	OctalIntegerLiteral,
	Do,
	Case,
	Else,
	New,
	Var,
	Catch,
	Finally,
	While,
	Function: FunctionWord,
	This,
	Default,
	In,
	Try,
	Identifier,
	StringLiteral,
	MultiLineComment,
} = TokenType;

/** How tightly the operators bind that stand between two operands. */
const binaryOperators = new Map<number, { kind: string; level: number }>(
	[
		{ kind: 'MultiplicativeExpression', level: 21, types: ['Multiply', 'Divide', 'Modulus'] },
		{ kind: 'AdditiveExpression', level: 20, types: ['Plus', 'Minus'] },
		{
			kind: 'BitShiftExpression',
			level: 19,
			types: ['LeftShiftArithmetic', 'RightShiftArithmetic', 'RightShiftLogical'],
		},
		{
			kind: 'RelationalExpression',
			level: 18,
			types: ['LessThan', 'MoreThan', 'LessThanEquals', 'GreaterThanEquals'],
		},
		{ kind: 'InstanceofExpression', level: 17, types: ['Instanceof'] },
		{ kind: 'InExpression', level: 16, types: ['In'] },
		{
			kind: 'EqualityExpression',
			level: 15,
			types: ['Equals', 'NotEquals', 'IdentityEquals', 'IdentityNotEquals'],
		},
		{ kind: 'BitAndExpression', level: 14, types: ['BitAnd'] },
		{ kind: 'BitXOrExpression', level: 13, types: ['BitXOr'] },
		{ kind: 'BitOrExpression', level: 12, types: ['BitOr'] },
		{ kind: 'LogicalAndExpression', level: 11, types: ['And'] },
		{ kind: 'LogicalOrExpression', level: 10, types: ['Or'] },
	].flatMap(({ kind, level, types }) =>
		types.map(type => [TokenType[type as keyof typeof TokenType], { kind, level }] as const),
	),
);
/**
 * These three lie below 10, the loosest binary level. The minimum passed to `singleExpression` is
 * either 0 or at least 10, so a ternary or an assignment is taken at 0 and refused inside the
 * right operand of a binary operator: `a + b = c` assigns to the whole sum.
 */
const ternaryLevel = 9;
const assignmentLevel = 8;
const compoundAssignmentLevel = 7;

/**
 * All levels here are above 21, the tightest binary one. An operand read with such a minimum
 * leaves binary operators alone, so `-a * b` multiplies `-a` by `b`.
 */
const prefixOperators = new Map<number, { kind: string; level: number }>([
	[TokenType.Delete, { kind: 'DeleteExpression', level: 30 }],
	[TokenType.Void, { kind: 'VoidExpression', level: 29 }],
	[TokenType.Typeof, { kind: 'TypeofExpression', level: 28 }],
	[PlusPlus, { kind: 'PreIncrementExpression', level: 27 }],
	[MinusMinus, { kind: 'PreDecreaseExpression', level: 26 }],
	[Plus, { kind: 'UnaryPlusExpression', level: 25 }],
	[Minus, { kind: 'UnaryMinusExpression', level: 24 }],
	[TokenType.BitNot, { kind: 'BitNotExpression', level: 23 }],
	[TokenType.Not, { kind: 'NotExpression', level: 22 }],
]);

const literals = new Map<number, string>([
	[NullLiteral, 'NullLiteral'],
	[UndefinedLiteral, 'UndefinedLiteral'],
	[BooleanLiteral, 'BooleanLiteral'],
	[StringLiteral, 'StringLiteral'],
	[RegularExpressionLiteral, 'RegularExpressionLiteral'],
]);
/**
 * Kept apart from the other literals because numbers get one more layer in the tree and can also
 * be the name of a property.
 */
const numbers = new Map<number, string>([
	[IntegerLiteral, 'IntegerLiteral'],
	[DecimalLiteral, 'DecimalLiteral'],
	[HexIntegerLiteral, 'HexIntegerLiteral'],
	[OctalIntegerLiteral, 'OctalIntegerLiteral'],
]);

/**
 * This and the next two checks rely on the order of the numbers in `TokenType`: a type that is
 * moved between the two ends of a range becomes part of it.
 */
const isCompoundAssignment = (type: number) => type >= TokenType.MultiplyAssign && type <= TokenType.BitOrAssign;
const isKeyword = (type: number) => type >= TokenType.Break && type <= Try;
const isFutureReservedWord = (type: number) => type >= TokenType.Class && type <= TokenType.Yield;
/**
 * `undefined` isn't in this group, which is why `x.null` can be read and `x.undefined` can't.
 */
const isReservedWord = (type: number) =>
	isKeyword(type) || isFutureReservedWord(type) || type === NullLiteral || type === BooleanLiteral;
const isPropertyName = (type: number) =>
	type === Identifier || type === StringLiteral || numbers.has(type) || isReservedWord(type);

/**
 * Tells where the body of an arrow function without braces is over, once no bracket is open.
 */
const endsExpression = (type: number) => [Comma, SemiColon, CloseParen, CloseBracket, CloseBrace].includes(type);

/** After the braces of an object these go on with the expression; a statement never begins with them. */
const onlyContinues = (type: number) =>
	[Dot, Comma, QuestionMark, Assign].includes(type) ||
	isCompoundAssignment(type) ||
	(binaryOperators.has(type) && type !== Plus && type !== Minus);

/**
 * Reads shell syntax, which is that of ECMAScript 5 with differences: `undefined` is a literal; a statement that begins
 * with a brace is an expression; `new` takes all operators that follow; the right side of an assignment goes on after a
 * comma; and a line end closes a statement only if the next line begins at once. Functions may also be of today's ECMAScript:
 * what they hold is only copied.
 *
 * It is a parser of its own because others rely on this syntax, on the names in its tree and on its messages: parsers of
 * JavaScript differ in all three.
 */
export function getTree(input: string): RuleNode {
	/** Without white space and comments. */
	const visible: Token[] = [];
	/** What stands right before each of them. */
	const neighbours: (Token | undefined)[] = [];
	const lexer = new ECMAScriptLexer(input);
	// Has to be set before the first token is read: the strict mode would make `let` a reserved
	// word and cut `010` into 0 and 10.
	lexer.strictMode = false;
	let token: Token | undefined;
	do {
		// The token before may be hidden, and just this one is kept. In `a\n b` the neighbour of
		// `b` is the space, not the line end, so the line end has no effect there.
		const neighbour = token;
		token = lexer.nextToken();
		if (token.isHidden) continue;
		visible.push(token);
		neighbours.push(neighbour);
	} while (token.type !== EOF);

	/** The next token that isn't hidden. */
	let position = 0;
	/** The `in` that divides the head of a for loop, which is no operator. */
	let dividingIn = -1;
	/** Braces that are known to hold an object where a block could stand. */
	const objects = new Set<number>();

	// The functions below are hoisted and can follow the return, but the variables above must have
	// their values before the first reader runs.
	return program();

	function peek(ahead = 0): Token {
		// Looking past the end gives the EOF token again, so callers can look several tokens ahead
		// without a check.
		return visible[Math.min(position + ahead, visible.length - 1)];
	}

	function is(type: number): boolean {
		return visible[position].type === type;
	}

	// The token goes into the error not just for the message: `either` compares the starts of two
	// such tokens to choose which error to report.
	function fail(message: string, symbol = peek()): never {
		const { line, column } = symbol;
		throw new ShellTranspilersSyntaxError(message, { symbol, line, column });
	}

	/** Takes a token of this type; the others could have stood here as well. */
	function take(type: number, ...others: number[]): Token {
		const token = peek();
		if (token.type !== type) {
			// For `a b` the end was expected and follows right after `b`, so `b` is extraneous. If
			// the next token doesn't fit either, the input is mismatched. Both end the reading; no
			// token is skipped.
			const problem = peek(1).type === type && token.type !== EOF ? 'extraneous' : 'mismatched';
			fail(`${problem} input ${displayText(token.text)} expecting ${displayTypes([type, ...others])}`);
		}
		// EOF stays in place, so it can be taken more than once: by the end of the last statement
		// and again by the program.
		if (type !== EOF) position++;
		return token;
	}

	// For callers that have already looked at the token; it can't fail, as the type it asks for is
	// the one that is there.
	function takeAny(): Token {
		return take(peek().type);
	}

	/** One or more of a kind with commas between them; `goesOn` may end the list at a comma. */
	function list(read: () => RuleNode, goesOn: () => boolean = () => true): ParseNode[] {
		const children: ParseNode[] = [read()];
		// `goesOn` is asked while the comma is still the next token, so in it `peek(1)` is what
		// follows the comma. A comma that it refuses is left for the caller, such as the trailing
		// one in `f(a, b, )`.
		while (is(Comma) && goesOn()) children.push(take(Comma), read());
		return children;
	}

	// Decides whether a statement may end without a semicolon. A comment that spans lines counts
	// as a line end as well, if it stands directly before the token.
	function lineEndsBefore(): boolean {
		const before = neighbours[position];
		if (!before?.isHidden) return false;
		return before.text.includes('\n') || before.type === LineTerminator || isLongComment(before);
	}

	function isLongComment({ type, text }: Token): boolean {
		return type === MultiLineComment && text.includes('\r');
	}

	// Narrower than `lineEndsBefore`: it sees a line end only as the token directly before. After
	// `return`, a value on the next line is cut off if it starts in the first column, but still
	// belongs to the `return` if it is indented.
	function isOnSameLine(): boolean {
		return neighbours[position]?.type !== LineTerminator;
	}

	/** The first of two readings that fits, else the error of the one that came further. */
	function either<Result>(first: () => Result, second: () => Result): Result {
		const start = position;
		try {
			return first();
		} catch (error) {
			// Only syntax errors mean that a reading doesn't fit; others pass through at once.
			if (!(error instanceof ShellTranspilersSyntaxError)) throw error;
			// The second reading has to start from the same token. If it fails too, the index
			// stays where it stopped, and an outer `either` sets it back to its own start.
			position = start;
			try {
				return second();
			} catch (secondError) {
				const place = (error: unknown) => (error as { symbol?: Token }).symbol?.start ?? Number.POSITIVE_INFINITY;
				// At equal places the first error is kept. An error without a token counts as the
				// furthest.
				throw place(secondError) > place(error) ? secondError : error;
			}
		}
	}

	// Programs and statements

	function program(): RuleNode {
		// An empty text, or one of white space and comments, has no `SourceElements` at all.
		const children = is(EOF) ? [] : [sourceElements()];
		return new RuleNode('Program', [...children, new RuleNode('Eof', [take(EOF)])]);
	}

	function sourceElements(): RuleNode {
		const children: RuleNode[] = [];
		// Reads at least one statement, so callers first make sure that there is one. A `}` ends
		// the loop for function bodies; one that closes nothing at the top level then fails in
		// `program`, which expects the end.
		do children.push(new RuleNode('SourceElement', [statement()]), endOfStatement());
		while (!is(EOF) && !is(CloseBrace));
		return new RuleNode('SourceElements', children);
	}

	function endOfStatement(): RuleNode {
		if (is(SemiColon) || is(EOF)) return new RuleNode('Eos', [takeAny()]);
		// Called for its error: the end and the semicolon were ruled out above, so this `take`
		// throws and names both in the message. With a line end or a closing brace the statement
		// ends without a token.
		if (!lineEndsBefore() && !is(CloseBrace)) take(EOF, SemiColon);
		return new RuleNode('Eos', []);
	}

	function statement(): RuleNode {
		return new RuleNode('Statement', [statementOfKind()]);
	}

	function statementOfKind(): RuleNode {
		switch (peek().type) {
			case Var:
				return new RuleNode('VariableStatement', [takeAny(), variableDeclarationList(), endOfStatement()]);
			case SemiColon:
				return new RuleNode('EmptyStatement', [takeAny()]);
			case TokenType.If:
				return ifStatement();
			case Do:
			case While:
			case TokenType.For:
				return iterationStatement();
			case TokenType.Continue:
				return jump('ContinueStatement');
			case TokenType.Break:
				return jump('BreakStatement');
			case TokenType.Return: {
				const children: ParseNode[] = [takeAny()];
				// Without a value, `return` must not try to read an expression, as that would fail
				// at the semicolon or brace, or swallow the next line.
				const isBare = is(SemiColon) || is(EOF) || is(CloseBrace) || !isOnSameLine();
				if (!isBare) children.push(expressionSequence());
				return new RuleNode('ReturnStatement', [...children, endOfStatement()]);
			}
			case TokenType.With:
				return new RuleNode('WithStatement', [takeAny(), ...condition(), statementOrBlock()]);
			case TokenType.Switch:
				return new RuleNode('SwitchStatement', [takeAny(), ...condition(), caseBlock()]);
			case TokenType.Throw: {
				const word = takeAny();
				// Checked after the word is taken, because the question is what stands before the
				// token that follows it. The error points at that token, in the next line.
				if (!isOnSameLine()) fail('rule throwStatement failed predicate: {this.here(LineTerminator)}?');
				return new RuleNode('ThrowStatement', [word, expressionSequence(), endOfStatement()]);
			}
			case Try:
				return tryStatement();
			case TokenType.Debugger:
				return new RuleNode('DebuggerStatement', [takeAny(), endOfStatement()]);
		}
		// Two tokens decide: `a: 1` is a label, while `a` with anything else after it starts an
		// expression.
		if (is(Identifier) && peek(1).type === Colon)
			return new RuleNode('LabelledStatement', [takeAny(), takeAny(), statement()]);
		// A statement that begins with a brace comes here too, which makes `{a: 1}` an object.
		// Blocks are read where `statementOrBlock` or `block` is called.
		return new RuleNode('ExpressionStatement', [expressionSequence()]);
	}

	function variableDeclarationList(): RuleNode {
		return new RuleNode('VariableDeclarationList', list(variableDeclaration));
	}

	function variableDeclaration(): RuleNode {
		const name = take(Identifier);
		const initialiser = is(Assign) ? [new RuleNode('Initialiser', [takeAny(), singleExpression()])] : [];
		return new RuleNode('VariableDeclaration', [name, ...initialiser]);
	}

	function jump(kind: string): RuleNode {
		const word = takeAny();
		const label = is(Identifier) && isOnSameLine() ? [takeAny()] : [];
		return new RuleNode(kind, [word, ...label, endOfStatement()]);
	}

	function condition(): ParseNode[] {
		return [take(OpenParen), expressionSequence(), take(CloseParen)];
	}

	function ifStatement(): RuleNode {
		const children = [takeAny(), ...condition(), statementOrBlock()];
		// The branch before leaves its semicolon untouched. In `if (a) b(); else c()` the `if`
		// therefore ends at the semicolon, and `else` fails as the start of a new statement.
		if (is(Else)) children.push(takeAny(), statementOrBlock());
		return new RuleNode('IfStatement', children);
	}

	/** Braces are a block wherever they can be one. */
	function statementOrBlock(): RuleNode {
		const start = position;
		const child =
			is(OpenBrace) && !objects.has(start)
				? either(
						() => {
							const statements = block();
							// The braces alone may fit a block, as in `{}.a`, and the dot after
							// them shows that they were an object. Failing here makes `either` go
							// on to the second reading.
							if (onlyContinues(peek().type)) fail(`no viable alternative at input ${displayText(peek().text)}`);
							return statements;
						},
						() => {
							// Noted before the object is read and kept even if that fails. When an
							// outer reading comes by again, it skips the block at once; otherwise
							// each nested level would double the number of attempts.
							objects.add(start);
							return statement();
						},
					)
				: statement();
		return new RuleNode('StatementOrBlock', [child]);
	}

	function block(): RuleNode {
		const children: ParseNode[] = [take(OpenBrace)];
		// Statements follow one another with no end between them, so `a() b()` fits in a block,
		// and a semicolon becomes an `EmptyStatement`. At the end of the text `statement` throws,
		// so the loop can't run on.
		while (!is(CloseBrace)) children.push(statement());
		return new RuleNode('Block', [...children, takeAny()]);
	}

	function iterationStatement(): RuleNode {
		const loop = (kind: string, children: ParseNode[]) => new RuleNode(kind, children, 'IterationStatement');
		if (is(Do)) {
			// The body doesn't take a semicolon, so `do x; while (y)` fails at it.
			const children = [takeAny(), statementOrBlock(), take(While), ...condition()];
			return loop('DoWhileStatement', [...children, endOfStatement()]);
		}
		if (is(While)) return loop('WhileStatement', [takeAny(), ...condition(), statementOrBlock()]);

		const word = takeAny();
		const open = take(OpenParen);
		// Looks ahead without moving the index. A semicolon outside of inner brackets makes the
		// loop a counting one, whatever `in` stands before it: in `for (a = 1 in b; c;)` the `in`
		// is an operator.
		const { isCounting, places } = readHead();
		const hasVariable = is(Var);
		const counting = () => {
			const first = hasVariable ? [takeAny(), variableDeclarationList()] : optionalSequence(SemiColon);
			const rest = [take(SemiColon), ...optionalSequence(SemiColon), take(SemiColon), ...optionalSequence(CloseParen)];
			const children = [word, open, ...first, ...rest, take(CloseParen), statementOrBlock()];
			return loop(hasVariable ? 'ForVarStatement' : 'ForStatement', children);
		};
		// With neither a semicolon nor an `in` the head fits no loop, and reading it as a counting
		// one gives the error.
		if (isCounting || !places.length) return counting();
		// The last `in` that lets the head be read divides it.
		const dividedAt = (place: number) => () => {
			// A function inside the head or the body can hold a loop of its own. The outer place
			// is put back even after an error, so that its `in` is still known when the outer loop
			// goes on.
			const outer = dividingIn;
			dividingIn = place;
			try {
				const target = hasVariable ? [takeAny(), variableDeclaration()] : [singleExpression()];
				const children = [word, open, ...target, take(In), expressionSequence(), take(CloseParen)];
				return loop(hasVariable ? 'ForVarInStatement' : 'ForInStatement', [...children, statementOrBlock()]);
			} finally {
				dividingIn = outer;
			}
		};
		const [first, ...others] = places.map(dividedAt);
		// Nests the attempts so that the last place is tried first: for three places it is the
		// third, else the second, else the first. In `for (a in b, c in d)` the last one fails,
		// since a comma follows `a in b` where the dividing `in` should be, and the first one is
		// used.
		return others.reduce((earlier, later) => () => either(later, earlier), first)();
	}

	/** What stands between the parentheses of a for loop, outside of inner brackets. */
	function readHead() {
		const places: number[] = [];
		let depth = 0;
		for (let at = position; at < visible.length; at++) {
			const { type } = visible[at];
			if (type === OpenParen || type === OpenBracket || type === OpenBrace) depth++;
			else if (type === CloseParen || type === CloseBracket || type === CloseBrace) depth--;
			else if (type === SemiColon && depth === 0) return { isCounting: true, places };
			else if (type === In && depth === 0) places.push(at);
			// The depth falls below 0 at the parenthesis that closes the head, so an `in` in the
			// body isn't counted.
			if (depth < 0) break;
		}
		return { isCounting: false, places };
	}

	function optionalSequence(end: number): RuleNode[] {
		return is(end) ? [] : [expressionSequence()];
	}

	function caseBlock(): RuleNode {
		const children: ParseNode[] = [take(OpenBrace)];
		if (is(Case)) children.push(caseClauses());
		if (is(Default)) {
			children.push(new RuleNode('DefaultClause', [takeAny(), take(Colon), ...statementList()]));
			// Clauses may stand on both sides of the default, which gives two `CaseClauses` nodes
			// around it.
			if (is(Case)) children.push(caseClauses());
		}
		return new RuleNode('CaseBlock', [...children, take(CloseBrace, Case)]);
	}

	function caseClauses(): RuleNode {
		const clauses: RuleNode[] = [];
		while (is(Case))
			clauses.push(new RuleNode('CaseClause', [takeAny(), expressionSequence(), take(Colon), ...statementList()]));
		return new RuleNode('CaseClauses', clauses);
	}

	function statementList(): RuleNode[] {
		const statements: RuleNode[] = [];
		// Each statement is read by `statementOrBlock`, so braces in a clause are a block if they
		// can be one. An empty clause gets no `StatementList`.
		while (!is(Case) && !is(Default) && !is(CloseBrace)) statements.push(statementOrBlock());
		return statements.length ? [new RuleNode('StatementList', statements)] : [];
	}

	function tryStatement(): RuleNode {
		const children: ParseNode[] = [takeAny(), block()];
		if (is(Catch)) {
			const parts = [takeAny(), take(OpenParen), take(Identifier), take(CloseParen), block()];
			children.push(new RuleNode('CatchProduction', parts));
		}
		// Two children mean that there was no `catch`. Then `finally` must follow, and the error
		// for its absence names both words.
		if (children.length === 2 || is(Finally))
			children.push(new RuleNode('FinallyProduction', [take(Finally, Catch), block()]));
		return new RuleNode('TryStatement', children);
	}

	function functionOfShellSyntax(): ParseNode[] {
		return [takeAny(), ...(is(Identifier) ? [takeAny()] : []), ...functionParts()];
	}

	/** Whether an arrow function or an asynchronous one begins here, which shell syntax lacks. */
	function isFunctionOfToday(): boolean {
		// `async` is an ordinary identifier for the lexer. It is skipped if a function, a name or
		// a parenthesis follows, so that the search for the arrow begins at the parameters.
		let ahead = peek().text === 'async' && [FunctionWord, Identifier, OpenParen].includes(peek(1).type) ? 1 : 0;
		if (ahead && peek(1).type === FunctionWord) return true;
		let depth = 0;
		do {
			const { type } = peek(ahead++);
			// Walks over a single name or over a whole pair of parentheses, whatever they hold.
			// For `(a, b) => a` the loop stops after the closing one, and the two tokens that
			// follow decide.
			if (type === OpenParen) depth++;
			else if (type === CloseParen) depth--;
			else if (type === EOF || (!depth && type !== Identifier)) return false;
		} while (depth);
		const [equals, arrow] = [peek(ahead), peek(ahead + 1)];
		// The lexer has no token for an arrow and gives `=` and `>`. They form one if nothing
		// stands between them, which the equal places prove.
		return equals.type === Assign && arrow.type === MoreThan && equals.end === arrow.start;
	}

	/** Up to the brace that closes it, or to the end of the one expression that it holds. */
	function functionOfToday(): ParseNode[] {
		const start = peek();
		const tokens: Token[] = [];
		let depth = 0;
		do {
			const { type } = peek();
			if (type === OpenParen || type === OpenBracket || type === OpenBrace) depth++;
			else if (type === CloseParen || type === CloseBracket || type === CloseBrace) depth--;
			tokens.push(takeAny());
		} while (!is(EOF) && (depth > 0 || !(tokens.at(-1)?.type === CloseBrace || endsExpression(peek().type))));
		try {
			// Run as a check; the tree it gives isn't used. The text is cut from the input with
			// its white space and comments, and the parentheses make it an expression, so a
			// function without a name fits as well.
			parse(`(${input.slice(start.start, tokens.at(-1)?.end)})`, { ecmaVersion: 'latest' });
		} catch {
			fail(`no viable alternative at input ${displayText(start.text)}`, start);
		}
		return tokens;
	}

	function functionParts(): ParseNode[] {
		const parts: ParseNode[] = [take(OpenParen)];
		if (!is(CloseParen)) {
			const names: ParseNode[] = [take(Identifier, CloseParen)];
			while (is(Comma)) names.push(takeAny(), take(Identifier));
			parts.push(new RuleNode('FormalParameterList', names));
		}
		return [...parts, take(CloseParen, Comma), ...functionBody()];
	}

	function functionBody(): ParseNode[] {
		const open = take(OpenBrace);
		// An empty body needs its own case, since `sourceElements` reads at least one statement.
		const body = new RuleNode('FunctionBody', is(CloseBrace) ? [] : [sourceElements()]);
		return [open, body, take(CloseBrace)];
	}

	// Expressions

	function expressionSequence(): RuleNode {
		return new RuleNode('ExpressionSequence', list(singleExpression));
	}

	/** What a comma after an assignment begins inside an object: the next property, or more of the right side. */
	function isPropertyNext(): boolean {
		const [name, second, third] = [peek(1).type, peek(2).type, peek(3).type];
		if (!isPropertyName(name)) return true;
		return second === Colon || (name === Identifier && isPropertyName(second) && third === OpenParen);
	}

	/** `isProperty` is true while the expression may end at the comma that divides the properties of an object. */
	function singleExpression(minimum = 0, isProperty = false): RuleNode {
		let expression = firstOperand(isProperty);
		// Each round wraps what has been read so far as the left operand of a longer expression,
		// until the next operator binds too loosely for `minimum` or is none. In this way `a - b -
		// c` becomes `(a - b) - c`.
		for (;;) {
			const longer = continueExpression(expression, minimum, isProperty);
			if (!longer) return expression;
			expression = longer;
		}
	}

	// `getOperands` finds expressions by this base kind, whatever their own kind is.
	function expressionOf(kind: string, children: ParseNode[]): RuleNode {
		return new RuleNode(kind, children, 'SingleExpression');
	}

	function continueExpression(left: RuleNode, minimum: number, isProperty: boolean): RuleNode | undefined {
		// Brackets, dots, calls and postfix signs ignore the minimum and so bind tighter than all
		// operators: `-a.b` negates `a.b`.
		const { type } = peek();
		if (type === OpenBracket)
			return expressionOf('MemberIndexExpression', [left, takeAny(), expressionSequence(), take(CloseBracket)]);
		if (type === Dot) return expressionOf('GetAttributeExpression', [left, takeAny(), identifierName()]);
		if (type === OpenParen) return expressionOf('FuncCallExpression', [left, callArguments()]);
		if (type === PlusPlus && isOnSameLine()) return expressionOf('PostIncrementExpression', [left, takeAny()]);
		if (type === MinusMinus && isOnSameLine()) return expressionOf('PostDecreaseExpression', [left, takeAny()]);

		const operator = binaryOperators.get(type);
		if (operator) {
			const { kind, level } = operator;
			// Without a result the loop of the caller ends and the operator is left to an outer
			// level. The `in` that divides a for loop stops the expression in the same way, and
			// `iterationStatement` takes it.
			if (level < minimum || position === dividingIn) return;
			// One level higher keeps equal operators to the left. In `1 + 2 * 3` the right operand
			// is read with 21, which the product just reaches, so it becomes `2 * 3`.
			return expressionOf(kind, [left, takeAny(), singleExpression(level + 1, isProperty)]);
		}
		if (type === QuestionMark && ternaryLevel >= minimum) {
			// The middle part isn't told that it is inside a property, because its comma can't end
			// one before the colon. In `{x: a ? y = 1, z : 2}` the `z` therefore belongs to the
			// assignment.
			const middle = [takeAny(), singleExpression(), take(Colon)];
			// The minimum of 10 keeps a second ternary out of the last part, so `a ? b : c ? d :
			// e` takes the first one as its condition.
			return expressionOf('TernaryExpression', [left, ...middle, singleExpression(ternaryLevel + 1, isProperty)]);
		}
		if (type === Assign && assignmentLevel >= minimum)
			return expressionOf('AssignmentExpression', [left, takeAny(), rightSide(isProperty)]);
		if (isCompoundAssignment(type) && compoundAssignmentLevel >= minimum) {
			const sign = new RuleNode('AssignmentOperator', [takeAny()]);
			return expressionOf('AssignmentOperatorExpression', [left, sign, rightSide(isProperty)]);
		}
	}

	function rightSide(isProperty: boolean): RuleNode {
		// Outside of a property the list goes on after a comma unless another comma or a closing
		// bracket follows, so `f(a = 1, 2)` is a call with one argument. Inside of one it stops
		// where the next property begins.
		const goesOn = () =>
			isProperty ? !isPropertyNext() : ![Comma, CloseParen, CloseBracket, CloseBrace].includes(peek(1).type);
		return new RuleNode(
			'ExpressionSequence',
			list(() => singleExpression(0, isProperty), goesOn),
		);
	}

	function firstOperand(isProperty: boolean): RuleNode {
		// Has to come first: an arrow function begins with a name or a parenthesis, which the
		// cases below would take as an expression of its own.
		if (isFunctionOfToday()) return expressionOf('FuncDefExpression', functionOfToday());
		const { type, text } = peek();
		const prefix = prefixOperators.get(type);
		if (prefix) return expressionOf(prefix.kind, [takeAny(), singleExpression(prefix.level, isProperty)]);
		if (numbers.has(type)) return literal('NumericLiteralWrapper', [numericLiteral()]);
		const kind = literals.get(type);
		if (kind) return literal(kind, [takeAny()]);
		switch (type) {
			case Identifier:
				return expressionOf('IdentifierExpression', [takeAny()]);
			case OpenBrace:
				return expressionOf('ObjectLiteralExpression', [objectLiteral()]);
			case OpenBracket:
				return expressionOf('ArrayLiteralExpression', [arrayLiteral()]);
			case OpenParen:
				return expressionOf('ParenthesizedExpression', [takeAny(), expressionSequence(), take(CloseParen, Comma)]);
			case New:
				return expressionOf('NewExpression', [takeAny(), singleExpression(0, isProperty)]);
			case FunctionWord:
				// The own syntax comes first, as it gives a full tree of the body. What it can't
				// read, such as a default value for a parameter, is then tried as a plain run of
				// tokens.
				return expressionOf('FuncDefExpression', either(functionOfShellSyntax, functionOfToday));
			case This:
				return expressionOf('ThisExpression', [takeAny()]);
		}
		return fail(`no viable alternative at input ${displayText(text)}`);
	}

	function literal(kind: string, children: ParseNode[]): RuleNode {
		return expressionOf('LiteralExpression', [new RuleNode(kind, children, 'Literal')]);
	}

	function numericLiteral(): RuleNode {
		// The cast holds because both callers have checked that the type is in `numbers`.
		return new RuleNode(numbers.get(peek().type) as string, [takeAny()], 'NumericLiteral');
	}

	function arrayLiteral(): RuleNode {
		const open = take(OpenBracket);
		const elements: ParseNode[] = [];
		// A comma with no element before it is an empty slot. In `[1, , 2]` the first comma is a
		// plain divider and the second becomes an `Elision`; in `[,]` the one comma does.
		const addElisions = () => {
			while (is(Comma)) elements.push(new RuleNode('Elision', [takeAny()]));
		};
		addElisions();
		if (!is(CloseBracket)) {
			elements.push(singleExpression());
			while (is(Comma)) {
				elements.push(takeAny());
				addElisions();
				// A comma before the closing bracket adds no element, so `[1, ]` has one.
				if (!is(CloseBracket)) elements.push(singleExpression());
			}
		}
		const inner = elements.length ? [new RuleNode('ElementList', elements)] : [];
		return new RuleNode('ArrayLiteral', [open, ...inner, take(CloseBracket, Comma)]);
	}

	function objectLiteral(): RuleNode {
		const open = take(OpenBrace);
		if (is(CloseBrace)) return new RuleNode('ObjectLiteral', [open, takeAny()]);
		const properties = new RuleNode(
			'PropertyNameAndValueList',
			list(propertyAssignment, () => peek(1).type !== CloseBrace),
		);
		const comma = is(Comma) ? [takeAny()] : [];
		return new RuleNode('ObjectLiteral', [open, properties, ...comma, take(CloseBrace, Comma)]);
	}

	function propertyAssignment(): RuleNode {
		const property = (kind: string, children: ParseNode[]) => new RuleNode(kind, children, 'PropertyAssignment');
		const word = peek();
		// Three tokens make an accessor: a word, a name and a parenthesis. `{get: 2}` has a colon
		// in second place and is an ordinary property called `get`.
		if (word.type !== Identifier || !isPropertyName(peek(1).type) || peek(2).type !== OpenParen) {
			const name = propertyName();
			return property('PropertyAssignmentExpression', [name, take(Colon), singleExpression(0, true)]);
		}
		// The parameter list decides the kind, not the word: empty means a getter, otherwise a
		// setter. The word must then begin with `get` or `set` to match, so `getValue a()` passes
		// and `set a()` fails at the closing parenthesis.
		const isGetter = peek(3).type === CloseParen;
		if (!word.text.startsWith(isGetter ? 'get' : 'set'))
			fail(`no viable alternative at input ${displayText(input.slice(word.start, peek(3).end))}`, peek(3));
		const accessor = new RuleNode(isGetter ? 'Getter' : 'Setter', [takeAny(), propertyName()]);
		const open = takeAny();
		const parameter = isGetter ? [] : [new RuleNode('PropertySetParameterList', [take(Identifier, CloseParen)])];
		const children = [accessor, open, ...parameter, take(CloseParen), ...functionBody()];
		return property(isGetter ? 'PropertyGetter' : 'PropertySetter', children);
	}

	function propertyName(): RuleNode {
		const { type } = peek();
		const child = numbers.has(type) ? numericLiteral() : type === StringLiteral ? takeAny() : identifierName();
		return new RuleNode('PropertyName', [child]);
	}

	function identifierName(): RuleNode {
		const { type } = peek();
		// Reserved words may be names after a dot or before a colon. `null`, `true` and `false`
		// are neither keywords nor future words, so their token stands directly in `ReservedWord`.
		if (!isReservedWord(type)) return new RuleNode('IdentifierName', [take(Identifier)]);
		const word = takeAny();
		const kind = isKeyword(type) ? 'Keyword' : isFutureReservedWord(type) ? 'FutureReservedWord' : undefined;
		return new RuleNode('IdentifierName', [new RuleNode('ReservedWord', [kind ? new RuleNode(kind, [word]) : word])]);
	}

	function callArguments(): RuleNode {
		const open = take(OpenParen);
		// `f(, )` is a call without arguments: the comma is taken below, and no `ArgumentList` is
		// made.
		const values =
			is(CloseParen) || is(Comma)
				? []
				: [
						new RuleNode(
							'ArgumentList',
							list(singleExpression, () => peek(1).type !== CloseParen),
						),
					];
		const comma = is(Comma) ? [takeAny()] : [];
		return new RuleNode('Arguments', [open, ...values, ...comma, take(CloseParen, Comma)]);
	}
}
