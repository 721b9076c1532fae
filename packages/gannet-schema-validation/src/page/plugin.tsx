/*
 * Registers the Validation tab as a plugin and builds its store for one collection. activate takes
 * the tab's props and the located services, works out what bars editing, and starts the store with
 * rules not yet loaded. From then on events drive it: a change of the write obstacle updates the
 * edit mode, and refresh-data reads the rules again. The cleanups withdraw the guard of unsaved
 * rules and stop a running generation.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { createHostServiceLocator, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { veltoDBInstanceLocator } from '@gannet/gannet-app-stores/page';
import { openToast, protectWork } from '@gannet/gannet-components/page';
import { connectionTelemetryLocator, dataServiceLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { schemaSamplerName } from '@gannet/gannet-schema';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { initialGeneration, stopRulesGeneration } from './state/generation';
import { fetchValidation, initialValidation } from './state/rules';
import { initialSamples } from './state/sample-documents';
import { validationStore } from './state/store';
import { Validation } from './views/validation';

/** Older servers check no documents. */
const firstVersionWithRules = '3.2.0';

/** The rules of one collection. */
export const GannetSchemaValidationPlugin = registerGannetPlugin(
	{
		name: 'GannetSchemaValidationPlugin',
		component: (_props: CollectionTabProps) => <Validation />,
		activate(
			{ namespace, isTimeSeries, isReadonly }: CollectionTabProps,
			{ globalAppRegistry, instance, workspaces, ...services },
			{ on, addCleanup, cleanup, signal },
		) {
			// Read once, unlike the write state: a server of version 3.0 sets oldServerReadOnly,
			// and isEditable then answers false.
			const serverVersion = instance.build.version;
			// A function, because the instance changes: it is read at the start and again at each
			// change of the obstacle, and gives the flag and its reason together.
			const readWriteState = () => ({
				writeStateStoreReadOnly: instance.writeObstacle !== null,
				writeStateDescription:
					instance.singleServerType === 'RSSecondary'
						? 'This action is not available on a secondary node.'
						: (instance.writeObstacle ?? ''),
			});
			// The object current belongs to this activation and is changed in place, outside the
			// state; the thunks keep the controller of the running generation in it.
			const activation = validationStore.activate(
				{
					namespace,
					serverVersion,
					validation: initialValidation,
					rulesGeneration: initialGeneration,
					sampleDocuments: initialSamples,
					isZeroState: true,
					isLoaded: false,
					editMode: {
						collectionTimeSeries: isTimeSeries,
						collectionReadOnly: isReadonly,
						...readWriteState(),
						oldServerReadOnly: !isVersionAtLeast(serverVersion, firstVersionWithRules),
						isEditingEnabledByUser: false,
					},
				},
				{ ...services, openToast, signal, current: { reads: 0 } },
			);
			const { dispatch, getState } = activation.store;
			// Only the two write fields are sent and merged in, so whether the user is editing
			// stays as it was.
			on(instance, 'change:writeObstacle', () =>
				dispatch({ type: 'validation/edit-mode/EDIT_MODE_CHANGED', editMode: readWriteState() }),
			);
			on(globalAppRegistry, 'refresh-data', () => void dispatch(fetchValidation()));
			// With no unsaved change the function gives false, otherwise the words for what would
			// be lost.
			addCleanup(
				protectWork(() => getState().validation.isChanged && `the unsaved rules of ${namespace}`, workspaces.tabId),
			);
			// Otherwise a generation would go on sampling for a tab that is gone.
			addCleanup(() => dispatch(stopRulesGeneration()));
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		dataService: dataServiceLocator,
		schemaSampler: createHostServiceLocator(schemaSamplerName),
		instance: veltoDBInstanceLocator,
		preferences: preferencesLocator,
		logger: createLoggerLocator('GANNET-SCHEMA-VALIDATION-UI'),
		track: connectionTelemetryLocator,
		workspaces: workspacesServiceLocator,
	},
);
