import { createContext, useContext, useEffect, useRef } from 'react';

/**
 * Says what would be lost if a place ended now, in words that a question can go on with, such as 'the import of "cities.csv"';
 * false when there is nothing. The place is the id of a tab or of a connection; without one, the whole window is meant. What
 * belongs to a tab answers for its tab alone: whoever ends a connection asks its tabs, too.
 */
type DescribeWork = (place?: string) => string | false;

const list = new Set<DescribeWork>();

/**
 * Puts what is typed and not saved, or what runs, on the list of what would be lost: the user is asked before a tab, a connection
 * or the window ends with it. Work that belongs to one place can name that, and is then asked only for it and for the window.
 * Gives the function that takes it from the list.
 *
 *     addCleanup(protectWork(() => isRunning() && 'the running script', tabId));
 */
export function protectWork(describe: DescribeWork, ownPlace?: string): () => void {
	const entry: DescribeWork = place => (ownPlace === undefined || (place ?? ownPlace) === ownPlace) && describe(place);
	list.add(entry);
	return () => void list.delete(entry);
}

/** Names what would be lost with a place, or with the whole window. */
export const findWork = (place?: string): string[] => [
	...new Set([...list].map(describe => describe(place)).filter(work => work !== false)),
];

/** What is typed in a dialog. A store that keeps it while another tab is shown names it in the same words, so it is told once. */
export const describeDialog = (title: string): string => `what you have written in "${title}"`;

/** The id of the tab around, which everything inside ends with. Outside of tabs there is only the window. */
export const WorkPlace = createContext('');

/** Has the list name this work while the component is there, for the tab around it. */
export function useProtectedWork(describe: () => string | false): void {
	const ownPlace = useContext(WorkPlace);
	const latest = useRef(describe);
	useEffect(() => {
		latest.current = describe;
	});
	useEffect(() => protectWork(() => latest.current(), ownPlace), [ownPlace]);
}
