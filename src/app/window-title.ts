import type { WorkspaceTabRecord } from '@gannet/gannet-workspaces/page';

interface Shown {
	appName: string;
	/** The connection of the tab, if it has one. */
	connectionTitle?: string;
	tab: WorkspaceTabRecord | null;
}

export function getWindowTitle({ appName, connectionTitle, tab }: Shown): string {
	if (!connectionTitle || !tab) return appName;
	return `${appName} - ${connectionTitle}/${'namespace' in tab ? tab.namespace : tab.type}`;
}
