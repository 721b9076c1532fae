/*
 * Shows what stands inside a collection's tab. `CollectionTab` reads the store and shows progress
 * or an error until there is metadata; then `LoadedCollectionTab` joins the metadata and the tab's
 * own props into one set, which goes to the query bar, the sub-tabs and the dialogs. A click on a
 * sub-tab goes out through the store, and the active one is read from the `subTab` prop, so no
 * selection is kept here.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import type { CollectionInfo } from '@gannet/data-service-types';
import { css, ErrorBoundary, LoadingState, spacing, TabNavBar } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { useLogger } from '@gannet/gannet-logging/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import type { CollectionSubtab, WorkspaceProps } from '@gannet/gannet-workspaces/page';
import type { CollectionMetadata } from '@gannet/instance-model';
import type { ReactNode } from 'react';
import { CollectionHeader } from './collection-header';
import { useCollectionTabs } from './collection-tabs';
import { collectionStore, fetchMetadata, selectCollectionSubtab } from './store';

/** Everything in the tab depends on what kind of collection this is, so nothing else shows before that is known. */
export function CollectionTab(props: WorkspaceProps<'Collection'>) {
	const metadata = collectionStore.useSelector(state => state.metadata);
	const editedView = collectionStore.useSelector(state => state.editedView);
	const metadataError = collectionStore.useSelector(state => state.metadataError);
	const dispatch = collectionStore.useDispatch();
	// Metadata is tested before the error. When a later reload fails, the store still has the
	// earlier metadata, and the tab stays as it is instead of giving way to the error.
	if (metadata) {
		return (
			<LoadedCollectionTab
				{...props}
				metadata={metadata}
				editedView={editedView}
				onSelectSubtab={name => dispatch(selectCollectionSubtab(name))}
			/>
		);
	}
	// Trying again clears `metadataError` before it loads, which turns this from the failure back
	// into progress.
	return <LoadingState subject="the collection" error={metadataError} onRetry={() => dispatch(fetchMetadata())} />;
}

interface LoadedCollectionTabProps extends WorkspaceProps<'Collection'> {
	metadata: CollectionMetadata;
	editedView?: CollectionInfo;
	onSelectSubtab: (name: CollectionSubtab) => void;
}

// The tab has a least size: whoever zooms in scrolls it as a whole, instead of having toolbars without documents.
const tabStyle = css({ display: 'flex', flexDirection: 'column', height: '100%', minWidth: 460, minHeight: 432 });
const modalsStyle = css({ position: 'relative', zIndex: 100 });

/**
 * A component of its own because its hooks need loaded metadata. `CollectionTab` could not call
 * them behind its condition without changing the order of hooks between renders.
 */
function LoadedCollectionTab({ metadata, editedView, onSelectSubtab, ...tab }: LoadedCollectionTabProps) {
	const { queryBar: QueryBar, modals } = useCollectionTabs();
	// Positions in the bar count within this filtered list, both for the active sub-tab and for a
	// click. Using the full list for one of them would select the wrong sub-tab as soon as a
	// hidden one stands before it.
	const tabs = useShownTabs(metadata);
	const connection = useConnectionInfo();
	const { subTab, editViewName } = tab;
	useTrackOnChange(track => track('Screen', { name: subTab.toLowerCase().replaceAll(' ', '_') }, connection), [subTab]);

	// The pipeline of an edited view wins over the one that the tab was opened with, and a view
	// without a pipeline gives `[]` rather than falling back to that. If the view now has `[{
	// $limit: 5 }]` on the server, the sub-tabs get exactly this. Keys below the spread replace
	// those of the same name in the metadata.
	const props: CollectionTabProps = {
		...metadata,
		query: tab.initialQuery,
		aggregation: tab.initialAggregation,
		pipeline: editedView ? (editedView.pipeline ?? []) : tab.initialPipeline,
		pipelineText: tab.initialPipelineText,
		editViewName,
		collation: editedView?.collation,
	};
	return (
		<QueryBar {...props}>
			<div className={tabStyle} data-testid="collection">
				<CollectionHeader metadata={metadata} editViewName={editViewName} />
				<TabNavBar
					data-testid="collection-tabs"
					aria-label="Collection Tabs"
					activeTabIndex={tabs.findIndex(({ name }) => name === subTab)}
					onTabClicked={index => onSelectSubtab(tabs[index].name)}
					tabs={tabs.map(({ name, provider: Provider, content: Content, header: Header }) => ({
						name,
						content: (
							<CollectionTabSection key={name} name={name} type="content">
								<Provider {...props}>
									<Content {...props} />
								</Provider>
							</CollectionTabSection>
						),
						// All titles are drawn from the start, and with them every sub-tab becomes active.
						title: (
							<CollectionTabSection key={name} name={name} type="header">
								<Provider {...props}>
									<Header />
								</Provider>
							</CollectionTabSection>
						),
					}))}
				/>
			</div>
			<div className={modalsStyle}>
				{modals.map((Modal, index) => (
					<Modal key={index} {...props} />
				))}
			</div>
		</QueryBar>
	);
}

/** The list of sub-tabs never changes, and so they always ask in the same order. */
const useShownTabs = (metadata: CollectionMetadata) =>
	useCollectionTabs().tabs.filter(({ useIsShown }) => useIsShown?.(metadata) ?? true);

interface CollectionTabSectionProps {
	name: string;
	type: 'content' | 'header';
	children: ReactNode;
}

const failureStyle = css({ flex: 1, alignSelf: 'start', margin: spacing[400] });

/** Keeps a failure inside one sub-tab, or inside its title. */
function CollectionTabSection({ name, type, children }: CollectionTabSectionProps) {
	// Content and title of a sub-tab fail separately, so the log entry carries `type` beside
	// `name` to tell them apart.
	const { log, veltoLogId } = useLogger('GANNET-COLLECTION-TAB-UI');
	return (
		<ErrorBoundary
			displayName={name}
			className={type === 'content' ? failureStyle : undefined}
			onError={({ stack }, errorInfo) =>
				log.error(veltoLogId(1_001_000_107), 'Collection Workspace', 'Rendering collection tab failed', {
					name,
					type,
					error: stack,
					errorInfo,
				})
			}
		>
			{children}
		</ErrorBoundary>
	);
}
