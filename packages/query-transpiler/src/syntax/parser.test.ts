/*
 * Checks the trees and the errors that the parser gives for short pieces of shell syntax. Trees
 * are first turned into a compact string, so that a case shows how operands are grouped without
 * the layers in between. The first table keeps the whole program to show where statements end, the
 * second strips that frame, and the third compares messages with their places. The last test
 * guards the time that nested braces take.
 */
import { expect, test } from 'vitest';
import { getTree } from './parser';
import { type ParseNode, RuleNode } from './tree';

/** Expressions as Kind(operand, operand); wrappers that add nothing are left out. */
function show(node: ParseNode): string {
	if (!(node instanceof RuleNode)) return node.text;
	// Tokens are dropped here, operators among them, so `a + b` and `a - b` look the same: the
	// strings show the grouping, not the sign.
	const inner = node.children.filter(child => child instanceof RuleNode).map(show);
	// These are shown by their source text, without a kind and without the layers below them.
	const isPlain = ['LiteralExpression', 'IdentifierExpression', 'PropertyName', 'IdentifierName'].includes(node.kind);
	if (isPlain) return node.text;
	// The text tells a written end from a silent one: `Eos ;` and `Eos <EOF>` hold a token, while
	// a bare `Eos` was closed by a line end or a brace.
	if (node.kind === 'Eos') return node.text ? `Eos ${node.text}` : 'Eos';
	const isWrapper = [
		...['SourceElements', 'SourceElement', 'Statement', 'ExpressionStatement', 'StatementOrBlock', 'StatementList'],
		...['Arguments', 'ArgumentList', 'ArrayLiteral', 'ElementList', 'ObjectLiteral', 'PropertyNameAndValueList'],
	].includes(node.kind);
	if (isWrapper) return inner.join(', ');
	// Brackets appear from two expressions on. They make visible how far a comma reaches: `a = b,
	// c` gives `Assignment(a, [b, c])`, with both on the right side.
	if (node.kind === 'ExpressionSequence') return inner.length > 1 ? `[${inner.join(', ')}]` : inner[0];
	return `${node.kind.replace(/Expression$/, '')}(${inner.join(', ')})`;
}

// A line end isn't enough to close a statement if the next token can go on with it: `a\n(b)` is
// one call, whereas `a\n++b` is two statements, because a postfix operator has to stand on the
// line of its operand.
test.each([
	['', 'Program(Eof())'],
	[' /* nothing */ \n', 'Program(Eof())'],
	['{a: 1}', 'Program(ObjectLiteral(PropertyAssignment(a, 1)), Eos <EOF>, Eof())'],
	['{a: 1};', 'Program(ObjectLiteral(PropertyAssignment(a, 1)), Eos ;, Eof())'],
	['a; b', 'Program(a, Eos ;, b, Eos <EOF>, Eof())'],
	['a\nb', 'Program(a, Eos, b, Eos <EOF>, Eof())'],
	['a\n', 'Program(a, Eos <EOF>, Eof())'],
	['a\n++b', 'Program(a, Eos, PreIncrement(b), Eos <EOF>, Eof())'],
	['a\n(b)', 'Program(FuncCall(a, b), Eos <EOF>, Eof())'],
])('the program %j', (input, expected) => {
	expect(show(getTree(input))).toBe(expected);
});

/**
 * Strips the frame that a single expression or statement without a semicolon gets. The end of the
 * text can be held by two nodes at once, so `do x while (y)` still shows an `Eos <EOF>` of its own
 * after this.
 */
const showOne = (input: string) => show(getTree(input)).replace(/^Program\((.*), Eos <EOF>, Eof\(\)\)$/s, '$1');

