/*
 * Renders a button that opens a shell tab for the surrounding connection and reports the click. It
 * shows nothing if the preference turns shells off or the window has no plugin for them. What the
 * caller passes besides `entrypoint` goes to the new tab as its options.
 */
import { Button, Icon } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import type { ShellOptions } from './workspace';
import { useWorkspacePlugins } from './workspace-plugins';
import { useOpenWorkspace } from './workspaces-service';

interface OpenShellButtonProps extends ShellOptions {
	/** Where the button stands, for the usage statistics. */
	entrypoint: 'databases' | 'collections' | 'collection';
}

/** Opens a shell for the connection around it, if there are shells. */
export function OpenShellButton({ entrypoint, ...options }: OpenShellButtonProps) {
	const connection = useConnectionInfo();
	const { openShellWorkspace } = useOpenWorkspace();
	const { hasWorkspacePlugin } = useWorkspacePlugins();
	const enableShell = usePreference('enableShell');
	const track = useTelemetry();
	// This return has to stay below the hooks, which React needs in the same order on each render.
	if (!enableShell || !hasWorkspacePlugin('Shell')) return null;
	const open = () => {
		// `entrypoint` was split off before, so it reaches the statistics but not the tab.
		openShellWorkspace(connection.id, options);
		track('Open Shell', { entrypoint }, connection);
	};
	return (
		<Button size="small" leftGlyph={<Icon glyph="Shell" />} onClick={open}>
			Open VeltoDB shell
		</Button>
	);
}
