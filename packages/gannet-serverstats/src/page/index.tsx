/*
 * Registers the Performance tab as a workspace plugin. On activation the located data service and
 * instance become the plugin's store, which the provider component puts into ServicesContext; the
 * page reads them there and builds its own stores from them. The header needs only the connection,
 * whose title it shows.
 */
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { veltoDBInstanceLocator } from '@gannet/gannet-app-stores/page';
import { WorkspaceTab } from '@gannet/gannet-components/page';
import { dataServiceLocator, useConnectionInfo } from '@gannet/gannet-connections/page';
import type { WorkspacePlugin, WorkspaceTabHeaderProps } from '@gannet/gannet-workspaces/page';
import type { ReactNode } from 'react';
import type { PerformanceServices } from './core/performance';
import { ServicesContext } from './views/performance-context';
import { PerformancePage } from './views/performance-page';

function PerformanceTabTitle(props: WorkspaceTabHeaderProps) {
	const { title } = useConnectionInfo();
	return (
		<WorkspaceTab
			{...props}
			connectionName={title}
			type="Performance"
			title={`Performance: ${title}`}
			tooltip={[['Performance', title]]}
			iconGlyph="Gauge"
		/>
	);
}

/** The tab that shows live what a server does. */
export const PerformanceWorkspace: WorkspacePlugin<'Performance'> = {
	name: 'Performance',
	provider: registerGannetPlugin(
		{
			name: 'Performance',
			// The context knows null but not undefined as its empty value, hence the fallback.
			component: ({ children, store }: { children?: ReactNode; store?: PerformanceServices }) => (
				<ServicesContext value={store ?? null}>{children}</ServicesContext>
			),
			// Only hands the services on: the page starts the polls when it mounts and ends them
			// when it goes.
			activate: (_props, { dataService, instance }) => ({ store: { dataService, instance } }),
		},
		{ dataService: dataServiceLocator, instance: veltoDBInstanceLocator },
	),
	header: PerformanceTabTitle,
	content: PerformancePage,
};
