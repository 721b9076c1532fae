import { findWork } from '@gannet/gannet-components/page';

/** Refuses by returning false; anything else is consent. */
export type TabGuard = () => unknown;

/** By tab: who is asked before another workspace takes the tab's place. */
const guards = new Map<string, TabGuard[]>();

/** Gives the function that removes the guard again. */
export function addTabGuard(tabId: string, guard: TabGuard): () => void {
	// A guard that is added twice is there twice.
	const entry: TabGuard = () => guard();
	guards.set(tabId, [...(guards.get(tabId) ?? []), entry]);
	return () => {
		const rest = guards.get(tabId)?.filter(other => other !== entry);
		if (rest?.length) guards.set(tabId, rest);
		else guards.delete(tabId);
	};
}

/** Whether nothing would be lost with the tab. */
export const canCloseTab = ({ id }: { id: string }): boolean => findWork(id).length === 0;

/** Whether another workspace may take the tab's place. */
export const canReplaceTab = (tab: { id: string }): boolean =>
	canCloseTab(tab) && (guards.get(tab.id)?.every(guard => guard() !== false) ?? true);

export const clearTabGuards = (tabId: string) => void guards.delete(tabId);
