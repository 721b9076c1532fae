/*
 * Lays out the sub-tab: a toolbar, below it the list of regular or search indexes that `indexView`
 * selects, and beside them the dialogs. The dialogs are mounted whichever list is shown. A
 * read-only view gets neither banner nor list.
 */
import { css, usePersistedState, VisuallyHidden, WorkspaceContainer } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useId } from 'react';
import { indexesStore } from '../state/store';
import { CreateIndexDialog } from './create-index/create-index-dialog';
import { RegularIndexList } from './regular-index-list';
import { SearchBanner } from './search-banner';
import { CreateSearchIndexDialog, UpdateSearchIndexDialog } from './search-index-dialogs';
import { SearchIndexList } from './search-index-list';
import { IndexesToolbar } from './toolbar';

/** The banner about schemas has the same key: who has closed one has closed both. */
const dismissedKey = 'veltodb_gannet_dismissedSearchIndexesBanner';

/**
 * Without `minWidth: 0` a flex item doesn't get narrower than its content, so a wide table would
 * stretch the frame.
 */
const frameStyle = css({ flex: 1, minWidth: 0 });

/** The whole sub-tab. */
export function Indexes() {
	const view = indexesStore.useSelector(state => state.indexView);
	const isReadonlyView = indexesStore.useSelector(state => state.isReadonlyView);
	const hasSearchIndexes = usePreference('enableSkyloftSearchIndexes');
	// Matters only while the preference for search indexes is off: false lets the banner appear,
	// true removes it and passes `hasSearchLink` to the toolbar instead.
	const [isDismissed, setIsDismissed] = usePersistedState(dismissedKey, false);
	const listId = useId();
	return (
		<div className={frameStyle} data-testid="indexes">
			<WorkspaceContainer toolbar={<IndexesToolbar listId={listId} hasSearchLink={!hasSearchIndexes && isDismissed} />}>
				{!isReadonlyView && (
					<>
						{!hasSearchIndexes && !isDismissed && <SearchBanner onClose={() => setIsDismissed(true)} />}
						<div id={listId}>{view === 'regular-indexes' ? <RegularIndexList /> : <SearchIndexList />}</div>
					</>
				)}
			</WorkspaceContainer>
			<Status />
			<CreateSearchIndexDialog />
			<UpdateSearchIndexDialog />
			<CreateIndexDialog />
		</div>
	);
}

/** Tells of a new index to those who don't see it in the list. */
function Status() {
	// The element stays mounted while this is empty, because screen readers announce changes in a
	// status region that is already there.
	const created = indexesStore.useSelector(state => state.regularIndexes.created);
	return <VisuallyHidden role="status">{created && `Index ${created} has been created.`}</VisuallyHidden>;
}
