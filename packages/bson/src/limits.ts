/** How deep documents may nest: the server stops far earlier, the call stack somewhat later. */
export const maxDepth = 1000;
