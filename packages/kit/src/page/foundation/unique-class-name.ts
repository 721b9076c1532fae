const counts = new Map<string, number>();

/** A class name that no other call returns, for parts that the rules of enclosing elements select. */
export function uniqueClassName(prefix = ''): string {
	const count = counts.get(prefix) ?? 0;
	counts.set(prefix, count + 1);
	return ['pal-ui', ...(prefix ? [prefix] : []), String(count).padStart(4, '0')].join('-');
}
