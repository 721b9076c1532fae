/*
 * Compiles projections and field additions into functions that build a new document from a given
 * one. Dotted paths are first gathered in a tree, whose leaves are a plain mark or a compiled
 * expression; the tree and the document are then walked side by side, and a list on the way is
 * treated element by element. Expressions are evaluated against the root document, however deep
 * their field lies. A find's projection becomes a chain of such functions, with its list operators
 * ahead of the plain fields.
 */
import type { Document } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { CommandError } from '../errors';
import { compileExpression, type Expression, type QueryContext, type Variables } from './expressions';
import { compileFilter } from './filter';
import { toNumber } from './numbers';
import { fieldOf, isDocument, isNumeric, isTruthy } from './values';

export type Transform = (document: Document, variables: Variables) => Document;

/** What happens to a field: it stays or goes, gets a value, or its own fields are told apart. */
type Node = 'named' | Expression | Tree;
type Tree = Map<string, Node>;

function plant(tree: Tree, path: string[], node: Node) {
	const [name = '', ...rest] = path;
	const existing = tree.get(name);
	// Only a branch may be entered again, and only by a longer path. `a.b` and `a.c` share the
	// branch `a`, but `a` together with `a.b` collides in either order.
	if (existing !== undefined && !(existing instanceof Map && rest.length))
		throw new CommandError(31250, `Path collision at ${path.join('.')}`);
	if (!rest.length) tree.set(name, node);
	else {
		const branch = existing instanceof Map ? existing : new Map();
		tree.set(name, branch);
		plant(branch, rest, node);
	}
}

const isFlag = (value: unknown) => isNumeric(value) || typeof value === 'boolean';
/**
 * An empty document, or one with a name that starts with `$`, is not taken apart: it stays whole
 * as the value of its path and is compiled as an expression.
 */
const isRecord = (value: unknown): value is Document =>
	isDocument(value) && Object.keys(value).length > 0 && !Object.keys(value).some(name => name.startsWith('$'));

/** `{a: {b: 1}}` means `{'a.b': 1}`. */
function flatten(specification: Document, prefix = ''): [path: string, value: unknown][] {
	return Object.entries(specification).flatMap(([name, value]) =>
		isRecord(value) ? flatten(value, `${prefix}${name}.`) : [[prefix + name, value] as [string, unknown]],
	);
}

/** `$project`, and the projection of a find without its own operators. */
export function compileProjection(specification: Document, context: QueryContext): Transform {
	const fields = flatten(specification);
	if (!fields.length) throw new CommandError(51272, 'projection specification must have at least one field');
	const id = fields.find(([path]) => path === '_id')?.[1];
	const others = fields.filter(([path]) => path !== '_id');
	const isDropped = (value: unknown) => isFlag(value) && !isTruthy(value);
	// The first field other than `_id` decides between keeping and dropping; `_id` decides only
	// when it stands alone. So `{_id: 0, a: 1}` keeps `a`, while `{_id: 0}` drops just the `_id`.
	const excludes = others.length ? isDropped((others[0] as [string, unknown])[1]) : isDropped(id);
	const tree: Tree = new Map();
	for (const [path, value] of fields) {
		// `_id` may go against the other fields. Leaving it out of the tree is enough: exclusion
		// keeps what the tree doesn't name, and inclusion drops it.
		if (path === '_id' && (excludes ? !isDropped(value) : isDropped(value))) continue;
		// A computed value doesn't count as dropped, so it is refused in an exclusion too.
		if (path !== '_id' && excludes !== isDropped(value))
			throw excludes
				? new CommandError(31253, `Cannot do inclusion on field ${path} in exclusion projection`)
				: new CommandError(31254, `Cannot do exclusion on field ${path} in inclusion projection`);
		plant(tree, path.split('.'), isFlag(value) ? 'named' : compileExpression(value, context));
	}
	if (excludes) return document => exclude(document, tree) as Document;
	// An inclusion keeps `_id` unless it was turned off explicitly.
	if (id === undefined) tree.set('_id', 'named');
	return (document, variables) => include(document, tree, document, variables) as Document;
}

function exclude(value: unknown, tree: Tree): unknown {
	// Values that are neither lists nor documents have no fields to lose and stay as they are.
	if (Array.isArray(value)) return value.map(element => exclude(element, tree));
	if (!isDocument(value)) return value;
	const result: Document = {};
	for (const [name, field] of Object.entries(value)) {
		// A field without a node stays, a branch is searched further, and a field marked `named`
		// matches neither case and so is dropped.
		const node = tree.get(name);
		if (node === undefined) setField(result, name, field);
		else if (node instanceof Map) setField(result, name, exclude(field, node));
	}
	return result;
}

const hasExpression = (tree: Tree): boolean =>
	[...tree.values()].some(node => typeof node === 'function' || (node instanceof Map && hasExpression(node)));

/** Kept fields come in the document's order, computed ones after them. */
function include(value: unknown, tree: Tree, root: Document, variables: Variables): unknown {
	if (Array.isArray(value)) {
		// Elements with nothing to show disappear: keeping `a.b` of `{a: [1, {b: 2}]}` gives `{a:
		// [{b: 2}]}`.
		return value.map(element => include(element, tree, root, variables)).filter(element => element !== undefined);
	}
	// A plain value has none of the wanted fields. If the tree computes something below it,
	// though, a new document takes its place.
	if (!isDocument(value) && !hasExpression(tree)) return undefined;
	const source = isDocument(value) ? value : {};
	const result: Document = {};
	for (const [name, field] of Object.entries(source)) {
		const node = tree.get(name);
		// Fields with an expression give undefined here and are left to the second loop.
		const kept = node === 'named' ? field : node instanceof Map ? include(field, node, root, variables) : undefined;
		if (kept !== undefined) setField(result, name, kept);
	}
	for (const [name, node] of tree) {
		// A branch that the source has was already handled above. One that it lacks must still be
		// built when it holds an expression, and only then, so that plain inclusion creates no
		// empty documents.
		const isAbsentBranch = node instanceof Map && !Object.hasOwn(source, name) && hasExpression(node);
		if (typeof node !== 'function' && !isAbsentBranch) continue;
		const computed = typeof node === 'function' ? node(root, variables) : include({}, node, root, variables);
		if (computed !== undefined) setField(result, name, computed);
	}
	return result;
}

