import { useTabState } from '@gannet/gannet-workspaces/page';
import { useLayoutEffect, useRef } from 'react';
import { useCrudState } from '../crud-context';

/** Finds the place in a list again when the user comes back to it. Other documents are read from the top. */
export function useScrollTop(view: 'list' | 'json') {
	const query = useCrudState(state => state.query);
	const page = useCrudState(state => state.page);
	const docsPerPage = useCrudState(state => state.docsPerPage);
	const shown = useRef({ query, page, docsPerPage });
	const [saved, save] = useTabState(`${view}-view-initial-scroll-top`, { ...shown.current, scrollTop: 0 });
	const scroller = useRef<HTMLDivElement>(null);

	useLayoutEffect(() => {
		const now = { query, page, docsPerPage };
		if (!isSameList(shown.current, now)) scroller.current?.scrollTo({ top: 0 });
		shown.current = now;
	}, [query, page, docsPerPage]);
	useLayoutEffect(() => () => save({ ...shown.current, scrollTop: scroller.current?.scrollTop ?? 0 }), [save]);
	return {
		initialScrollTop: isSameList(saved, { query, page, docsPerPage }) ? saved.scrollTop : 0,
		scrollableContainerRef: scroller,
	};
}

interface List {
	query: unknown;
	page: number;
	docsPerPage: number;
}

/** A larger page begins like the smaller one. */
const isSameList = (before: List, now: List) =>
	before.query === now.query && before.page === now.page && before.docsPerPage <= now.docsPerPage;
