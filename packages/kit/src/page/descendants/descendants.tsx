import isEqual from 'lodash/isEqual';
import {
	type Context,
	createContext,
	type ReactNode,
	type Ref,
	type RefObject,
	useCallback,
	useContext,
	useLayoutEffect,
	useMemo,
	useState,
} from 'react';
import { useOwnOrForwardedRef } from '../foundation/ref-hooks';
import { useStateWithGetter } from '../foundation/value-hooks';

type ReportedProps = Record<string, unknown>;

export interface DescendantEntry {
	ref: RefObject<HTMLElement | null>;
	/** The element at registration, by which the entries are ordered. */
	element: HTMLElement;
	id: string;
	/** What the item reported last. */
	props?: ReportedProps;
	/** Position in the list. */
	index: number;
}

type Action =
	| { type: 'register'; id: string; ref: RefObject<HTMLElement | null> }
	| { type: 'update'; id: string; props?: ReportedProps }
	| { type: 'remove'; id: string };

interface Registry {
	descendants: DescendantEntry[];
	dispatch: (action: Action) => void;
}

/** A registry for one kind of item. Items outside any provider work and are registered nowhere. */
export function makeDescendantsContext(displayName = 'DescendantsContext'): Context<Registry> {
	const context = createContext<Registry>({ descendants: [], dispatch() {} });
	context.displayName = displayName;
	return context;
}

const renumber = (list: DescendantEntry[]) => list.map((entry, index) => ({ ...entry, index }));

/** Walks from the end: items usually mount in document order. */
function insertionPosition(list: DescendantEntry[], element: HTMLElement): number {
	return (
		list.findLastIndex(entry => element.compareDocumentPosition(entry.element) & Node.DOCUMENT_POSITION_PRECEDING) + 1
	);
}

function reduce(list: DescendantEntry[], action: Action): DescendantEntry[] {
	const known = descendantById(action.id, list);
	switch (action.type) {
		case 'register': {
			const element = action.ref.current;
			if (!element || known) return list;
			const index = insertionPosition(list, element);
			return renumber(list.toSpliced(index, 0, { ref: action.ref, element, id: action.id, index }));
		}
		case 'update':
			// Properties change in place: items report at every render, and that must not render everybody again.
			if (known && action.props && !isEqual(known.props, action.props)) known.props = action.props;
			return list;
		case 'remove':
			return known ? renumber(list.filter(entry => entry !== known)) : list;
		default:
			return list;
	}
}

export function DescendantsRegistryProvider({
	context: Context,
	descendants,
	dispatch,
	children,
}: Registry & { context: Context<Registry>; children?: ReactNode }) {
	const value = useMemo(() => ({ descendants, dispatch }), [descendants, dispatch]);
	return <Context value={value}>{children}</Context>;
}

/** For the owner: the items mounted below its `Provider`, in document order. */
export function useDescendantsRegistry(context: Context<Registry>) {
	const [descendants, setDescendants, getDescendants] = useStateWithGetter<DescendantEntry[]>([]);
	// Several items register in one commit: each action applies to the latest list, not to the rendered one.
	const dispatch = useCallback(
		(action: Action) => setDescendants(reduce(getDescendants(), action)),
		[setDescendants, getDescendants],
	);
	const Provider = useCallback(
		({ children }: { children?: ReactNode }) => (
			<DescendantsRegistryProvider context={context} descendants={getDescendants()} dispatch={dispatch}>
				{children}
			</DescendantsRegistryProvider>
		),
		[context, dispatch, getDescendants],
	);
	return { descendants, dispatch, getDescendants, Provider };
}

const makeId = () => `_${Math.random().toString(36).slice(2, 11)}`;

/** For an item: registers it while it is mounted in the page. The returned ref has to reach its element. */
export function useRegisteredDescendant<T extends HTMLElement = HTMLElement>(
	context: Context<Registry>,
	forwardedRef?: Ref<T>,
	props?: ReportedProps,
): { ref: RefObject<T | null>; index: number; id: string } {
	const ref = useOwnOrForwardedRef(forwardedRef);
	const [id] = useState(makeId);
	const { descendants, dispatch } = useContext(context);

	useLayoutEffect(() => {
		if (document.contains(ref.current)) dispatch({ type: 'register', id, ref });
		return () => dispatch({ type: 'remove', id });
	}, [dispatch, id, ref]);
	useLayoutEffect(() => dispatch({ type: 'update', id, props }), [dispatch, id, props]);

	const ownIndex = props?.index as number | undefined;
	return { ref, id, index: ownIndex ?? descendantIndexOf(descendants, id) };
}

export const useDescendantsList = (context: Context<Registry>) => ({ descendants: useContext(context).descendants });

export const descendantById = (id: string, list: DescendantEntry[]): DescendantEntry | undefined =>
	list.find(entry => entry.id === id);

export const descendantAtIndex = (index: number, list: DescendantEntry[]): DescendantEntry | undefined => list[index];

/** -1 when it isn't there. */
export const descendantIndexOf = (list: DescendantEntry[], id: string): number =>
	list.findIndex(entry => entry.id === id);
