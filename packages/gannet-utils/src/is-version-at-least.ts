import gte from 'semver/functions/gte';
import parse from 'semver/functions/parse';

/** Whether a server knows what came with a version. One whose own version makes no sense is given the benefit of the doubt. */
export function isVersionAtLeast(version: string, least: string): boolean {
	const parsed = parse(version);
	return !parsed || gte(parsed, least);
}