// Pairs of similar cases mark the borders. `{a: 1}` after `if (x)` is a block with a label, but
// with `, b: 2` added the second colon fits no statement and the braces become an object. `a ? b :
// c ? d : e` groups to the left.
test.each([
	// Statements
	['function f() {}', 'FuncDef(FunctionBody())'],
	['if (x) {a: 1}', 'IfStatement(x, Block(LabelledStatement(1)))'],
	['if (x) { a() b() }', 'IfStatement(x, Block(FuncCall(a, ), FuncCall(b, )))'],
	['if (x) { a(); }', 'IfStatement(x, Block(FuncCall(a, ), EmptyStatement()))'],
	['if (x) {a: 1, b: 2}', 'IfStatement(x, ObjectLiteral(PropertyAssignment(a, 1), PropertyAssignment(b, 2)))'],
	['if (x) {}.a', 'IfStatement(x, GetAttribute(ObjectLiteral(), a))'],
	['if (a) b() else c()', 'IfStatement(a, FuncCall(b, ), FuncCall(c, ))'],
	['while (x)\n{ }', 'WhileStatement(x, Block())'],
	['do x while (y)', 'DoWhileStatement(x, y, Eos <EOF>)'],
	['for (a in b) x', 'ForInStatement(a, b, x)'],
	['for (a in b in c) x', 'ForInStatement(In(a, b), c, x)'],
	['for (a in b, c in d) x', 'ForInStatement(a, [b, In(c, d)], x)'],
	['for (var a in b) x', 'ForVarInStatement(VariableDeclaration(), b, x)'],
	['for (;;) x', 'ForStatement(x)'],
	['for (a = 1 in b; c;) x', 'ForStatement(Assignment(a, In(1, b)), c, x)'],
	['function g() { return\nx }', 'FuncDef(FunctionBody(ReturnStatement(Eos), Eos, x, Eos))'],
	['try {} catch (e) {} finally {}', 'TryStatement(Block(), CatchProduction(Block()), FinallyProduction(Block()))'],
	['a: { }', 'LabelledStatement(ObjectLiteral())'],
	[
		'switch (a) { case 1: b() default: c() }',
		'SwitchStatement(a, CaseBlock(CaseClauses(CaseClause(1, FuncCall(b, ))), DefaultClause(FuncCall(c, ))))',
	],
	// Expressions
	['1 + 2 * 3', 'Additive(1, Multiplicative(2, 3))'],
	['a - b - c', 'Additive(Additive(a, b), c)'],
	['-1', 'UnaryMinus(1)'],
	['-a.b', 'UnaryMinus(GetAttribute(a, b))'],
	['-a * b', 'Multiplicative(UnaryMinus(a), b)'],
	['typeof a + b', 'Additive(Typeof(a), b)'],
	['!f(x)', 'Not(FuncCall(f, x))'],
	['x.y.z(1)[0]', 'MemberIndex(FuncCall(GetAttribute(GetAttribute(x, y), z), 1), 0)'],
	['new Date(1)', 'New(FuncCall(Date, 1))'],
	['new Date().getTime()', 'New(FuncCall(GetAttribute(FuncCall(Date, ), getTime), ))'],
	['new a + b', 'New(Additive(a, b))'],
	['new Foo', 'New(Foo)'],
	['a ? b : c ? d : e', 'Ternary(Ternary(a, b, c), d, e)'],
	['a ? b : c = d', 'Assignment(Ternary(a, b, c), d)'],
	['a = b = c', 'Assignment(a, Assignment(b, c))'],
	['a = b, c', 'Assignment(a, [b, c])'],
	['f(a = 1, 2)', 'FuncCall(f, Assignment(a, [1, 2]))'],
	['{x: y = 1, z: 2}', 'ObjectLiteral(PropertyAssignment(x, Assignment(y, 1)), PropertyAssignment(z, 2))'],
	['{x: a ? y = 1, z : 2}', 'ObjectLiteral(PropertyAssignment(x, Ternary(a, Assignment(y, [1, z]), 2)))'],
	['a instanceof b < c', 'Instanceof(a, Relational(b, c))'],
	['a < b instanceof c', 'Instanceof(Relational(a, b), c)'],
	['a in b instanceof c', 'In(a, Instanceof(b, c))'],
	['a + b = c', 'Assignment(Additive(a, b), c)'],
	['a++', 'PostIncrement(a)'],
	['[]', 'ArrayLiteral()'],
	['[1, , 2]', 'ArrayLiteral(1, Elision(), 2)'],
	['[, 1]', 'ArrayLiteral(Elision(), 1)'],
	['[,]', 'ArrayLiteral(Elision())'],
	['[1, ]', 'ArrayLiteral(1)'],
	['{}', 'ObjectLiteral()'],
	['{a: 1, }', 'ObjectLiteral(PropertyAssignment(a, 1))'],
	['f(a, b, )', 'FuncCall(f, a, b)'],
	['f(, )', 'FuncCall(f, )'],
	['x.class.null.true', 'GetAttribute(GetAttribute(GetAttribute(x, class), null), true)'],
	['{if: 1, get: 2}', 'ObjectLiteral(PropertyAssignment(if, 1), PropertyAssignment(get, 2))'],
	[
		'{getValue a() { return 1 }}',
		'ObjectLiteral(PropertyGetter(Getter(a), FunctionBody(ReturnStatement(1, Eos), Eos)))',
	],
	['{set a(b) {}}', 'ObjectLiteral(PropertySetter(Setter(a), PropertySetParameterList(), FunctionBody()))'],
	['function (a, b) { return a }', 'FuncDef(FormalParameterList(), FunctionBody(ReturnStatement(a, Eos), Eos))'],
	['(a, b)', 'Parenthesized([a, b])'],
	['undefined', 'undefined'],
])('%j is %s', (input, expected) => {
	expect(showOne(input)).toBe(expected);
});