/** `$addFields` and `$set`. */
export function compileAddition(specification: Document, context: QueryContext): Transform {
	const tree: Tree = new Map();
	for (const [path, value] of flatten(specification)) plant(tree, path.split('.'), compileExpression(value, context));
	return (document, variables) => addTo(document, tree, document, variables) as Document;
}

function addTo(value: unknown, tree: Tree, root: Document, variables: Variables): unknown {
	if (Array.isArray(value)) return value.map(element => addTo(element, tree, root, variables));
	// Works on a copy. Where the path goes on below a plain or missing value, a new document
	// replaces it: adding `a.b` to `{a: 5}` drops the 5.
	const result: Document = isDocument(value) ? { ...value } : {};
	for (const [name, node] of tree) {
		// Expressions read the root as it came in, so an added field can't see the others added by
		// the same specification.
		const field =
			node instanceof Map ? addTo(fieldOf(result, name), node, root, variables) : (node as Expression)(root, variables);
		// An expression without a value removes the field, even if the document had one.
		if (field === undefined) delete result[name];
		else setField(result, name, field);
	}
	return result;
}

/** The projection of a find: `$slice`, `$elemMatch` and `a.$` beside what `$project` knows. */
export function compileFindProjection(specification: Document, filter: Document, context: QueryContext): Transform {
	const steps: Transform[] = [];
	const plain: Document = {};
	for (const [path, value] of Object.entries(specification)) {
		const operator = isDocument(value) ? Object.keys(value)[0] : undefined;
		if (operator === '$slice') {
			// `$slice` adds nothing to the plain fields, so on its own it leaves the rest of the
			// document in place.
			steps.push(changeList(path, sliceOf(value.$slice)));
		} else if (operator === '$elemMatch') {
			// The condition needs a field to apply to, so each element is tested as the only one
			// of a list under the made-up name `list`.
			const matches = compileFilter({ list: value }, context);
			steps.push(changeList(path, list => firstOf(list, element => matches({ list: [element] }))));
			// Counts as an included field, so the other fields go unless they are named as well.
			plain[path] = true;
		} else if (path.endsWith('.$')) {
			const name = path.slice(0, -2);
			// Tests the whole filter with the list cut down to one element. With `{a: {$gt: 1}}`
			// and `a: [1, 2, 3]`, 2 is the first for which it holds, so `[2]` remains.
			const matches = compileFilter(filter, context);
			steps.push(
				changeList(name, (list, document) => firstOf(list, element => matches(withField(document, name, [element])))),
			);
			plain[name] = true;
		} else setField(plain, path, value);
	}
	// Comes last because the filter tested for `a.$` may name fields that the plain projection
	// drops.
	if (Object.keys(plain).length) steps.push(compileProjection(plain, context));
	return (document, variables) => steps.reduce((result, step) => step(result, variables), document);
}

function firstOf(list: unknown[], test: (element: unknown) => boolean): unknown[] | undefined {
	// Undefined, not an empty list, says that nothing matched; `changeList` then removes the
	// field.
	const index = list.findIndex(test);
	return index < 0 ? undefined : [list[index]];
}

function sliceOf(argument: unknown): (list: unknown[]) => unknown[] {
	const numbers = [argument].flat().map(value => (isNumeric(value) ? toNumber(value) : Number.NaN));
	if (numbers.some(Number.isNaN))
		throw new CommandError(28667, 'First argument to $slice must be an array or a number');
	const [first = 0, count] = numbers;
	// A single number takes from the front, or from the end if negative: 2 gives the first two
	// elements, -2 the last two.
	if (count === undefined) return list => (first < 0 ? list.slice(first) : list.slice(0, first));
	return list => {
		// A start before the beginning is moved to 0: `[-5, 2]` on three elements gives -2, then
		// 0, and so the first two.
		const from = first < 0 ? Math.max(0, list.length + first) : first;
		return list.slice(from, from + count);
	};
}

/**
 * Sets the value in a copy, with new copies of the documents along the path. A parent that is
 * missing or not a document is replaced by a new one.
 */
export function withField(document: Document, path: string, value: unknown): Document {
	const [name = '', ...rest] = path.split('.');
	const inner = fieldOf(document, name);
	return {
		...document,
		[name]: rest.length ? withField(isDocument(inner) ? inner : {}, rest.join('.'), value) : value,
	};
}

/** Replaces the list at the path; without a replacement the field goes. */
function changeList(path: string, change: (list: unknown[], document: Document) => unknown[] | undefined): Transform {
	const names = path.split('.');
	return document => {
		const list = names.reduce<unknown>(
			(value, name) => (isDocument(value) ? fieldOf(value, name) : undefined),
			document,
		);
		// Without a list at the path the operator has no effect on the document.
		if (!Array.isArray(list)) return document;
		const changed = change(list, document);
		// An empty list is truthy and is written back as it is; only undefined takes the field
		// away.
		return changed ? withField(document, path, changed) : (exclude(document, treeOf(names)) as Document);
	};
}

function treeOf(path: string[]): Tree {
	const tree: Tree = new Map();
	plant(tree, path, 'named');
	return tree;
}
