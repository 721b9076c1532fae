import type { StateStore } from '@gannet/gannet-app-registry/page';
import { createContext, useContext, useSyncExternalStore } from 'react';
import type { Performance, PerformanceServices } from '../core/performance';

/** What the tab has for its page. */
export const ServicesContext = createContext<PerformanceServices | null>(null);

export const PerformanceContext = createContext<Performance | null>(null);

export function usePerformance(): Performance {
	const performance = useContext(PerformanceContext);
	if (!performance) throw new Error('The views of the Performance tab are used outside of its page');
	return performance;
}

export const useStoreState = <State extends object>(store: StateStore<State>): State =>
	useSyncExternalStore(store.listen, () => store.state);
