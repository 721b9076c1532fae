import type { Document } from '@gannet/bson';
import { fieldOf, isDocument } from './values';

export const isIndex = (name: string) => /^(0|[1-9]\d*)$/.test(name);

/**
 * Whether the test holds for a value at the path. Arrays on the way stand for each of their documents, and for the
 * element at a numeric step; an array at the end stands for itself and, with `expand`, for each element.
 */
export function matchesAt(
	value: unknown,
	path: string[],
	test: (value: unknown) => boolean,
	expand = true,
	step = 0,
): boolean {
	if (step === path.length) return test(value) || (expand && Array.isArray(value) && value.some(test));
	const name = path[step] as string;
	if (isDocument(value)) return matchesAt(fieldOf(value, name), path, test, expand, step + 1);
	if (!Array.isArray(value)) return test(undefined);
	if (isIndex(name) && Number(name) < value.length && matchesAt(value[Number(name)], path, test, expand, step + 1))
		return true;
	return value.some(element => isDocument(element) && matchesAt(element, path, test, expand, step));
}

/** What an index holds for the path: each element of an array, and undefined where there is nothing. */
export function valuesAt(document: Document, path: string[]): unknown[] {
	const values: unknown[] = [];
	collect(document, path, 0, values);
	return values.length ? values : [undefined];
}

function collect(value: unknown, path: string[], step: number, values: unknown[]) {
	if (step === path.length) {
		if (Array.isArray(value)) values.push(...value);
		else values.push(value);
		return;
	}
	const name = path[step] as string;
	if (isDocument(value)) collect(fieldOf(value, name), path, step + 1, values);
	else if (!Array.isArray(value)) values.push(undefined);
	else if (isIndex(name) && Number(name) < value.length) collect(value[Number(name)], path, step + 1, values);
	else for (const element of value) if (isDocument(element)) collect(element, path, step, values);
}
