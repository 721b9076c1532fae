/*
 * Carries the tab's services and the page's stores down to the views through two contexts, both
 * null without a provider.
 */
import { createContext, useContext } from 'react';
import type { Performance, PerformanceServices } from '../core/performance';

/** What the tab has for its page. */
export const ServicesContext = createContext<PerformanceServices | null>(null);

export const PerformanceContext = createContext<Performance | null>(null);

/**
 * Throws rather than returning null, so callers need no check.
 */
export function usePerformance(): Performance {
	const performance = useContext(PerformanceContext);
	if (!performance) throw new Error('The views of the Performance tab are used outside of its page');
	return performance;
}
