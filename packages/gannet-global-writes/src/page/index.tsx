/*
 * Registers the plugin that holds the state of the Global Writes sub-tab, and describes the
 * sub-tab itself. Activation creates a store, gives its thunks the cloud service, the toasts, the
 * logger and the signal of the tab, and starts the first fetch at once. Title and content are
 * separate views, and the content is loaded when it is drawn. Whether the sub-tab appears at all
 * is decided by a hook, apart from the store.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { closeToast, loadWhenDrawn, openToast } from '@gannet/gannet-components/page';
import { connectionInfoRefLocator, useConnectionInfo, useConnectionSupports } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import type { CollectionMetadata } from '@gannet/instance-model';
import { skyloftServiceLocator } from '@gannet/skyloft-service/page';
import { Namespace } from '@gannet/veltodb-ns';
import type { ReactNode } from 'react';
import { SkyloftGlobalWritesService } from './global-writes-service';
import { fetchManagedNamespace } from './state/status';
import { globalWritesStore } from './state/store';
import { GlobalWritesTabTitle } from './views/tab-title';

/** Active from the start: the title says whether the collection needs somebody's attention. */
const GannetGlobalWrites = registerGannetPlugin(
	{
		name: 'GannetGlobalWrites',
		// Draws nothing of its own; the plugin is there for its store.
		component: ({ children }: CollectionTabProps & { children?: ReactNode }) => children,
		activate({ namespace }, { skyloftService, connectionInfoRef, logger }, { cleanup, signal }) {
			const activation = globalWritesStore.activate(
				{ namespace, status: 'NOT_READY', shardZones: [] },
				{
					globalWritesService: new SkyloftGlobalWritesService(skyloftService, connectionInfoRef),
					connectionInfoRef,
					logger,
					openToast,
					closeToast,
					pollRef: {},
					signal,
				},
			);
			// Not awaited, so activation doesn't wait for the network. A failed fetch ends up in
			// the store as LOADING_ERROR.
			void activation.store.dispatch(fetchManagedNamespace());
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		skyloftService: skyloftServiceLocator,
		connectionInfoRef: connectionInfoRefLocator,
		logger: createLoggerLocator('GANNET-GLOBAL-WRITES-UI'),
	},
);

function useIsShown({ namespace, isReadonly }: CollectionMetadata): boolean {
	// Both hooks are called before anything is decided, since hooks must run in the same order at
	// each drawing. Putting them into the condition below would skip the second one when the first
	// says no.
	const isEnabled = usePreference('enableGlobalWrites');
	const isSupported = useConnectionSupports(useConnectionInfo().id, 'globalWrites');
	// This concerns a read-only collection. With the readOnly preference the sub-tab stays, but
	// without the button that shards.
	return isEnabled && isSupported && !isReadonly && !new Namespace(namespace).specialish;
}

/** The sub-tab that has a collection spread over the zones of a cloud cluster. */
export const GlobalWritesTab: CollectionTabPlugin = {
	name: 'GlobalWrites',
	provider: GannetGlobalWrites,
	content: loadWhenDrawn(async () => (await import('./views/global-writes')).GlobalWrites),
	header: GlobalWritesTabTitle,
	useIsShown,
};
