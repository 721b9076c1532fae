/** 1234 becomes "1.2" with the second unit. */
export function abbreviate(value: number | undefined, units: readonly string[]): string {
	if (typeof value !== 'number' || Number.isNaN(value)) return 'N/A';
	if (value < 1000) return `${Math.round(value)}${units[0]}`;
	let power = 1;
	// The rounded figure decides: 999960 / 1000 is 999.96, which rounds to 1000.0, so it moves on
	// to 1.0m. The last unit ends the search.
	while (Number((value / 1000 ** power).toFixed(1)) >= 1000 && power < units.length - 1) power++;
	return `${(value / 1000 ** power).toFixed(value === 1000 ? 0 : 1)}${units[power]}`;
}

export const countUnits = ['', 'k', 'm', 'b', 't'];
export const sizeUnits = ['B', 'KB', 'MB', 'GB', 'TB'];
