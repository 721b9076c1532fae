import { isPlainRecord } from '@gannet/gannet-utils';

/** What a cue is remembered by. */
export interface CueName {
	cueId: string;
	groupId?: string;
}

const storageKey = 'gannet_guide_cues';

export const isSameCue = (one: Partial<CueName>, other: Partial<CueName>) =>
	one.cueId === other.cueId && one.groupId === other.groupId;

/** The cues that the user has seen, in this window or another time. */
function readVisited(): Record<string, unknown>[] {
	try {
		const entries: unknown = JSON.parse(localStorage.getItem(storageKey) ?? '[]');
		return Array.isArray(entries) ? entries.filter(isPlainRecord) : [];
	} catch {
		return [];
	}
}

export const isCueVisited = (cue: CueName) => readVisited().some(entry => isSameCue(entry, cue));

export function markCueAsVisited({ cueId, groupId }: CueName) {
	const visited = readVisited();
	if (visited.some(entry => isSameCue(entry, { cueId, groupId }))) return;
	localStorage.setItem(storageKey, JSON.stringify([...visited, { groupId, cueId }]));
}
