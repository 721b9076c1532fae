const units = ['B', 'kB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** A size as people read it: 1536 is "1.54 kB". */
export function formatBytes(bytes: number): string {
	if (bytes === 0) return '0 B';
	const power = Math.floor(Math.log(bytes) / Math.log(1000));
	return `${(bytes / 1000 ** power).toFixed(2)} ${units[power]}`;
}
