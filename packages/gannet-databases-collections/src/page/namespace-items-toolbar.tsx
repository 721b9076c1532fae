/*
 * Renders the controls above a list of databases or collections: breadcrumbs and actions in a
 * first row, and whatever children it gets in a second. It keeps no state; clicks go to the
 * handlers it is given or open another workspace. The view switch is a separate control that the
 * list passes in as a child, next to the sort controls.
 */
import { buildVisualizeUrl } from '@gannet/connection-info';
import {
	Breadcrumbs,
	Button,
	css,
	Icon,
	RefreshIcon,
	SegmentedControl,
	SegmentedControlOption,
	spacing,
} from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { OpenShellButton, useOpenWorkspace } from '@gannet/gannet-workspaces/page';
import { getUseCommand } from '@gannet/veltodb-ns';
import type { ReactNode } from 'react';
import type { NamespaceGridHandlers } from './namespace-items-grid';
import type { ViewType } from './view-type';

interface NamespaceItemsToolbarProps extends Pick<NamespaceGridHandlers, 'onRefreshClick' | 'onCreateItemClick'> {
	itemType: 'database' | 'collection';
	/** The database whose collections are shown. */
	namespace?: string;
	/**
	 * Only changes the refresh icon; the button can still be clicked meanwhile.
	 */
	isRefreshing: boolean;
	/** Sort and view, or nothing when there is nothing to sort. */
	children?: ReactNode;
}

const toolbarStyle = css({ display: 'grid', gap: spacing[400], padding: spacing[400] });
/**
 * Measures the nearest container, not the window, so an ancestor has to be a size container. The
 * 600 pixels equal the width below which the grid gives up its list layout, so change both
 * together.
 */
const whenNarrow = '@container (width < 600px)';
const rowStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	minHeight: 28,
	[whenNarrow]: { flexWrap: 'wrap' },
});
/**
 * The automatic margin pushes the actions to the right edge. In a narrow container they may wrap,
 * and start at the left instead.
 */
const actionsStyle = css({
	display: 'flex',
	flexShrink: 0,
	gap: spacing[200],
	marginLeft: 'auto',
	[whenNarrow]: { flexShrink: 1, flexWrap: 'wrap', marginLeft: 0 },
});

/**
 * Leaving out `onCreateItemClick` removes the create button, and a connection without
 * `skyloftMetadata` has no link for visualizing.
 */
export function NamespaceItemsToolbar({
	itemType,
	namespace,
	isRefreshing,
	onRefreshClick,
	onCreateItemClick,
	children,
}: NamespaceItemsToolbarProps) {
	const connection = useConnectionInfo();
	const { openDatabasesWorkspace, openCollectionsWorkspace } = useOpenWorkspace();
	const breadcrumbs = [{ name: connection.title, onClick: () => openDatabasesWorkspace(connection.id) }];
	// The list of databases has no namespace and shows the connection alone. For the collections
	// of "shop" the trail is the connection and then "shop", and the shell button gets a command
	// for that database too.
	if (namespace) {
		breadcrumbs.push({ name: namespace, onClick: () => openCollectionsWorkspace(connection.id, namespace) });
	}
	return (
		<div className={toolbarStyle} data-testid="namespace-grid-controls">
			<div className={rowStyle}>
				<Breadcrumbs items={breadcrumbs} />
				<div className={actionsStyle}>
					<OpenShellButton entrypoint={`${itemType}s`} initialEvaluate={namespace && getUseCommand(namespace)} />
					{connection.skyloftMetadata && (
						<Button
							size="small"
							leftGlyph={<Icon glyph="Plotwell" />}
							href={buildVisualizeUrl(connection.skyloftMetadata, namespace)}
						>
							Visualize your data
						</Button>
					)}
					{onCreateItemClick && (
						<Button size="small" variant="primary" leftGlyph={<Icon glyph="Plus" />} onClick={onCreateItemClick}>
							Create {itemType}
						</Button>
					)}
					<Button size="small" leftGlyph={<RefreshIcon isRefreshing={isRefreshing} />} onClick={onRefreshClick}>
						Refresh
					</Button>
				</div>
			</div>
			{children && <div className={rowStyle}>{children}</div>}
		</div>
	);
}

const viewControlStyle = css({ marginLeft: 'auto' });

/**
 * Controlled from outside: the choice shown is the one passed in. In a narrow window it can say
 * "list" while the cards are laid out as a grid.
 */
interface ViewControlProps {
	viewType: ViewType;
	onChange: (viewType: ViewType) => void;
	/** Id of what is viewed. */
	'aria-controls': string;
}

/**
 * The cast of the value holds as long as the options below are exactly the members of `ViewType`;
 * a new view needs an option here.
 */
export const ViewControl = ({ viewType, onChange, ...rest }: ViewControlProps) => (
	<SegmentedControl
		{...rest}
		label="View"
		size="small"
		value={viewType}
		onChange={value => onChange(value as ViewType)}
		className={viewControlStyle}
	>
		<SegmentedControlOption value="list" glyph={<Icon glyph="Menu" title="List" />} />
		<SegmentedControlOption value="grid" glyph={<Icon glyph="Apps" title="Grid" />} />
	</SegmentedControl>
);
