/*
 * Lays out the top of a collection's tab: breadcrumbs, badges, hints on the pipeline of a view,
 * and action buttons. The metadata and the name of an edited view come in as props and go on to
 * the parts that need them, while the connection and the ways to other workspaces come from hooks.
 */
import { Breadcrumbs, css, PerformanceSignals, SignalPopover, spacing } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useOpenWorkspace } from '@gannet/gannet-workspaces/page';
import type { CollectionMetadata } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';
import { CollectionBadges } from './collection-badges';
import { CollectionHeaderActions } from './collection-header-actions';
import { getViewInsightSignals } from './view-insight-signals';

interface CollectionHeaderProps {
	metadata: CollectionMetadata;
	/** The view whose pipeline is edited in this tab of its source. */
	editViewName?: string;
}

const headerStyle = css({
	display: 'flex',
	flexWrap: 'wrap', // a view comes after its source, with two badges and two buttons: too much for a narrow window
	alignItems: 'center',
	gap: spacing[200],
	flexShrink: 0,
	minHeight: 28,
	padding: `${spacing[400]}px ${spacing[400]}px 0`,
});

export function CollectionHeader({ metadata, editViewName }: CollectionHeaderProps) {
	const { sourcePipeline = [], isSkyloft } = metadata;
	const signals = Array.from(getViewInsightSignals(sourcePipeline, isSkyloft), id => PerformanceSignals.get(id));
	// The hook has to stand on the left of `&&`. On the right it would be skipped whenever there
	// are no signals, and the order of hooks would differ between renders.
	const showInsights = usePreference('showInsights') && signals.length > 0;
	return (
		<div className={headerStyle} data-testid="collection-header">
			<Breadcrumbs items={useBreadcrumbs(metadata, editViewName)} />
			<CollectionBadges metadata={metadata} />
			{showInsights && <SignalPopover signals={signals} />}
			<CollectionHeaderActions metadata={metadata} editViewName={editViewName} />
		</div>
	);
}

/** From the connection to the collection; a view stands behind its source. */
function useBreadcrumbs({ namespace, sourceName }: CollectionMetadata, editViewName?: string) {
	const { id, title } = useConnectionInfo();
	const { openDatabasesWorkspace, openCollectionsWorkspace, openCollectionWorkspace } = useOpenWorkspace();
	const { database } = new Namespace(namespace);
	// The order makes both ways to a view read the same. The tab of `shop.paid` has `sourceName`
	// `shop.orders`, which gives orders, paid; the tab of `shop.orders` that edits the view has no
	// source but an `editViewName`, which gives orders, paid again.
	const collections = [sourceName, namespace, editViewName].filter(ns => ns !== undefined);
	return [
		{ name: title, onClick: () => openDatabasesWorkspace(id) },
		{ name: database, onClick: () => openCollectionsWorkspace(id, database) },
		...collections.map(ns => ({
			name: new Namespace(ns).collection,
			onClick: () => openCollectionWorkspace(id, ns),
		})),
	];
}
