/*
 * Draws the collection's tab in the strip, with a tooltip that tells views from plain collections.
 * Props that belong to the content are taken out by name, and the rest goes through to
 * `WorkspaceTab`. The icon depends on metadata in the store, so it is one of the two folders until
 * that is loaded.
 */
import { WorkspaceTab } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import type { WorkspaceProps, WorkspaceTabHeaderProps } from '@gannet/gannet-workspaces/page';
import { Namespace } from '@gannet/veltodb-ns';
import { collectionStore } from './store';

const getName = (namespace: string) => new Namespace(namespace).collection;

/** The collection's tab in the strip. */
export function CollectionTabTitle({
	tabId: _tabId,
	subTab: _subTab,
	initialQuery: _initialQuery,
	initialAggregation: _initialAggregation,
	initialPipeline: _initialPipeline,
	initialPipelineText: _initialPipelineText,
	namespace,
	editViewName,
	...stripProps
}: WorkspaceProps<'Collection'> & WorkspaceTabHeaderProps) {
	const { title: connectionName } = useConnectionInfo();
	const metadata = collectionStore.useSelector(({ metadata }) => metadata);
	const { database, collection } = new Namespace(namespace);
	const describe = (): [label: string, value: string][] => {
		// A view shows up in two ways. In the tab of `shop.paid` the metadata names the source; in
		// a tab of `shop.orders` that edits `shop.paid`, this collection is the source. Both give
		// View: paid, Derived from: orders.
		if (metadata?.sourceName) {
			return [
				['View', collection],
				['Derived from', getName(metadata.sourceName)],
			];
		}
		if (!editViewName) return [['Collection', collection]];
		return [
			['View', getName(editViewName)],
			['Derived from', collection],
		];
	};
	const getGlyph = () => {
		// Tested before `isReadonly`, so a collection that is both gets the time-series icon.
		if (metadata?.isTimeSeries) return 'TimeSeries';
		if (metadata?.isReadonly) return 'Visibility';
		return stripProps.isNonExistent ? 'EmptyFolder' : 'Folder';
	};
	return (
		<WorkspaceTab
			{...stripProps}
			connectionName={connectionName}
			type="Collection"
			title={collection}
			tooltip={[['Connection', connectionName], ['Database', database], ...describe()]}
			iconGlyph={getGlyph()}
			data-namespace={namespace}
		/>
	);
}
