/*
 * Builds the state of the connection form from a stored connection and moves it on with each
 * action. Edits of fields go through `handleConnectionFormFieldUpdate`, and its result is spread
 * over the state, so parts that it leaves out stay as they were. Warnings are worked out anew
 * after each such edit, while the other actions write their part of the state directly.
 */
import type { ConnectionInfo, ConnectionOptions } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import { defaultConnectionString, parseConnectionString } from './connection-string-parts';
import { type ConnectionFormFieldUpdate, handleConnectionFormFieldUpdate } from './field-updates';
import type { ConnectionFormError, ConnectionFormWarning } from './form-errors';
import { reparseEncryptedFieldConfigs } from './in-use-encryption';
import type { PersonalizationOptions } from './personalization';
import { getConnectionWarnings } from './warnings';

/** A connection while it is edited. */
export interface ConnectionFormState {
	connectionOptions: ConnectionOptions;
	personalizationOptions: PersonalizationOptions;
	errors: ConnectionFormError[];
	warnings: ConnectionFormWarning[];
	/** Whether the connection string itself can be typed into. */
	enableEditingConnectionString: boolean;
	/** A new connection has no secrets yet that would need protection. */
	allowEditingIfProtected: boolean;
}

export type ConnectionFormAction =
	| ConnectionFormFieldUpdate
	| { type: 'set-connection-form-state'; newState: Partial<ConnectionFormState> }
	| { type: 'set-enable-editing-connection-string'; enableEditing: boolean }
	| { type: 'set-form-errors'; errors: ConnectionFormError[] };

export function getInitialConnectionFormState(info: ConnectionInfo): ConnectionFormState {
	const { connectionOptions, favorite, savedConnectionType } = info;
	const [, errors] = parseConnectionString(connectionOptions.connectionString);
	// A missing name counts as empty, and only a name with some text is marked as dirty from the
	// start.
	const name = favorite?.name ?? '';
	return {
		connectionOptions: reparseEncryptedFieldConfigs(connectionOptions),
		personalizationOptions: {
			name,
			color: favorite?.color || undefined,
			isFavorite: savedConnectionType === 'favorite',
			isNameDirty: name !== '',
		},
		errors,
		warnings: getWarnings(connectionOptions, errors),
		enableEditingConnectionString: isUntouched(info),
		allowEditingIfProtected: isUntouched(info),
	};
}

/**
 * Tells whether a connection was never used and still has the default string. Both strings are
 * parsed before they are compared, so a mere difference in spelling that parsing evens out doesn't
 * count.
 */
function isUntouched({ lastUsed, connectionOptions }: ConnectionInfo): boolean {
	if (lastUsed) return false;
	try {
		const { href } = new ConnectionString(connectionOptions.connectionString);
		return href === new ConnectionString(defaultConnectionString).href;
	} catch {
		// The constructor throws for a string that it can't read, and such a string isn't the
		// default one.
		return false;
	}
}

/** Errors last until the next edit. */
export function connectionFormReducer(state: ConnectionFormState, action: ConnectionFormAction): ConnectionFormState {
	switch (action.type) {
		case 'set-connection-form-state':
			return { ...state, ...action.newState };
		case 'set-enable-editing-connection-string':
			return { ...state, enableEditingConnectionString: action.enableEditing };
		case 'set-form-errors':
			return { ...state, errors: action.errors };
		default: {
			const { connectionOptions, personalizationOptions } = state;
			const result = handleConnectionFormFieldUpdate(action, connectionOptions, personalizationOptions);
			// Without the empty list, a result that has no errors would leave the old ones of
			// `state` in place.
			const { errors = [] } = result;
			return { ...state, ...result, errors, warnings: getWarnings(result.connectionOptions, errors) };
		}
	}
}

const getWarnings = (options: ConnectionOptions, errors: ConnectionFormError[]): ConnectionFormWarning[] =>
	errors.length > 0 ? [] : getConnectionWarnings(options);
