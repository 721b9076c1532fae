import { bootRecord } from '@gannet/desktop-runtime';
import { isPlainRecord } from '@gannet/gannet-utils';

/** A cue whose element is in sight. Several may have the same id: what one of them says, no other needs to say. */
export interface Cue {
	cueId: string;
	setOpen: (open: boolean) => void;
}

const storageKey = 'gannet_guide_cues';

/** The cues that the user has seen, in this window or another time. */
function readVisited(): Record<string, unknown>[] {
	try {
		const entries: unknown = JSON.parse(localStorage.getItem(storageKey) ?? '[]');
		return Array.isArray(entries) ? entries.filter(isPlainRecord) : [];
	} catch {
		return [];
	}
}

function markVisited(ids: string[]) {
	const visited = readVisited();
	const added = new Set(ids.filter(id => !visited.some(({ cueId }) => cueId === id)));
	if (added.size > 0)
		localStorage.setItem(storageKey, JSON.stringify([...visited, ...[...added].map(cueId => ({ cueId }))]));
}

// Of all cues in the window one shows at a time.
let waiting: Cue[] = [];
let active: Cue | undefined;

function showNext() {
	const visited = readVisited();
	const next = waiting.find(cue => !visited.some(({ cueId }) => cueId === cue.cueId));
	if (next === active) return;
	active?.setOpen(false);
	active = next;
	active?.setOpen(true);
}

/** Shows the cue when its turn comes. Gives the function that takes it away. */
export function enqueueCue(cue: Cue): () => void {
	if (bootRecord?.environment.DISABLE_GUIDE_CUES === 'true') return () => {};
	waiting.push(cue);
	showNext();
	return () => {
		waiting = waiting.filter(other => other !== cue);
		showNext();
	};
}

/** The user has seen the cue: it never shows again, and the next one has its turn. */
export function finishCue({ cueId }: Cue) {
	markVisited([cueId]);
	showNext();
}

/** The user doesn't want to see any. */
export function finishAllCues() {
	markVisited(waiting.map(({ cueId }) => cueId));
	showNext();
}
