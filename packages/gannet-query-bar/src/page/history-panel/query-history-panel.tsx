/*
 * Shows the recent or the favourite queries of the current namespace as a list of cards, or a hint
 * when the chosen list is empty. The queries come from the store, where the history's thunks put
 * them, so the panel follows each reload without loading anything itself. Which list is shown is
 * local state, changed by the control in the header or by saving a recent query as a favourite.
 */
import {
	css,
	Icon,
	NoSavedItemsIcon,
	SegmentedControl,
	SegmentedControlOption,
	Subtitle,
	spacing,
} from '@gannet/gannet-components/page';
import { useConnectionInfoRef } from '@gannet/gannet-connections/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { useId, useState } from 'react';
import { queryBarStore } from '../store';
import { FavoriteCard, RecentCard } from './query-cards';

/**
 * The height is limited here while only the list has overflow, so a long history scrolls beneath a
 * header that stays in view.
 */
const panelStyle = css({ display: 'flex', flexDirection: 'column', width: 500, maxHeight: '60vh' });
const headerStyle = css({
	display: 'grid',
	gap: spacing[300],
	justifyItems: 'start',
	padding: `${spacing[400]}px ${spacing[1200]}px ${spacing[300]}px ${spacing[400]}px`,
});
/**
 * A long namespace is cut to one line with an ellipsis; the title attribute of the heading still
 * gives it in full.
 */
const titleStyle = css({
	maxWidth: '100%',
	overflow: 'hidden',
	textOverflow: 'ellipsis',
	whiteSpace: 'nowrap',
});
const listStyle = css({
	display: 'grid',
	gap: spacing[300],
	margin: 0,
	padding: `${spacing[100]}px ${spacing[400]}px ${spacing[400]}px`,
	overflow: 'auto',
	listStyle: 'none',
});
const emptyStyle = css({
	display: 'grid',
	gap: spacing[400],
	justifyItems: 'center',
	padding: `${spacing[600]}px ${spacing[400]}px ${spacing[1000]}px`,
});

type List = 'recent' | 'favorite';

/** The earlier queries of the collection. */
export function QueryHistoryPanel({ onClose }: { onClose: () => void }) {
	const namespace = queryBarStore.useSelector(state => state.namespace);
	const recentQueries = queryBarStore.useSelector(state => state.recentQueries);
	const favoriteQueries = queryBarStore.useSelector(state => state.favoriteQueries);
	const connection = useConnectionInfoRef();
	// Both the list and the hint for an empty one carry this id, so the control refers to an
	// existing element either way.
	const listId = useId();
	const [list, setList] = useState<List>('recent');
	useTrackOnChange(
		track => track(`Query History ${list === 'recent' ? 'Recent' : 'Favorites'}`, {}, connection.current),
		[list],
	);
	// Saving moves a query from the recent ones to the favourites, so onSaved switches the list to
	// where it is to be found. The keys are the ids of the queries: a reload with new objects
	// keeps the cards, and with them the focus of a name being typed.
	const cards =
		list === 'recent'
			? recentQueries.map(query => (
					<RecentCard key={query._id} query={query} onClose={onClose} onSaved={() => setList('favorite')} />
				))
			: favoriteQueries.map(query => <FavoriteCard key={query._id} query={query} onClose={onClose} />);
	return (
		<div className={panelStyle} data-testid="query-history">
			<div className={headerStyle}>
				<Subtitle as="h2" className={titleStyle} title={namespace}>
					Queries in {namespace}
				</Subtitle>
				<SegmentedControl
					size="small"
					aria-label="Shown queries"
					aria-controls={listId}
					value={list}
					onChange={value => setList(value as List)}
				>
					<SegmentedControlOption value="recent" glyph={<Icon glyph="Clock" />}>
						Recents
					</SegmentedControlOption>
					<SegmentedControlOption value="favorite" glyph={<Icon glyph="Favorite" />}>
						Favorites
					</SegmentedControlOption>
				</SegmentedControl>
			</div>
			{cards.length > 0 ? (
				<ul id={listId} className={listStyle}>
					{cards}
				</ul>
			) : (
				<div id={listId} className={emptyStyle}>
					<NoSavedItemsIcon />
					Your {list} queries will appear here.
				</div>
			)}
		</div>
	);
}
