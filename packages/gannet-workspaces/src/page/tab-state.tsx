import { createContext, useContext, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { createStore } from 'redux';
import { addTabGuard, type TabGuard } from './tab-guards';

const prefix = 'gannet-workspaces/workspace-tab-state-provider';

type TabStateAction =
	| { type: `${typeof prefix}/SET_STATE`; tabId: string; stateId: string; value: unknown }
	| { type: `${typeof prefix}/CLEANUP_TAB_STATE`; tabId: string }
	| { type: `${typeof prefix}/RESET` };

/** By tab, then by the name that the feature has for it. */
type TabStates = Record<string, Record<string, unknown>>;

/** What components of a tab want to find again when the user comes back to it. */
const tabStates = createStore((states: TabStates = {}, action: TabStateAction): TabStates => {
	switch (action.type) {
		case `${prefix}/SET_STATE`:
			return { ...states, [action.tabId]: { ...states[action.tabId], [action.stateId]: action.value } };
		case `${prefix}/CLEANUP_TAB_STATE`: {
			const { [action.tabId]: _, ...rest } = states;
			return rest;
		}
		case `${prefix}/RESET`:
			return {};
		default:
			return states;
	}
});

export const cleanupTabState = (tabId: string) => tabStates.dispatch({ type: `${prefix}/CLEANUP_TAB_STATE`, tabId });
export const resetTabStates = () => tabStates.dispatch({ type: `${prefix}/RESET` });

export const TabIdContext = createContext<string | null>(null);

/** Tells everything inside which tab it is in. */
export function WorkspaceTabStateProvider({ id, children }: { id: string; children?: React.ReactNode }) {
	return <TabIdContext value={id}>{children}</TabIdContext>;
}

export function useWorkspaceTabId(): string {
	const tabId = useContext(TabIdContext);
	if (!tabId) throw new Error('A hook of workspace tabs is used outside the tree of a workspace tab');
	return tabId;
}

type SetValue<Value> = (next: Value | ((current: Value) => Value)) => void;

/** A state that is still there when the user leaves the tab and comes back, and goes when the tab is closed. */
export function useTabState<Value>(stateId: string, initialValue: Value | (() => Value)): [Value, SetValue<Value>] {
	const tabId = useWorkspaceTabId();
	const [{ getValue, setValue }] = useState(() => {
		const getValue = () => tabStates.getState()[tabId]?.[stateId] as Value;
		const setValue: SetValue<Value> = next => {
			const value = typeof next === 'function' ? (next as (current: Value) => Value)(getValue()) : next;
			tabStates.dispatch({ type: `${prefix}/SET_STATE`, tabId, stateId, value });
		};
		const isKnown = Object.hasOwn(tabStates.getState()[tabId] ?? {}, stateId);
		if (!isKnown) setValue(initialValue as Value);
		return { getValue, setValue };
	});
	return [useSyncExternalStore(tabStates.subscribe, getValue), setValue];
}

/** While the component is there, another workspace takes the tab's place only when the guard consents. */
export function useOnTabReplace(guard: TabGuard): void {
	const tabId = useWorkspaceTabId();
	const latest = useRef(guard);
	useEffect(() => {
		latest.current = guard;
	});
	useEffect(() => addTabGuard('replace', tabId, () => latest.current()), [tabId]);
}
