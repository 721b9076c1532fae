import { BSONError } from './bson-error';

/** How deep documents may nest: the server stops far earlier, the call stack somewhat later. */
export const maxDepth = 1000;

/** For values that are written: an object that holds itself has no end. */
export function checkDepth(depth: number) {
	if (depth > maxDepth) throw new BSONError(`Documents nest deeper than ${maxDepth} levels, or one holds itself`);
}
