/*
 * Draws the tab with the saved items: it fetches the list on mounting, then shows a grid of cards
 * or a hint that nothing is saved yet. Items pass through the search with its two filters, then
 * through sorting, and then to the grid. The conditions are kept in the state of the tab, while
 * the dialogs beside the grid are always mounted and open by the state of the store.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	css,
	EmptyContent,
	Icon,
	Link,
	NoSavedItemsIcon,
	Option,
	SearchInput,
	Select,
	type SortState,
	spacing,
	useKeptFocus,
	useSortControls,
	useSortedItems,
	VirtualGrid,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { useTabState } from '@gannet/gannet-workspaces/page';
import uniq from 'lodash/uniq';
import { useEffect, useMemo } from 'react';
import { createItemSearch } from '../search-saved-items';
import { fetchItems, type SavedItem } from '../state/saved-items';
import { myQueriesStore } from '../state/store';
import { EditItemModal } from './edit-item-modal';
import { NoActiveConnectionsModal, OpenItemModal, SelectConnectionModal } from './open-item-modals';
import { SavedItemCard } from './saved-item-card';

const tabStyle = css({ height: '100%' });

/** The saved queries and pipelines, and the dialogs to open and rename them. */
export function MyQueriesList() {
	// `loading` is true only before the first list. On a later mount the known items show at once,
	// until the fetch replaces them.
	const { loading, items } = myQueriesStore.useSelector(state => state.savedItems);
	const dispatch = myQueriesStore.useDispatch();
	useTrackOnChange(track => track('Screen', { name: 'my_queries' }), []);
	// `void` drops the promise, since React takes what an effect returns for its clean-up
	// function.
	useEffect(() => void dispatch(fetchItems()), [dispatch]);
	const keptFocus = useKeptFocus<HTMLDivElement>();
	return (
		<>
			<div {...keptFocus} className={tabStyle}>
				{!loading && (items.length > 0 ? <SavedItems items={items} /> : <NoSavedItems />)}
			</div>
			<EditItemModal />
			<NoActiveConnectionsModal />
			<SelectConnectionModal />
			<OpenItemModal />
		</>
	);
}

const NoSavedItems = () => (
	<EmptyContent
		icon={NoSavedItemsIcon}
		title="No saved queries yet."
		subTitle="Start saving your aggregations and find queries, you'll see them here."
		callToActionLink={
			<>
				Not sure where to start?
				<br />
				<Link href={makerPage('/docs/gannet/current/query/filter/')} hideExternalIcon>
					Visit our Docs →
				</Link>
			</>
		}
	/>
);

const NothingFound = () => (
	<EmptyContent
		icon={() => <Icon glyph="MagnifyingGlass" size={72} role="presentation" />}
		title="No results found."
		subTitle="We can't find any item matching your search."
	/>
);

const headerStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	justifyContent: 'space-between',
	gap: spacing[400],
	padding: spacing[400],
});
const conditionsStyle = css({ display: 'flex', flexWrap: 'wrap', flex: '1 1 auto', gap: spacing[200] });
const searchStyle = css({ flex: '1 1 160px', maxWidth: 320 });
const selectStyle = css({ width: 176 });

const rowHeight = 226;
const gap = spacing[400];
/**
 * The lower padding is the space between two rows. With border-box it counts as part of a row's
 * height instead of being added to it.
 */
const rowStyle = css({ columnGap: gap, padding: `0 ${gap}px ${gap}px`, boxSizing: 'border-box' });

const sortOptions = [
	{ name: 'name', label: 'Name' },
	{ name: 'lastModified', label: 'Last Modified' },
];

/** The name that the user has chosen among these, as long as it is there. */
function useChoice(stateId: string, names: string[]) {
	// The stored name is kept even while it isn't among `names`. If the last item of "crm" goes,
	// the choice reads as empty and all databases show; once such an item is back, "crm" is chosen
	// again.
	const [name, setName] = useTabState(stateId, '');
	// `names` has one entry per item, so duplicates are removed for the options.
	return [names.includes(name) ? name : '', setName, uniq(names)] as const;
}

