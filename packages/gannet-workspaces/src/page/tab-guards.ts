/** Refuses by returning false; anything else is consent. */
export type TabGuard = () => unknown;
type GuardKind = 'close' | 'replace';

/** By tab. Features add to them from inside their tab, and the strip asks them. */
const guards: Record<GuardKind, Map<string, TabGuard[]>> = { close: new Map(), replace: new Map() };

/** Gives the function that removes the guard again. */
export function addTabGuard(kind: GuardKind, tabId: string, guard: TabGuard): () => void {
	// A guard that is added twice is there twice.
	const entry: TabGuard = () => guard();
	guards[kind].set(tabId, [...(guards[kind].get(tabId) ?? []), entry]);
	return () => {
		const rest = guards[kind].get(tabId)?.filter(other => other !== entry);
		if (rest?.length) guards[kind].set(tabId, rest);
		else guards[kind].delete(tabId);
	};
}

const consents = (kind: GuardKind, tabId: string) => guards[kind].get(tabId)?.every(guard => guard() !== false) ?? true;

/** Whether the tab can go without a question. */
export const canCloseTab = ({ id }: { id: string }): boolean => consents('close', id);

/** Whether another workspace may take the tab's place. */
export const canReplaceTab = ({ id }: { id: string }): boolean => consents('replace', id) && consents('close', id);

export function clearTabGuards(tabId: string): void {
	guards.close.delete(tabId);
	guards.replace.delete(tabId);
}
