import type { Document } from '@gannet/bson';
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { connectionsLocator, useConnectionInfo, useConnectionInfoRef } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { type ReactNode, useMemo } from 'react';
import type { NamespaceFields, SeenField } from './fields';
import { fieldStore, getFields, learnFromDocuments } from './store';

export type { NamespaceFields } from './fields';

/** Remembers which fields the documents of each collection have. Stands around everything that shows documents. */
export const FieldStore = registerGannetPlugin(
	{
		name: 'FieldStore',
		component: ({ children }: { children?: ReactNode }) => children,
		activate(_props, { connections, logger }, { on, cleanup }) {
			const { store, context } = fieldStore.activate({}, { logger });
			on(connections, 'disconnected', connectionInfoId =>
				store.dispatch({ type: 'field-store/CONNECTION_DISCONNECTED', connectionInfoId }),
			);
			return { store, context, deactivate: cleanup };
		},
	},
	{ connections: connectionsLocator, logger: createLoggerLocator('GANNET-FIELDS-STORE') },
);

/** How features tell which documents they have seen on their connection. */
export interface FieldStoreService {
	/** Never fails. */
	updateFieldsFromDocuments(namespace: string, documents: readonly Document[]): Promise<void>;
	/** With the result of a schema analysis. */
	updateFieldsFromSchema(namespace: string, schema: { fields: SeenField[] }): void;
}

export const fieldStoreServiceLocator = createServiceLocator(function useFieldStoreService(): FieldStoreService {
	const { dispatch } = fieldStore.useStore();
	const connection = useConnectionInfoRef();
	return useMemo(
		() => ({
			updateFieldsFromDocuments: (namespace, documents) =>
				dispatch(learnFromDocuments({ connectionInfoId: connection.current.id, namespace }, documents)),
			updateFieldsFromSchema: (namespace, { fields: schemaFields }) =>
				void dispatch({
					type: 'field-store/SCHEMA_UPDATED',
					connectionInfoId: connection.current.id,
					namespace,
					schemaFields,
				}),
		}),
		[dispatch, connection],
	);
}, 'fieldStoreServiceLocator');

/** The known fields of a collection of the enclosing connection. */
export function useNamespaceFields(namespace: string): NamespaceFields {
	const { id: connectionInfoId } = useConnectionInfo();
	return fieldStore.useSelector(state => getFields(state, { connectionInfoId, namespace }));
}

/** The known fields of a collection, as editors offer them. */
export function useAutocompleteFields(namespace: string) {
	const fields = useNamespaceFields(namespace);
	return useMemo(
		() =>
			Array.from(fields, ([path, { type }]) => ({
				name: path,
				value: path,
				score: 1,
				meta: 'field',
				// The lowest, so that no completer leaves a field out for the version of the server.
				version: '0.0.0',
				description: [type].flat().join(' | '),
			})),
		[fields],
	);
}
