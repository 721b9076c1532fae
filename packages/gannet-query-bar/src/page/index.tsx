import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { connectionTelemetryLocator, dataServiceLocator } from '@gannet/gannet-connections/page';
import { AiPrompt, skyloftAiServiceLocator } from '@gannet/gannet-generative-ai/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { favoriteQueryStorageAccessLocator, recentQueryStorageAccessLocator } from '@gannet/my-queries-storage/page';
import type { ReactNode } from 'react';
import { QueryBarForm, type QueryBarFormProps } from './form/query-bar-form';
import { acceptGeneratedQuery } from './generated-query';
import { fetchQueryHistory } from './history';
import { activateQueryBar, applyQuery, changeField, queryBarStore } from './store';

export { getFieldCondition } from './list-conditions';
export { getTypedTexts, isQueryEqual, toFindOptions } from './query-options';
export {
	queryBarServiceLocator,
	useHasUnappliedText,
	useLastAppliedQuery,
	useQueryBarQuery,
	useQueryBarService,
} from './service';

/** Holds the query of a collection. Stands around all of the collection's sub-tabs, which share it. */
export const QueryBarPlugin = registerGannetPlugin(
	{
		name: 'QueryBar',
		component: ({ children }: CollectionTabProps & { children?: ReactNode }) => children,
		activate(
			{ namespace, serverVersion, query },
			{ ai, track, dataService, recentQueryStorageAccess, favoriteQueryStorageAccess, ...services },
			{ cleanup, addCleanup },
		) {
			const aiPrompt: AiPrompt | undefined =
				ai &&
				new AiPrompt(
					{
						kind: 'query',
						namespace,
						getEditorViewType: () => 'find',
						accept: async (...answer) => activation.store.dispatch(acceptGeneratedQuery(...answer)),
					},
					{ ...services, ai, track, dataService },
				);
			const activation = activateQueryBar(
				{
					namespace,
					serverVersion,
					query,
					host: dataService.getConnectionString().hosts.join(','),
				},
				{
					...services,
					aiPrompt,
					recentQueryStorage: recentQueryStorageAccess?.getStorage(),
					favoriteQueryStorage: favoriteQueryStorageAccess?.getStorage(),
				},
			);
			const { dispatch, getState } = activation.store;
			addCleanup(
				services.preferences.onPreferenceValueChanged('maxTimeMS', () => {
					// What was above the limit may be allowed now. What isn't any more is refused by "Find", which says why.
					const { string: text, valid } = getState().fields.maxTimeMS;
					if (!valid) dispatch(changeField('maxTimeMS', text));
				}),
			);
			// The tab was opened for the documents that this query finds.
			if (query) dispatch(applyQuery('crud'));
			dispatch(fetchQueryHistory());
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		ai: skyloftAiServiceLocator,
		track: connectionTelemetryLocator,
		dataService: dataServiceLocator,
		preferences: preferencesLocator,
		logger: createLoggerLocator('GANNET-QUERY-BAR-UI'),
		recentQueryStorageAccess: recentQueryStorageAccessLocator,
		favoriteQueryStorageAccess: favoriteQueryStorageAccessLocator,
	},
);

/** The form of the query bar, at the place in a sub-tab where it belongs. Outside of a collection there is none. */
export const QueryBarComponent = (props: QueryBarFormProps) =>
	queryBarStore.useOptionalStore() && <QueryBarForm {...props} />;