// The last two columns are the line, counted from 1, and the column, counted from 0, of the token
// the error points at. `extraneous` stands where the token after the wrong one would have fitted,
// `mismatched` where it wouldn't.
test.each([
	['a b', "extraneous input 'b' expecting {<EOF>, ';'}", 1, 2],
	['a\n b', "extraneous input 'b' expecting {<EOF>, ';'}", 2, 1],
	['{ a: 1', "mismatched input '<EOF>' expecting {'}', ','}", 1, 6],
	['{ a: 1\n  b: 2 }', "mismatched input 'b' expecting {'}', ','}", 2, 2],
	['{ a 1: 2 }', "extraneous input '1' expecting ':'", 1, 4],
	['{ a: }', "no viable alternative at input '}'", 1, 5],
	['x.undefined', "mismatched input 'undefined' expecting Identifier", 1, 2],
	['{undefined: 1}', "mismatched input 'undefined' expecting Identifier", 1, 1],
	['var undefined = 1', "mismatched input 'undefined' expecting Identifier", 1, 4],
	['{foo a() {}}', "no viable alternative at input 'foo a()'", 1, 7],
	['{set a() {}}', "no viable alternative at input 'set a()'", 1, 7],
	['if (a) b(); else c()', "no viable alternative at input 'else'", 1, 12],
	['do x; while (y)', "extraneous input ';' expecting 'while'", 1, 4],
	['function f() { throw\nx }', 'rule throwStatement failed predicate: {this.here(LineTerminator)}?', 2, 0],
	['{ a: `1` }', "no viable alternative at input '`'", 1, 5],
	['[1}', "mismatched input '}' expecting {']', ','}", 1, 2],
])('%j fails', (input, message, line, column) => {
	expect(() => getTree(input)).toThrow(
		expect.objectContaining({ code: 'E_SHELLTRANSPILERS_SYNTAX', message, line, column }),
	);
});

test('braces that could be a block or an object are read in time, however deep they stand', () => {
	// Each of the 40 levels has braces that can be read in two ways. The text with `c` fits at the
	// first attempt; `c c` fails in the innermost function, so all levels try their second
	// reading. If each of them did so afresh, that would be about 2 to the power of 40 readings.
	const nested = (end: string) => `${'if (a) {b: function () {'.repeat(40)}${end}${'}}'.repeat(40)}`;
	expect(() => getTree(nested('c'))).not.toThrow();
	expect(() => getTree(nested('c c'))).toThrow("mismatched input 'c'");
});
