import { WorkspaceTab } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import type { WorkspaceProps, WorkspaceTabHeaderProps } from '@gannet/gannet-workspaces/page';
import { Namespace } from '@gannet/veltodb-ns';
import { useSelector } from 'react-redux';
import type { CollectionState } from './store';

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
	const metadata = useSelector(({ metadata }: CollectionState) => metadata);
	const { database, collection } = new Namespace(namespace);
	const { sourceName } = metadata ?? {};

	const shown: [label: string, value: string][] = [['Collection', collection]];
	if (sourceName) shown.splice(0, 1, ['View', collection], ['Derived from', getName(sourceName)]);
	else if (editViewName) shown.splice(0, 1, ['View', getName(editViewName)], ['Derived from', collection]);

	const getGlyph = () => {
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
			tooltip={[['Connection', connectionName], ['Database', database], ...shown]}
			iconGlyph={getGlyph()}
			data-namespace={namespace}
		/>
	);
}
