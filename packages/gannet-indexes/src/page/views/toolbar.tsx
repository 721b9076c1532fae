/*
 * Renders the row of controls above the index list: creating, refreshing, a hint about too many
 * indexes and the switch between regular and search indexes. The chosen view lives in the store
 * and decides whose status and error steer the toolbar. Write access, the obstacle to writing and
 * two preferences decide which controls appear. The controls act by dispatching, so their effects
 * come back through the selectors.
 */
import { useCanWrite, useWriteObstacle } from '@gannet/gannet-app-stores/page';
import {
	Button,
	css,
	DropdownMenuButton,
	Icon,
	PerformanceSignals,
	SegmentedControl,
	SegmentedControlOption,
	SignalPopover,
	SpinLoader,
	spacing,
	Tooltip,
	WarningSummary,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import { openCreateIndex } from '../state/create-index';
import { refreshView } from '../state/polling';
import { type IndexView, indexesStore } from '../state/store';
import { SearchLink } from './search-banner';

const toolbarStyle = css({ display: 'grid', gap: spacing[400], padding: spacing[400] });
const rowStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200] });
const viewStyle = css({ marginLeft: 'auto' });

/** So many indexes slow down every write. */
const manyIndexes = 10;

interface IndexesToolbarProps {
	/**
	 * The id of the element that shows the list; the view switch names it in `aria-controls`.
	 */
	listId: string;
	hasSearchLink: boolean;
}

/** Everything above the list. */
export function IndexesToolbar({ listId, hasSearchLink }: IndexesToolbarProps) {
	const dispatch = indexesStore.useDispatch();
	const view = indexesStore.useSelector(state => state.indexView);
	const isReadonlyView = indexesStore.useSelector(state => state.isReadonlyView);
	// The limit itself is still fine: 10 indexes give no hint, 11 do. Selecting the boolean
	// instead of the list spares renders while the answer stays the same.
	const hasManyIndexes = indexesStore.useSelector(({ regularIndexes }) => regularIndexes.indexes.length > manyIndexes);
	// Follows the view on screen, so an error in the search indexes doesn't take the create button
	// away from the regular ones.
	const { status, error } = indexesStore.useSelector(state =>
		view === 'regular-indexes' ? state.regularIndexes : state.searchIndexes,
	);
	const canWrite = useCanWrite();
	const obstacle = useWriteObstacle();
	const hasSearchIndexes = usePreference('enableSkyloftSearchIndexes');
	const areInsightsShown = usePreference('showInsights');
	// Returns after the hooks, not before them, since their order must not change between renders.
	// A readonly view gets the warning and none of the controls.
	if (isReadonlyView) {
		return (
			<div className={toolbarStyle} data-testid="indexes-toolbar">
				<WarningSummary warnings="Readonly views may not contain indexes." />
			</div>
		);
	}
	// While this holds, the button is disabled and shows a spinner, so a click can't ask for a
	// second refresh on top of the running one.
	const isRefreshing = status === 'FETCHING' || status === 'REFRESHING';
	return (
		<div className={toolbarStyle} data-testid="indexes-toolbar">
			<div className={rowStyle}>
				{(canWrite || obstacle) && error === null && (
					<CreateControl hasSearchIndexes={hasSearchIndexes} obstacle={obstacle} />
				)}
				<Button
					size="small"
					disabled={isRefreshing}
					leftGlyph={
						isRefreshing ? (
							<SpinLoader title="Refreshing Indexes" />
						) : (
							<Icon glyph="Refresh" role="presentation" title="Refresh Indexes" />
						)
					}
					onClick={() => void dispatch(refreshView())}
				>
					Refresh
				</Button>
				{hasSearchLink && <SearchLink>Manage your search indexes</SearchLink>}
				{areInsightsShown && error === null && view === 'regular-indexes' && hasManyIndexes && (
					<SignalPopover signals={PerformanceSignals.get('too-many-indexes')} />
				)}
				{hasSearchIndexes && <ViewControl listId={listId} />}
			</div>
		</div>
	);
}

