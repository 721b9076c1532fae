/*
 * Draws the buttons at the end of a collection's header: one opens a shell, one leads to a
 * visualization, and two move between a view and the place where its pipeline is edited. Which of
 * them show follows from the metadata, the connection, the right to write and the sub-tabs in the
 * context. Edit Pipeline and Return to View exclude each other, since the first needs
 * `editViewName` to be unset and the second needs it to be set.
 */
import { buildVisualizeUrl } from '@gannet/connection-info';
import { useCanWrite } from '@gannet/gannet-app-stores/page';
import { Button, css, Icon, spacing } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { OpenShellButton, useOpenWorkspace } from '@gannet/gannet-workspaces/page';
import type { CollectionMetadata } from '@gannet/instance-model';
import { wrapField } from '@gannet/query-vocabulary';
import { getUseCommand, Namespace } from '@gannet/veltodb-ns';
import { useCollectionTabs } from './collection-tabs';

interface CollectionHeaderActionsProps {
	metadata: CollectionMetadata;
	/**
	 * A full namespace such as `shop.paid`. When it is set, `metadata` describes the source of
	 * that view and not the view itself.
	 */
	editViewName?: string;
}

const actionsStyle = css({ display: 'flex', flexShrink: 0, gap: spacing[200], marginLeft: 'auto' });

export function CollectionHeaderActions({ metadata, editViewName }: CollectionHeaderActionsProps) {
	const { namespace, isReadonly, sourceName } = metadata;
	const connection = useConnectionInfo();
	const { openEditViewWorkspace, openCollectionWorkspace } = useOpenWorkspace();
	const canWrite = useCanWrite();
	const { tabs } = useCollectionTabs();
	const { database, collection } = new Namespace(namespace);
	// Pipelines are edited in the Aggregations sub-tab, so where the list of sub-tabs lacks it,
	// the edit button stays away even from users who can write.
	const canEditPipelines = canWrite && tabs.some(({ name }) => name === 'Aggregations');
	return (
		<div className={actionsStyle} data-testid="collection-header-actions">
			<OpenShellButton
				entrypoint="collection"
				initialEvaluate={getUseCommand(database)}
				initialInput={`db[${wrapField(collection, true)}].find()`}
			/>
			{connection.skyloftMetadata && (
				<Button
					size="small"
					leftGlyph={<Icon glyph="Plotwell" />}
					href={buildVisualizeUrl(connection.skyloftMetadata, namespace)}
					rel="noopener noreferrer"
					data-testid="collection-header-visualize-your-data"
				>
					Visualize Your Data
				</Button>
			)}
			{canEditPipelines && isReadonly && sourceName && !editViewName && (
				<Button
					size="small"
					leftGlyph={<Icon glyph="Edit" />}
					onClick={() => openEditViewWorkspace(connection.id, namespace, { sourceName })}
					data-testid="collection-header-actions-edit-button"
				>
					Edit Pipeline
				</Button>
			)}
			{editViewName && (
				<Button
					size="small"
					leftGlyph={<Icon glyph="ArrowLeft" />}
					onClick={() => openCollectionWorkspace(connection.id, editViewName)}
					data-testid="collection-header-actions-return-to-view-button"
				>
					Return to View
				</Button>
			)}
		</div>
	);
}
