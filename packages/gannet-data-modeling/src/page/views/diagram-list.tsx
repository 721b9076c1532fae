/*
 * Shows the stored diagrams as a grid of cards that can be searched and sorted, or the welcome
 * view when there are none. The stored items pass through the filter first and the sorting second,
 * and the grid then reads the result by index. The search text and the sort choice are kept in the
 * tab's state, not in the store.
 */
import { type DataModelDescription, getDatabases } from '@gannet/data-model-log';
import {
	Button,
	css,
	EmptyContent,
	Icon,
	SearchInput,
	type SortState,
	Subtitle,
	spacing,
	useSortControls,
	useSortedItems,
	VirtualGrid,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { useTabState } from '@gannet/gannet-workspaces/page';
import { useMemo } from 'react';
import { dataModelingStore } from '../state/store';
import { useDataModelStorageState } from '../storage';
import { DiagramCard } from './diagram-card';
import { ImportButton } from './import-button';
import { filterByPattern } from './pattern';
import { Welcome } from './welcome';

const sortOptions = [
	{ name: 'name', label: 'Name' },
	{ name: 'updatedAt', label: 'Last Modified' },
];

/**
 * The grid is told only one height per item, so the space between rows has to be part of it: 188
 * for the card and 16 for the gap make 204.
 */
const gap = 16;
const cardHeight = 188;
const toolbarStyle = css({ display: 'grid', gap: spacing[400], padding: spacing[400] });
const rowStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200] });
const titleStyle = css({ margin: 0, marginRight: 'auto' });
const searchStyle = css({ flex: '1 1 200px', maxWidth: 400, marginRight: 'auto' });
/**
 * The bottom padding is the gap between rows. As the box includes its padding, a row of 204 leaves
 * 188 for the card.
 */
const gridRowStyle = css({ columnGap: gap, boxSizing: 'border-box', padding: `0 ${spacing[400]}px ${gap}px` });

/** The stored diagrams, or what they are good for while there are none. */
export function DiagramList() {
	const { status, items } = useDataModelStorageState();
	// Nothing is shown until the storage has been read, since an empty list would bring up the
	// welcome view for a moment even for users with diagrams.
	if (status === 'INITIAL' || status === 'LOADING') return null;
	return items.length > 0 ? <DiagramGrid diagrams={items} /> : <Welcome />;
}

function DiagramGrid({ diagrams }: { diagrams: readonly DataModelDescription[] }) {
	const dispatch = dataModelingStore.useDispatch();
	const [search, setSearch] = useTabState('search', '');
	const [sortControls, sortState] = useSortControls(sortOptions, {
		choice: useTabState<SortState | undefined>('sort', undefined),
	});
	// A diagram matches by its name or by its databases, which are joined into one text such as
	// "sales, hr". The search is a regular expression without regard to case, and an incomplete
	// one such as "(" leaves all diagrams in place.
	const found = useMemo(
		() => filterByPattern(diagrams, search, ({ name, edits }) => [name, getDatabases(edits).join(', ')]),
		[diagrams, search],
	);
	// The count, the cards and the keys of the grid must all come from this one array, as an index
	// means nothing in `found` or `diagrams`.
	const shown = useSortedItems(found, sortState);
	const toolbar = (
		<div className={toolbarStyle}>
			<div className={rowStyle}>
				<Subtitle as="h2" className={titleStyle}>
					Open an existing diagram:
				</Subtitle>
				<ImportButton size="small" leftGlyph={<Icon glyph="Import" />} />
				<Button
					size="small"
					variant="primary"
					leftGlyph={<Icon glyph="Plus" />}
					onClick={() => dispatch({ type: 'data-modeling/generate-diagram-wizard/CREATE_NEW_DIAGRAM' })}
				>
					Generate new diagram
				</Button>
			</div>
			<div className={rowStyle}>
				<SearchInput
					aria-label="Search diagrams"
					placeholder="Search"
					value={search}
					onChange={event => setSearch(event.currentTarget.value)}
					className={searchStyle}
				/>
				{sortControls}
			</div>
		</div>
	);
	return (
		<WorkspaceContainer toolbar={toolbar}>
			{topRef => (
				<VirtualGrid
					itemMinWidth={256}
					itemHeight={cardHeight + gap}
					itemsCount={shown.length}
					renderHeader={() => <div ref={topRef} />}
					renderItem={({ index, ...cell }) => <DiagramCard {...cell} diagram={shown[index]} />}
					renderEmptyList={() => (
						<EmptyContent title="No results found." subTitle="We can't find any diagram matching your search." />
					)}
					itemKey={index => shown[index].id}
					classNames={{ row: gridRowStyle }}
					resetActiveItemOnBlur={false}
					data-testid="saved-diagrams"
				/>
			)}
		</WorkspaceContainer>
	);
}
