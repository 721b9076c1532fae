import { createContext, useContext, useEffect, useRef } from 'react';

/**
 * Says what would be lost if a place ended now, in words that a question can go on with, such as 'the import of "cities.csv"';
 * false when there is nothing. The place is the id of a tab or of a connection; without one, the whole window is meant. What
 * belongs to a tab answers for its tab alone: whoever ends a connection asks its tabs, too.
 */
export type DescribeWork = (place?: string) => string | false;

const list = new Set<DescribeWork>();

/**
 * Puts what is typed and not saved, or what runs, on the list of what would be lost: the user is asked before a tab, a connection
 * or the window ends with it. Gives the function that takes it from the list.
 *
 *     addCleanup(protectWork(place => (place ?? tabId) === tabId && isRunning() && 'the running script'));
 */
export function protectWork(describe: DescribeWork): () => void {
	const entry: DescribeWork = place => describe(place); // the same function can be there twice
	list.add(entry);
	return () => void list.delete(entry);
}

/** Names what would be lost with a place, or with the whole window. */
export const findWork = (place?: string): string[] => [
	...new Set([...list].map(describe => describe(place)).filter(work => work !== false)),
];

/** The place that everything inside ends with: a tab. Outside of them it is the window. */
export const WorkPlace = createContext<string | undefined>(undefined);

/** Has the list name this work while the component is there, for the tab around it. */
export function useProtectedWork(describe: () => string | false): void {
	const ownPlace = useContext(WorkPlace);
	const latest = useRef(describe);
	useEffect(() => {
		latest.current = describe;
	});
	useEffect(() => protectWork(place => (place ?? ownPlace) === ownPlace && latest.current()), [ownPlace]);
}
