import type { CollectionTabProps, QueryExportMode } from '@gannet/collection-tab-contracts';
import type { DataService } from '@gannet/data-service-types';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { connectionTelemetryLocator, dataServiceLocator } from '@gannet/gannet-connections/page';
import { ExportToLanguageDialog } from './export-dialog';
import { exportStore, type InputExpression, initialChoices, initialExpression, openModal, queryParts } from './store';

const queryModes: readonly QueryExportMode[] = ['Query', 'Delete Query', 'Update Query'];

/** The dialog that shows the query or pipeline of a collection's tab as code of other languages. */
export const ExportToLanguage = registerGannetPlugin(
	{
		name: 'ExportToLanguage',
		component: (_props: CollectionTabProps) => <ExportToLanguageDialog />,
		activate({ namespace }, { dataService, track, localAppRegistry }, { on, cleanup }) {
			const activation = exportStore.activate(
				{
					modalOpen: false,
					inputExpression: initialExpression,
					uri: connectionStringForExport(dataService),
					namespace,
					choices: initialChoices,
				},
				{ track },
			);
			const { dispatch } = activation.store;
			on(localAppRegistry, 'open-aggregation-export-to-language', (aggregation, collation) =>
				dispatch(openModal({ aggregation, ...readTexts({ collation }), exportMode: 'Pipeline' })),
			);
			on(localAppRegistry, 'open-query-export-to-language', (texts, mode) =>
				dispatch(openModal(readQuery(texts, mode))),
			);
			return { ...activation, deactivate: cleanup };
		},
	},
	{ dataService: dataServiceLocator, track: connectionTelemetryLocator },
);

/** What the user connected to, without the name that the program itself adds. */
function connectionStringForExport(dataService: Pick<DataService, 'getConnectionString'>): string {
	try {
		const connectionString = dataService.getConnectionString().clone();
		const appName = connectionString.searchParams.get('appName');
		if (/^(veltodb gannet|gannet web)/i.test(appName ?? '')) connectionString.searchParams.delete('appName');
		return connectionString.href;
	} catch {
		return '<uri>';
	}
}

function readQuery(texts: Readonly<Record<string, string>>, exportMode: QueryExportMode = 'Query'): InputExpression {
	if (!queryModes.includes(exportMode)) {
		throw new Error(
			exportMode
				? `Export mode "${exportMode}" is not a valid export mode value for query export`
				: 'Export mode must be provided with the type of query you want to export to.',
		);
	}
	return { exportMode, filter: '{}', ...readTexts(texts) };
}

/** Those that say something. An empty collation or hint would be refused by servers. */
function readTexts(
	texts: Readonly<Partial<Record<string, string>>>,
): Partial<Record<(typeof queryParts)[number], string>> {
	const isGiven = (text = '') => !['', '{}'].includes(text.trim());
	return Object.fromEntries(queryParts.filter(part => isGiven(texts[part])).map(part => [part, texts[part]]));
}
