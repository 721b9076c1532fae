/*
 * Tells where a token stands by climbing the syntax tree to the root, and narrows field names to
 * those below a given path.
 */
import type { SyntaxNode } from '@lezer/common';
import type { CompletionEntry } from './completion-result';
import { isArray, isObject, isPropertyName } from './tokens';

const separators = [':', ',', '['];

/** The keys that lead from the root to the token, such as `["a", "[1]", "b"]`. */
export function keyPathAt(token: SyntaxNode, text: string): string[] {
	const grandparent = token.parent?.parent ?? null;
	// A key being typed is no part of its own path, so the climb starts above its pair: at `b` in
	// `{ a: { b: 1 } }` the result is `["a"]`.
	const isKey = isObject(token) || isPropertyName(token) || (isObject(grandparent) && !token.prevSibling);
	const path: string[] = [];
	for (let node = isKey ? grandparent : token; node; node = node.parent) {
		if (isArray(node.parent)) path.unshift(`[${indexOf(node)}]`);
		const key = node.name === 'Property' && node.firstChild;
		if (key) path.unshift(text.slice(key.from, key.to).replace(/['"]/g, ''));
	}
	return path;
}

function indexOf(item: SyntaxNode): number {
	let index = 0;
	// Brackets and commas are siblings, too: before `y` in `[x, y]` only `x` counts, giving 1.
	for (let node = item.prevSibling; node; node = node.prevSibling) if (!separators.includes(node.name)) index++;
	return index;
}

/** The fields inside a field, named as seen from there. */
export function fieldsUnderPath(fields: readonly CompletionEntry[], parentPath: string): readonly CompletionEntry[] {
	if (!parentPath) return fields;
	// The dot keeps `address` from matching a field like `addresses`.
	const prefix = `${parentPath}.`;
	return fields
		.filter(({ value }) => value.startsWith(prefix))
		.map(field => ({ ...field, value: field.value.slice(prefix.length) }));
}
