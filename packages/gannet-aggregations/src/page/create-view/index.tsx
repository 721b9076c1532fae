/*
 * Connects the dialog with the rest of the app. An 'open-create-view' event in the global registry
 * becomes an Open action, and the store's state then makes the modal appear. The services that the
 * thunk in the store works with are handed over here, on activation.
 */
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { CreateViewModal } from './create-view-modal';
import { closed, createViewStore } from './store';

/** The dialog that makes a view of a pipeline. */
export const CreateView = registerGannetPlugin(
	{
		name: 'CreateView',
		component: CreateViewModal,
		activate(_props: object, { connections, workspaces, track, globalAppRegistry }, { on, cleanup }) {
			const services = { connections, workspaces, track, globalAppRegistry };
			const activation = createViewStore.activate(closed, services);
			// The connection comes with the event's second argument and not with the view; without
			// it there would be no server to create the view on, so the listener throws before the
			// dialog opens.
			on(globalAppRegistry, 'open-create-view', (view, about) => {
				const connectionId = about?.connectionId;
				if (!connectionId) throw new Error('Cannot open CreateViewModal without a connectionId');
				activation.store.dispatch({ type: 'aggregations/create-view/Open', request: { connectionId, view } });
				track('Screen', { name: 'create_view_modal' }, connections.getConnectionById(connectionId)?.info);
			});
			return { ...activation, deactivate: cleanup };
		},
	},
	{ connections: connectionsLocator, workspaces: workspacesServiceLocator, track: telemetryLocator },
);