/**
 * Offers a menu with both kinds of index when the preference is on and the deployment supports
 * search indexes, and otherwise a plain button for a regular one. The parent also renders it when
 * writing is impossible but an obstacle is known: it is then disabled and the tooltip gives the
 * obstacle as the reason.
 */
function CreateControl({ hasSearchIndexes, obstacle }: { hasSearchIndexes: boolean; obstacle: string | null }) {
	const dispatch = indexesStore.useDispatch();
	const isSearchSupported = indexesStore.useSelector(state => state.isSearchIndexesSupported);
	const createIndex = () => dispatch(openCreateIndex());
	// Opens the same dialog as the button in the empty list of search indexes.
	const createSearchIndex = () => dispatch({ type: 'gannet-indexes/search-indexes/create-search-index-opened' });
	// The trigger is a div around the button, because a disabled button fires no mouse events that
	// could open the tooltip.
	return (
		<Tooltip
			enabled={obstacle !== null}
			trigger={
				<div>
					{isSearchSupported && hasSearchIndexes ? (
						<DropdownMenuButton
							data-testid="create-index"
							buttonText="Create"
							hideOnNarrow={false}
							buttonProps={{ size: 'small', variant: 'primary', disabled: obstacle !== null }}
							actions={[
								{ action: 'create-index', label: 'Index' },
								{ action: 'create-search-index', label: 'Search Index' },
							]}
							onAction={action => (action === 'create-index' ? createIndex() : createSearchIndex())}
						/>
					) : (
						<Button size="small" variant="primary" disabled={obstacle !== null} onClick={createIndex}>
							Create Index
						</Button>
					)}
				</div>
			}
		>
			{obstacle}
		</Tooltip>
	);
}

/**
 * Switches between the two lists. Without support for search indexes the second option is
 * disabled, though the control itself stays usable, and the tooltip explains why.
 */
function ViewControl({ listId }: { listId: string }) {
	const dispatch = indexesStore.useDispatch();
	const view = indexesStore.useSelector(state => state.indexView);
	// Support and version are separate questions. A server at 6.0.7 or newer can still lack
	// support, and then the tooltip speaks of a failed fetch; at 6.0.6 it names the version
	// requirement instead.
	const isSupported = indexesStore.useSelector(state => state.isSearchIndexesSupported);
	const serverVersion = indexesStore.useSelector(state => state.serverVersion);
	return (
		<Tooltip
			enabled={!isSupported}
			trigger={
				<div className={viewStyle}>
					<SegmentedControl
						label="Viewing"
						aria-controls={listId}
						size="small"
						value={view}
						onChange={value =>
							dispatch({ type: 'gannet-indexes/index-list/index-view-changed', view: value as IndexView })
						}
					>
						<SegmentedControlOption value="regular-indexes">Indexes</SegmentedControlOption>
						<SegmentedControlOption value="search-indexes" disabled={!isSupported}>
							Search Indexes
						</SegmentedControlOption>
					</SegmentedControl>
				</div>
			}
		>
			{knowsSearch(serverVersion) ? (
				'Unable to fetch search indexes. This can occur when your cluster does not support search indexes or the request to list search indexes failed.'
			) : (
				<>
					<p>
						Skyloft Search index management in Gannet is only available for Skyloft local deployments and clusters
						running VeltoDB 6.0.7 or newer.
					</p>
					<p>
						For clusters running an earlier version of VeltoDB, you can manage your Skyloft Search indexes from the
						Skyloft web UI, with the CLI, or with the Administration API.
					</p>
				</>
			)}
		</Tooltip>
	);
}

/**
 * Picks the wording of the tooltip and nothing else; whether the option is enabled depends on
 * `isSearchIndexesSupported`.
 */
const knowsSearch = (serverVersion: string) => isVersionAtLeast(serverVersion, '6.0.7', false);
