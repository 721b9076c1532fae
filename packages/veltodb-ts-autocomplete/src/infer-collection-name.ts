import ts from 'typescript-5';

export const compileSourceFile = (code: string): ts.SourceFile =>
	ts.createSourceFile('_initial_parsing.ts', code, ts.ScriptTarget.Latest, true);

const queries = ['aggregate', 'find', 'findOne'];

/** The collection whose documents the code asks for first, as in `db.orders.find`. */
export function inferCollectionNameFromFunctionCall(node: ts.Node): string | undefined {
	if (
		ts.isCallExpression(node) &&
		ts.isPropertyAccessExpression(node.expression) &&
		queries.includes(node.expression.name.text)
	) {
		const { expression: collection } = node.expression;
		return ts.isPropertyAccessExpression(collection) ? collection.name.text : undefined;
	}
	return ts.forEachChild(node, inferCollectionNameFromFunctionCall);
}

/** The text at the end of the code, if its quote is still open. */
export function findOpenText(code: string): ts.StringLiteralLike | undefined {
	const find = (node: ts.Node): ts.StringLiteralLike | undefined =>
		ts.isStringLiteralLike(node) && node.isUnterminated ? node : ts.forEachChild(node, find);
	return find(compileSourceFile(code));
}