function SavedItems({ items }: { items: readonly SavedItem[] }) {
	const track = useTelemetry();
	const [search, setSearch] = useTabState('search', '');
	const [database, setDatabase, databases] = useChoice(
		'database',
		items.map(item => item.database),
	);
	// Offers only the collections of the chosen database. With no database chosen, nothing matches
	// the empty name, and the select is disabled for want of options.
	const [collection, setCollection, collections] = useChoice(
		'collection',
		items.filter(item => item.database === database).map(item => item.collection),
	);
	// The search is prepared once per list, so that typing another letter only runs it again.
	const searchSavedItems = useMemo(() => createItemSearch(items), [items]);
	const found = useMemo(
		() => searchSavedItems({ search, database, collection }),
		[searchSavedItems, search, database, collection],
	);
	// Results of a search aren't sorted: they stand in the order of how well they match.
	const [sortControls, sortState] = useSortControls(sortOptions, {
		isDisabled: search !== '',
		choice: useTabState<SortState | undefined>('sort', undefined),
	});
	// Works on what the search and the filters left over, so the grid must take both its count and
	// its items from here.
	const shown = useSortedItems(found, sortState);
	// Depends on the two values and not on the object, so an equal sort state in a new object
	// doesn't count as a change.
	useTrackOnChange(
		track =>
			track('My Queries Sort', {
				sort_by: sortState.name,
				order: sortState.order === 1 ? 'ascending' : 'descending',
			}),
		[sortState.name, sortState.order],
	);
	// An empty name means that the choice was taken back, which isn't tracked. The collection is
	// cleared as well: otherwise "orders" of one database would stay chosen in another that
	// happens to have an "orders" too.
	const chooseDatabase = (name: string) => {
		if (name) track('My Queries Filter', { type: 'database' });
		setDatabase(name);
		setCollection('');
	};
	const chooseCollection = (name: string) => {
		if (name) track('My Queries Filter', { type: 'collection' });
		setCollection(name);
	};

	// A search is tracked when the field loses the focus with text in it, so a typed word counts
	// once and not letter by letter.
	const header = (
		<div className={headerStyle}>
			<div className={conditionsStyle}>
				<SearchInput
					aria-label="Search saved queries"
					placeholder="Search"
					className={searchStyle}
					value={search}
					onChange={({ target }) => setSearch(target.value)}
					onBlur={() => search && track('My Queries Search')}
				/>
				<NameSelect label="Database" all="All databases" names={databases} value={database} onChange={chooseDatabase} />
				<NameSelect
					label="Collection"
					all="All collections"
					names={collections}
					value={collection}
					onChange={chooseCollection}
				/>
			</div>
			{sortControls}
		</div>
	);
	// Keys are the ids of the items and not their positions, so an item keeps its key when sorting
	// or searching moves it.
	return (
		<WorkspaceContainer toolbar={header}>
			{topRef => (
				<VirtualGrid
					aria-label="Saved queries and aggregations"
					itemMinWidth={256 + gap}
					itemHeight={rowHeight}
					itemsCount={shown.length}
					renderHeader={() => <div ref={topRef} />}
					renderEmptyList={NothingFound}
					renderItem={({ index, ...cell }) => <SavedItemCard item={shown[index]} {...cell} />}
					itemKey={index => shown[index].id}
					classNames={{ row: rowStyle }}
					resetActiveItemOnBlur={false}
				/>
			)}
		</WorkspaceContainer>
	);
}

interface NameSelectProps {
	label: string;
	/** What it shows while nothing is chosen. */
	all: string;
	names: readonly string[];
	/**
	 * One of `names`, or empty while nothing is chosen.
	 */
	value: string;
	onChange: (name: string) => void;
}

/**
 * `choice` hands `value` and `onChange` on to the select. Names serve as keys, so they must be
 * unique, as those from `useChoice` are.
 */
const NameSelect = ({ label, all, names, ...choice }: NameSelectProps) => (
	<Select {...choice} aria-label={label} placeholder={all} disabled={names.length === 0} className={selectStyle}>
		{names.map(name => (
			<Option key={name} value={name}>
				{name}
			</Option>
		))}
	</Select>
);
