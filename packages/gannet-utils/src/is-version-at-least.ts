import coerce from 'semver/functions/coerce';
import gte from 'semver/functions/gte';
import parse from 'semver/functions/parse';

/**
 * Whether a server knows what came with a version; "5.0" is read as 5.0.0. One whose own version makes no sense is given
 * the benefit of the doubt, unless the caller says otherwise.
 */
export function isVersionAtLeast(version: string, least: string, ifUnknown = true): boolean {
	const parsed = parse(version) ?? coerce(version);
	return parsed ? gte(parsed, least) : ifUnknown;
}
