const compact = new Intl.NumberFormat('en', { notation: 'compact' });

/** A count as people read it: 1234 is "1.2 K". */
export const formatCompactNumber = (count: number): string =>
	compact
		.formatToParts(count)
		.map(({ type, value }) => (type === 'compact' ? ` ${value}` : value))
		.join('');
