/** The latest release whose support has ended. */
const latestEndOfLifeVersion = [4, 4];

export function isEndOfLifeVersion(version: string): boolean {
	const [major, minor = 0] = /\d+(\.\d+)?/.exec(version)?.[0].split('.').map(Number) ?? [];
	const [lastMajor, lastMinor] = latestEndOfLifeVersion;
	return major < lastMajor || (major === lastMajor && minor <= lastMinor);
}
