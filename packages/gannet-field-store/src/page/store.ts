import type { Document } from '@gannet/bson';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { Logger } from '@gannet/gannet-logging';
import { parseSchema } from '@gannet/veltodb-schema';
import { mergeFields, type NamespaceFields, type SeenField } from './fields';

/** By connection, then by namespace. */
type FieldsState = Readonly<Record<string, Readonly<Record<string, NamespaceFields>>>>;

interface Place {
	connectionInfoId: string;
	namespace: string;
}

type FieldsAction =
	| ({ type: 'field-store/DOCUMENTS_UPDATED' | 'field-store/SCHEMA_UPDATED'; schemaFields: SeenField[] } & Place)
	| { type: 'field-store/CONNECTION_DISCONNECTED'; connectionInfoId: string };

const unknownFields: NamespaceFields = new Map();

export const getFields = (state: FieldsState, { connectionInfoId, namespace }: Place): NamespaceFields =>
	state[connectionInfoId]?.[namespace] ?? unknownFields;

function reduce(state: FieldsState, action: FieldsAction): FieldsState {
	switch (action.type) {
		case 'field-store/DOCUMENTS_UPDATED':
		case 'field-store/SCHEMA_UPDATED': {
			const { connectionInfoId, namespace, schemaFields } = action;
			const fields = mergeFields(getFields(state, action), schemaFields);
			return { ...state, [connectionInfoId]: { ...state[connectionInfoId], [namespace]: fields } };
		}
		case 'field-store/CONNECTION_DISCONNECTED': {
			const { [action.connectionInfoId]: _, ...rest } = state;
			return rest;
		}
		default:
			return state;
	}
}

type Services = { logger: Logger };

export const fieldStore = createFeatureStore<FieldsState, Services, FieldsAction>(reduce);

/** Learns the fields of documents. A failure costs completions only, so it never reaches who fetched the documents. */
export function learnFromDocuments(
	place: Place,
	documents: readonly Document[],
): FeatureThunk<Promise<void>, FieldsState, Services, FieldsAction> {
	return async (dispatch, _getState, { logger: { log, veltoLogId } }) => {
		try {
			const { fields } = await parseSchema(documents, { storeValues: false });
			dispatch({ type: 'field-store/DOCUMENTS_UPDATED', ...place, schemaFields: fields });
		} catch (error) {
			log.warn(veltoLogId(1_001_000_328), 'Field Store', 'Failed to generate schema for documents', {
				error: (error as Error).message,
			});
		}
	};
}
