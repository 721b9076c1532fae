/*
 * Turns the figures in the crud state into a badge with the abbreviated count, which opens a
 * tooltip with the storage and average sizes. With the statistics preference off, or for a
 * read-only collection, only the word Documents is left.
 */
import { Badge, css, spacing, Tooltip } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { abbreviate, countUnits, sizeUnits } from '@gannet/gannet-utils';
import { useCrudState, useCrudStore } from './crud-context';

const titleStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const listStyle = css({ margin: 0, padding: 0, listStyle: 'none' });

/** The name of the sub-tab with the size of the collection. */
export function TabTitle() {
	const collectionStats = useCrudState(state => state.collectionStats);
	// A view has no size of its own.
	const { isReadonly } = useCrudStore().collection;
	// The hook stands first: behind `isReadonly` the short circuit could skip it, and hooks must
	// run in the same order on every render.
	const isShown = usePreference('enableDbAndCollStats') && !isReadonly;
	// Free space defaults to 0 because subtracting undefined would give NaN: 4096 stored with 1024
	// free shows 3072, without a free figure 4096.
	const { document_count, storage_size, free_storage_size = 0, avg_document_size } = collectionStats;
	const count = abbreviate(document_count, countUnits);
	return (
		<div className={titleStyle} data-testid="documents-tab-title">
			Documents
			{isShown && (
				<Tooltip trigger={<Badge data-testid="documents-count">{count}</Badge>}>
					<ul className={listStyle} data-testid="documents-figures">
						<li>Documents: {count}</li>
						<li>Storage Size: {abbreviate(storage_size && storage_size - free_storage_size, sizeUnits)}</li>
						<li>Avg. Size: {abbreviate(avg_document_size, sizeUnits)}</li>
					</ul>
				</Tooltip>
			)}
		</div>
	);
}
