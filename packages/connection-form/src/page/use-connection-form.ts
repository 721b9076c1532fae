import type { ConnectionInfo } from '@gannet/connection-info';
import { useEffectOnChange } from '@gannet/gannet-components/page';
import isEqual from 'lodash/isEqual';
import { useEffect, useReducer, useState } from 'react';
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
	/** Told whether the form holds anything that the user would lose with it. */
	onTouchedChange?: (isTouched: boolean) => void;
}

/** The edited connection, and the ways to hand it over. */
export function useConnectionForm({
	initialConnectionInfo,
	connectionErrorMessage,
	onSaveClicked,
	onConnectClicked,
	onSaveAndConnectClicked,
	onTouchedChange,
}: ConnectionFormInput) {
	const isLockedAtFirst = useConnectionFormSetting('protectConnectionStringsForNewConnections');
	const getInitialState = () => {
		const state = getInitialConnectionFormState(initialConnectionInfo);
		return isLockedAtFirst ? { ...state, enableEditingConnectionString: false } : state;
	};
	const [state, dispatch] = useReducer(connectionFormReducer, undefined, getInitialState);
	const [untouched, setUntouched] = useState(state);
	const isTouched =
		!isEqual(state.connectionOptions, untouched.connectionOptions) ||
		!isEqual(state.personalizationOptions, untouched.personalizationOptions);
	useEffectOnChange(() => {
		// What the user has typed stays, whatever becomes of the saved connection meanwhile.
		if (isTouched) return;
		const newState = getInitialState();
		setUntouched(newState);
		dispatch({ type: 'set-connection-form-state', newState });
	}, [initialConnectionInfo, isLockedAtFirst]);
	useEffect(() => onTouchedChange?.(isTouched), [isTouched]);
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
