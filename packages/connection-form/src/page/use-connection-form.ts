import type { ConnectionInfo } from '@gannet/connection-info';
import { useEffectOnChange } from '@gannet/gannet-components/page';
import { useEffect, useReducer, useRef } from 'react';
import { connectionFormReducer, getInitialConnectionFormState } from '../form-state';
import { validateConnectionOptions } from '../validation';
import { useConnectionFormSetting } from './connection-form-settings';

export interface ConnectionFormInput {
	initialConnectionInfo: ConnectionInfo;
	/** Why the last attempt to connect has failed. */
	connectionErrorMessage?: string;
	/** Each of these three brings its button along. */
	onSaveClicked?: (info: ConnectionInfo) => void | Promise<void>;
	onConnectClicked?: (info: ConnectionInfo) => void;
	onSaveAndConnectClicked?: (info: ConnectionInfo) => void;
}

/** The edited connection, and the ways to hand it over. */
export function useConnectionForm({
	initialConnectionInfo,
	connectionErrorMessage,
	onSaveClicked,
	onConnectClicked,
	onSaveAndConnectClicked,
}: ConnectionFormInput) {
	const isLockedAtFirst = useConnectionFormSetting('protectConnectionStringsForNewConnections');
	const getInitialState = () => {
		const state = getInitialConnectionFormState(initialConnectionInfo);
		return isLockedAtFirst ? { ...state, enableEditingConnectionString: false } : state;
	};
	const [state, dispatch] = useReducer(connectionFormReducer, undefined, getInitialState);
	const untouched = useRef(state);
	useEffectOnChange(() => {
		// What the user has typed stays, whatever becomes of the saved connection meanwhile.
		const { connectionOptions, personalizationOptions } = untouched.current;
		const isTouched =
			state.connectionOptions !== connectionOptions || state.personalizationOptions !== personalizationOptions;
		if (isTouched) return;
		untouched.current = getInitialState();
		dispatch({ type: 'set-connection-form-state', newState: untouched.current });
	}, [initialConnectionInfo, isLockedAtFirst]);
	useEffect(() => {
		if (connectionErrorMessage) dispatch({ type: 'set-form-errors', errors: [{ message: connectionErrorMessage }] });
	}, [connectionErrorMessage]);

	const { connectionOptions, personalizationOptions } = state;
	const { name, color, isFavorite } = personalizationOptions;
	const info: ConnectionInfo = {
		...initialConnectionInfo,
		connectionOptions,
		savedConnectionType: isFavorite ? 'favorite' : 'recent',
		favorite: { name, color },
	};

	async function save() {
		try {
			await onSaveClicked?.(info);
		} catch (error) {
			const message = `Unable to save connection: ${(error as Error).message}`;
			dispatch({ type: 'set-form-errors', errors: [{ message }] });
		}
	}

	/** A connection may be saved unfinished, but not opened. */
	function connectWith(connect: (info: ConnectionInfo) => void) {
		const errors = validateConnectionOptions(connectionOptions);
		if (errors.length > 0) dispatch({ type: 'set-form-errors', errors });
		else connect(info);
	}

	return {
		state,
		dispatch,
		save: onSaveClicked && save,
		connect: onConnectClicked && (() => connectWith(onConnectClicked)),
		/** What Enter does. */
		submit: () => connectWith(onSaveAndConnectClicked ?? save),
	};
}
