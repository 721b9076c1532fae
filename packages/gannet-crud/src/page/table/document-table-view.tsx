/*
 * Shows a page's documents in a DocumentGrid, with a path of links above it. Documents, place and
 * start come from the store's state and reach the grid through effects; a link calls pathChanged,
 * and the new place comes back the same way. The grid and DrawnPortals share one Portals object,
 * through which the grid's React content is rendered inside this tree.
 */
import { css, Icon, Link, spacing, useDarkMode } from '@gannet/gannet-components/page';
import { Namespace } from '@gannet/veltodb-ns';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { DocumentsProps } from '../content/virtualized-documents';
import { useCrudActions, useCrudState, useCrudStore } from '../crud-context';
import { DocumentGrid } from './document-grid';
import { DrawnPortals, Portals } from './portals';

const tableStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[200],
	boxSizing: 'border-box',
	height: '100%',
	padding: `0 ${spacing[400]}px ${spacing[400]}px`,
});
const gridStyle = css({ flex: 1, minHeight: 0 });
const trailStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200] });
const stepStyle = css({
	padding: 0,
	border: 'none',
	background: 'none',
	'& > span': { display: 'flex', alignItems: 'center', gap: spacing[100] },
});

/** The page's documents as rows of a table, or what a path leads to in them. */
export function DocumentTableView({ isEditable, isTimeSeries, namespace, topRef }: DocumentsProps) {
	const store = useCrudStore();
	const docs = useCrudState(state => state.docs);
	const place = useCrudState(state => state.table);
	const start = useCrudState(state => state.start);
	const theme = useDarkMode() ? 'dark' : 'light';
	const canEdit = isEditable && !isTimeSeries;
	const [portals] = useState(() => new Portals());
	const parent = useRef<HTMLDivElement>(null);
	const grid = useRef<DocumentGrid>(null);

	// Layout effects run before the plain effects below, so a new grid is already in the ref when
	// they call it. A change of theme destroys the grid and makes another; canEdit is left out of
	// the list because setEditable passes it to the existing grid.
	useLayoutEffect(() => {
		const created = new DocumentGrid(parent.current as HTMLElement, { store, portals, isEditable: canEdit, theme });
		grid.current = created;
		return () => created.destroy();
	}, [store, portals, theme]);
	// The theme is listed although show doesn't take it: the grid made for a new theme hasn't been
	// given the documents yet.
	useEffect(() => grid.current?.show(docs, place, start), [docs, place, start, theme]);
	useEffect(() => grid.current?.setEditable(canEdit), [canEdit]);

	return (
		<div className={tableStyle} data-testid="document-table-view">
			<div ref={topRef} />
			<TablePath collection={new Namespace(namespace).collection} />
			<div ref={parent} className={gridStyle} />
			<DrawnPortals portals={portals} />
		</div>
	);
}

/** The way back to the top of the documents. */
function TablePath({ collection }: { collection: string }) {
	const { pathChanged } = useCrudActions();
	// Both lists run in step: types[index] belongs to the value that path[0] to path[index] lead
	// to. For the path ['tags', 2] the links read tags and tags.2, and a click on the first cuts
	// both lists to one entry.
	const { path, types } = useCrudState(state => state.table);
	/** A position says little without the name of its list. */
	const nameStep = (index: number) =>
		typeof path[index] === 'number' && index > 0 ? `${path[index - 1]}.${path[index]}` : path[index];
	return (
		<nav className={trailStyle} aria-label="Path in the documents" data-testid="table-view-path">
			<Link as="button" type="button" hideExternalIcon className={stepStyle} onClick={() => pathChanged([], [])}>
				<Icon glyph="Home" role="presentation" />
				{collection}
			</Link>
			{types.map((type, index) => (
				<Link
					key={index}
					as="button"
					type="button"
					hideExternalIcon
					className={stepStyle}
					aria-current={index === types.length - 1 ? 'location' : undefined}
					onClick={() => pathChanged(path.slice(0, index + 1), types.slice(0, index + 1))}
				>
					{nameStep(index)} {type === 'Array' ? '[ ]' : '{ }'}
				</Link>
			))}
		</nav>
	);
}
