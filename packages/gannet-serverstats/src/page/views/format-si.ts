const prefixes = ['y', 'z', 'a', 'f', 'p', 'n', 'µ', 'm', '', 'k', 'M', 'G', 'T', 'P', 'E', 'Z', 'Y'];

/** Writes 1500 as "1.5k" and 0.25 as "250m". */
export function formatSI(value: number): string {
	if (value === 0) return '0';
	const thousands = Math.floor(Math.log10(Math.abs(value)) / 3 + 1e-12);
	const step = Math.min(Math.max(thousands, -8), 8);
	// The last digits are left out: the division shows in them.
	return Number((value / 1000 ** step).toPrecision(14)) + prefixes[step + 8];
}
