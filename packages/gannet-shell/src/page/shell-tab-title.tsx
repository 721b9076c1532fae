/*
 * Renders the tab's header from the connection's title, with a generic title and no tooltip while
 * that is empty.
 */
import { WorkspaceTab } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import type { WorkspaceProps, WorkspaceTabHeaderProps } from '@gannet/gannet-workspaces/page';

/**
 * The two initial props belong to the content, so they are taken out before the rest is spread
 * onto WorkspaceTab.
 */
export function ShellTabTitle({
	initialEvaluate: _initialEvaluate,
	initialInput: _initialInput,
	...stripProps
}: WorkspaceProps<'Shell'> & WorkspaceTabHeaderProps) {
	const { title } = useConnectionInfo();
	return (
		<WorkspaceTab
			{...stripProps}
			connectionName={title}
			type="Shell"
			title={title ? `veltosh: ${title}` : 'VeltoDB Shell'}
			tooltip={title ? [['veltosh', title]] : []}
			iconGlyph="Shell"
		/>
	);
}
