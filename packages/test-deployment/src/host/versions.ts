/** The protocol's version that each version of the server speaks, newest first. */
const wireVersions: [version: string, wireVersion: number][] = [
	['8.0', 25],
	['7.0', 21],
	['6.3', 20],
	['6.2', 19],
	['6.1', 18],
	['6.0', 17],
	['5.3', 16],
	['5.2', 15],
	['5.1', 14],
	['5.0', 13],
	['4.4', 9],
	['4.2', 8],
	['4.0', 7],
	['3.6', 6],
];

/**
 * Drops what follows the third part, so '7.0.0-rc1' gives [7, 0, 0].
 */
export const parseVersion = (version: string) => version.split(/[.-]/).slice(0, 3).map(Number);

/** Number by number: 5.10 is newer than 5.9. */
export function isAtLeast(version: string, wanted: string): boolean {
	const [parts, wantedParts] = [parseVersion(version), parseVersion(wanted)];
	for (const [index, part] of parts.entries()) {
		// A part that `wanted` lacks counts as 0, so 5.0.3 is at least 5.0.
		const difference = part - (wantedParts[index] ?? 0);
		if (difference) return difference > 0;
	}
	return true;
}

export function wireVersionOf(version: string): number {
	// Relies on the table's order: the first entry that isn't newer than the version wins. 5.0.3
	// passes over 5.1 and takes 13 from 5.0, and 6.4 takes 20 from 6.3. Anything below 3.6 finds
	// nothing and throws.
	const found = wireVersions.find(([known]) => isAtLeast(version, known));
	if (!found) throw new Error(`The deployment can't pose as version ${version}`);
	return found[1];
}

/** Stages, operators and options that the older versions don't know. */
const introduced: Record<string, string> = {
	$bitAnd: '6.3',
	$bitNot: '6.3',
	$bitOr: '6.3',
	$bitXor: '6.3',
	$bottom: '5.2',
	$bottomN: '5.2',
	$dateAdd: '5.0',
	$dateDiff: '5.0',
	$dateSubtract: '5.0',
	$dateTrunc: '5.0',
	$documents: '5.1',
	$firstN: '5.2',
	$getField: '5.0',
	$lastN: '5.2',
	$maxN: '5.2',
	$median: '7.0',
	$minN: '5.2',
	$percentile: '7.0',
	$setField: '5.0',
	$sortArray: '5.2',
	$top: '5.2',
	$topN: '5.2',
	$unionWith: '4.4',
	$unsetField: '5.0',
	errorAndLog: '8.1',
};

/**
 * Without a version everything is known, and so is a name that isn't in the table. `$unionWith` is
 * unknown to 4.2 and known from 4.4 on.
 */
export const isKnownTo = (version: string | undefined, name: string) =>
	!version || !Object.hasOwn(introduced, name) || isAtLeast(version, introduced[name] as string);
