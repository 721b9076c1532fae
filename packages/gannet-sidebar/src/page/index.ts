import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { veltoDBInstancesManagerLocator } from '@gannet/gannet-app-stores/page';
import { activateSidebar } from './databases';
import { Sidebar } from './sidebar';

export const GannetSidebar = registerGannetPlugin(
	{
		name: 'GannetSidebar',
		component: Sidebar,
		activate: (_props: object, services, helpers) => activateSidebar(services, helpers),
	},
	{ instancesManager: veltoDBInstancesManagerLocator },
);
