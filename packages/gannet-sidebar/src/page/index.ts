/*
 * Registers the sidebar as a plugin: the locators name the services it needs, and activateSidebar
 * receives them, with the helpers, to set up the store that the Sidebar component reads.
 */
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { veltoDBInstancesManagerLocator } from '@gannet/gannet-app-stores/page';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { Sidebar } from './sidebar';
import { activateSidebar } from './store';

export const GannetSidebar = registerGannetPlugin(
	{
		name: 'GannetSidebar',
		component: Sidebar,
		activate: (_props: object, services, helpers) => activateSidebar(services, helpers),
	},
	{
		connections: connectionsLocator,
		instancesManager: veltoDBInstancesManagerLocator,
		logger: createLoggerLocator('GANNET-SIDEBAR-UI'),
	},
);
