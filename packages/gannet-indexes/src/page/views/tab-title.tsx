/*
 * Renders the sub-tab's title and, where statistics are enabled and the namespace isn't a readonly
 * view, a badge with the index count whose tooltip adds total and average size.
 */
import { Badge, css, spacing, Tooltip } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { abbreviate, countUnits, sizeUnits } from '@gannet/gannet-utils';
import { indexesStore } from '../state/store';

const titleStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const listStyle = css({ margin: 0, padding: 0, listStyle: 'none' });

/** The name of the sub-tab with the number of indexes. */
export function TabTitle() {
	const { index_count, index_size } = indexesStore.useSelector(state => state.collectionStats);
	const isReadonlyView = indexesStore.useSelector(state => state.isReadonlyView);
	// The hook stands first in the condition so that it runs at each render; behind `&&` it could
	// be skipped.
	const isShown = usePreference('enableDbAndCollStats') && !isReadonlyView;
	const count = abbreviate(index_count, countUnits);
	// With 4 indexes of 4096 bytes in total this gives 1024. For a count of 0 the division gives
	// no usable number, so the tooltip puts in 0 instead.
	const averageSize = index_count === undefined || index_size === undefined ? undefined : index_size / index_count;
	return (
		<div className={titleStyle} data-testid="indexes-tab-title">
			Indexes
			{isShown && (
				<Tooltip trigger={<Badge data-testid="indexes-count">{count}</Badge>}>
					<ul className={listStyle} data-testid="indexes-figures">
						<li>Indexes: {count}</li>
						<li>Total Size: {abbreviate(index_size, sizeUnits)}</li>
						<li>Avg. Size: {abbreviate(index_count === 0 ? 0 : averageSize, sizeUnits)}</li>
					</ul>
				</Tooltip>
			)}
		</div>
	);
}
