/*
 * Registers the dialog as a plugin of a collection tab. Activation creates a store for the tab's
 * namespace and ties it to the tab's registry: an `open-explain-plan-modal` event starts a run,
 * and cleaning up closes the dialog, which aborts a run under way.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { connectionTelemetryLocator, dataServiceLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { ExplainPlanDialog } from './explain-plan-dialog';
import { closeExplainPlan, explain, explainPlanStore, initialState } from './store';

/** The dialog that shows how the server runs the query or the pipeline of a collection's tab. */
export const ExplainPlanModal = registerGannetPlugin(
	{
		name: 'ExplainPlanModal',
		// Needs none of the props, since `activate` has put what matters into the store.
		component: (_props: CollectionTabProps) => <ExplainPlanDialog />,
		activate({ namespace, isDataLake }, { localAppRegistry, ...services }, { on, addCleanup, cleanup }) {
			// `run` is a new object per activation because thunks change it in place; sharing one
			// would let a tab abort another tab's run.
			const activation = explainPlanStore.activate(initialState({ namespace, isDataLake }), {
				...services,
				localAppRegistry,
				run: { id: 0 },
			});
			const { dispatch } = activation.store;
			// The promise can be dropped because `explain` turns a failed run into state instead
			// of rejecting.
			on(localAppRegistry, 'open-explain-plan-modal', explained => void dispatch(explain(explained)));
			addCleanup(() => dispatch(closeExplainPlan()));
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		logger: createLoggerLocator('EXPLAIN-PLAN-MODAL-UI'),
		track: connectionTelemetryLocator,
		dataService: dataServiceLocator,
	},
);
