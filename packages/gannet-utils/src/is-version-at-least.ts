import coerce from 'semver/functions/coerce';
import gte from 'semver/functions/gte';
import parse from 'semver/functions/parse';
import satisfies from 'semver/functions/satisfies';

/**
 * Whether a server knows what came with a version; "5.0" is read as 5.0.0. One whose own version makes no sense is given
 * the benefit of the doubt, unless the caller says otherwise.
 */
export function isVersionAtLeast(version: string, least: string, ifUnknown = true): boolean {
	const parsed = parse(version) ?? coerce(version);
	return parsed ? gte(parsed, least) : ifUnknown;
}

/**
 * Whether a server's version lies in a range such as ">=6.0.10 <7.0.0", where "6.0.0" stands for that and all later ones.
 * The candidates of a version count as the version; a server whose own makes no sense is taken for the latest one.
 */
export function isVersionWithin(version: string, range: string): boolean {
	const [numbers] = /^\d+\.\d+\.\d+/.exec(version) ?? ['999.999.999'];
	return satisfies(numbers, /^\d/.test(range) ? `>=${range}` : range);
}
