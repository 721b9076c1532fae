import type { NamespaceMemory } from '@gannet/gannet-app-stores/page';
import { WorkPlace } from '@gannet/gannet-components/page';
import { Emitter } from '@gannet/gannet-utils';
import {
	type ReactNode,
	type RefCallback,
	useCallback,
	useContext,
	useEffect,
	useRef,
	useState,
	useSyncExternalStore,
} from 'react';
import { addTabGuard, type TabGuard } from './tab-guards';

/** What components of a tab want to find again when the user comes back to it; each value has its event. */
class TabState extends Emitter {
	readonly values = new Map<string, unknown>();
}

const states = new Map<string, TabState>();

function getTabState(tabId: string): TabState {
	const state = states.get(tabId) ?? new TabState();
	states.set(tabId, state);
	return state;
}

/** Holds what is found in the tab's lists, until the tab is closed. */
export function getNamespaceMemory(tabId: string): NamespaceMemory {
	const { values } = getTabState(tabId);
	if (!values.has('namespaceMemory')) values.set('namespaceMemory', {});
	return values.get('namespaceMemory') as NamespaceMemory;
}

/** Components that are still on the screen keep what they have until they leave it. */
export const cleanupTabState = (tabId: string) => void states.delete(tabId);

/** Tells everything inside which tab it is in. */
export function WorkspaceTabStateProvider({ id, children }: { id: string; children?: ReactNode }) {
	return <WorkPlace value={id}>{children}</WorkPlace>;
}

export function useWorkspaceTabId(): string {
	const tabId = useContext(WorkPlace);
	if (!tabId) throw new Error('A hook of workspace tabs is used outside the tree of a workspace tab');
	return tabId;
}

type SetValue<Value> = (next: Value | ((current: Value) => Value)) => void;

/** A state that is still there when the user leaves the tab and comes back, and goes when the tab is closed. */
export function useTabState<Value>(stateId: string, initialValue: Value | (() => Value)): [Value, SetValue<Value>] {
	const tabId = useWorkspaceTabId();
	const [{ subscribe, getValue, setValue }] = useState(() => {
		const state = getTabState(tabId);
		if (!state.values.has(stateId)) {
			state.values.set(stateId, typeof initialValue === 'function' ? (initialValue as () => Value)() : initialValue);
		}
		const getValue = () => state.values.get(stateId) as Value;
		const setValue: SetValue<Value> = next => {
			state.values.set(stateId, typeof next === 'function' ? (next as (current: Value) => Value)(getValue()) : next);
			state.emit(stateId);
		};
		const subscribe = (listener: () => void) => {
			state.on(stateId, listener);
			return () => state.removeListener(stateId, listener);
		};
		return { subscribe, getValue, setValue };
	});
	return [useSyncExternalStore(subscribe, getValue), setValue];
}

/** Which item of a list begins at or above the upper edge of what scrolls, and how many pixels below that edge. */
export interface ScrollPlace {
	item: string | undefined;
	top: number;
}

/**
 * Gives the reference for what scrolls: a user who comes back to the tab finds the same item in the same place. Items are
 * told apart by `data-place`. They may grow or come a little later, so they are kept in place until the user does something.
 */
export function useTabScroll(stateId: string): RefCallback<HTMLElement> {
	const tabId = useWorkspaceTabId();
	return useCallback(
		scroller => {
			if (!scroller) return;
			const { values } = getTabState(tabId);
			const getItems = () => [...scroller.querySelectorAll<HTMLElement>('[data-place]')];
			const getTop = (item: Element) => item.getBoundingClientRect().top - scroller.getBoundingClientRect().top;

			const place = values.get(stateId) as ScrollPlace | undefined;
			let isPlaced = !place;
			const observer = new ResizeObserver(() => {
				const item = getItems().find(({ dataset }) => dataset.place === place?.item);
				if (!place || !item) return;
				scroller.scrollTop += getTop(item) - place.top;
				isPlaced = true;
			});
			const list = getItems().at(-1)?.parentElement;
			if (place && list) observer.observe(list);

			const listening = new AbortController();
			for (const type of ['keydown', 'pointerdown', 'wheel'])
				window.addEventListener(type, () => observer.disconnect(), { capture: true, signal: listening.signal });
			return () => {
				listening.abort();
				observer.disconnect();
				// The old place stays when the user passes by, as with Ctrl+Tab, before its item has come.
				if (!isPlaced && scroller.scrollTop === 0) return;
				const item = getItems().findLast(item => getTop(item) <= 0);
				values.set(stateId, item && { item: item.dataset.place, top: getTop(item) });
			};
		},
		[tabId, stateId],
	);
}

/** While the component is there, another workspace takes the tab's place only when the guard consents. */
export function useOnTabReplace(guard: TabGuard): void {
	const tabId = useWorkspaceTabId();
	const latest = useRef(guard);
	useEffect(() => {
		latest.current = guard;
	});
	useEffect(() => addTabGuard(tabId, () => latest.current()), [tabId]);
}
