/*
 * Registers the data modeling tab: a plugin that sets up its store and services, and the header
 * and content that read from that store. On activation, storage events are turned into store
 * actions, so that an open diagram follows what is saved or deleted. The content shows the list
 * while no diagram is selected and the editor at each other step, with the dialog for new diagrams
 * beside either.
 */
import { createHostServiceLocator, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { veltoDBInstancesManagerLocator } from '@gannet/gannet-app-stores/page';
import {
	closeToast,
	css,
	openToast,
	protectWork,
	tellOfUnreadable,
	useKeptFocus,
	WorkspaceTab,
} from '@gannet/gannet-components/page';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { schemaSamplerName } from '@gannet/gannet-schema';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import {
	type WorkspacePlugin,
	type WorkspaceTabHeaderProps,
	workspacesServiceLocator,
} from '@gannet/gannet-workspaces/page';
import type { ReactNode } from 'react';
import { diagramLayoutName } from '..';
import { followDeletedDiagram, followSavedDiagram } from './state/diagram';
import { dataModelingStore, initialState } from './state/store';
import { dataModelStorageServiceLocator } from './storage';
import { DiagramEditor } from './views/diagram-editor';
import { DiagramList } from './views/diagram-list';
import { GenerateDiagramModal } from './views/generate-diagram-modal';

const DataModeling = registerGannetPlugin(
	{
		name: 'DataModeling',
		component: ({ children }: { children?: ReactNode }) => children,
		activate(_props, { workspaces, ...services }, { on, addCleanup, cleanup, signal }) {
			const { dataModelStorage } = services;
			// The store's thunks and the cleanup below share this object. A thunk puts its
			// controller in, so the cleanup reaches whichever analysis is running by then.
			const cancelAnalysisControllerRef = { current: null as AbortController | null };
			const activation = dataModelingStore.activate(initialState, {
				...services,
				openToast,
				closeToast,
				cancelAnalysisControllerRef,
				cancelExportControllerRef: { current: null },
			});
			const { dispatch, getState } = activation.store;
			on(dataModelStorage, 'saved', record => dispatch(followSavedDiagram(record)));
			on(dataModelStorage, 'deleted', id => dispatch(followDeletedDiagram(id)));
			const loadList = () => dataModelStorage.loadAll().catch(() => {}); // the list shows what there is
			void loadList();
			void tellOfUnreadable(['diagram', 'diagrams'], dataModelStorage.findUnreadable);
			// Other copies of the program have the same files, and tell nobody of their changes.
			const refresh = () => {
				const { diagram } = getState();
				// With a diagram open just that one is read again; otherwise the list is loaded
				// anew.
				void (diagram ? dataModelStorage.refresh(diagram.id) : loadList());
			};
			window.addEventListener('focus', refresh, { signal });
			addCleanup(
				protectWork(() => {
					// The state is read at the time of asking, not at activation. The answer is
					// false without a diagram or once it is saved, and otherwise words that name
					// the work at risk.
					const { diagram } = getState();
					return diagram !== null && !dataModelStorage.isSaved(diagram.id) && `the diagram "${diagram.name}"`;
				}, workspaces.tabId),
			);
			// An analysis that still runs when the tab closes is stopped, so it doesn't go on
			// sampling for nobody.
			addCleanup(() => cancelAnalysisControllerRef.current?.abort());
			// The cleanup comes after the spread, so it takes the place of any deactivate that the
			// activation brings along.
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		connections: connectionsLocator,
		instanceManager: veltoDBInstancesManagerLocator,
		dataModelStorage: dataModelStorageServiceLocator,
		schemaSampler: createHostServiceLocator(schemaSamplerName),
		preferences: preferencesLocator,
		diagramLayout: createHostServiceLocator(diagramLayoutName),
		track: telemetryLocator,
		logger: createLoggerLocator('GANNET-DATA-MODELING'),
		workspaces: workspacesServiceLocator,
	},
);

function DataModelingTabTitle(stripProps: WorkspaceTabHeaderProps) {
	// An empty name falls back to the general title too, as no diagram does.
	const name = dataModelingStore.useSelector(({ diagram }) => diagram?.name);
	return <WorkspaceTab {...stripProps} type="Data Modeling" title={name || 'Data Modeling'} iconGlyph="Diagram" />;
}

const tabStyle = css({ height: '100%' });

function DataModelingTab() {
	const isList = dataModelingStore.useSelector(({ step }) => step === 'NO_DIAGRAM_SELECTED');
	return (
		<div {...useKeptFocus<HTMLDivElement>()} className={tabStyle}>
			{isList ? <DiagramList /> : <DiagramEditor />}
			<GenerateDiagramModal />
		</div>
	);
}

/** The tab with diagrams of collections and their relationships. */
export const DataModelingWorkspace: WorkspacePlugin<'Data Modeling'> = {
	name: 'Data Modeling',
	provider: DataModeling,
	header: DataModelingTabTitle,
	content: DataModelingTab,
};
