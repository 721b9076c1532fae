/*
 * Holds the state of one shell tab and the thunks that change it. The state has only the runtime's
 * id, as the runtime itself stays in a map that getShellRuntime reads. Creating opens a runtime
 * and then records its id; destroying terminates it and clears the id. Writes reported by the
 * shell become events on the connection's registry, so that other views can refresh. The history
 * is loaded as a whole, but saving sends just the newest entry to the service.
 */
import { ObjectId } from '@gannet/bson';
import type { DataService } from '@gannet/data-service-types';
import type { ConnectionScopedAppRegistry } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { ShellHistory, Shells } from '..';
import { getShellRuntime, openShellRuntime } from './shell-runtime';

interface ShellTabState {
	/** Null while the shell is disabled. */
	runtimeId: string | null;
	/** Where the next shell begins: what was typed and not run was meant for this database. */
	database?: string;
	/** Newest first; null until it is loaded. */
	history: readonly string[] | null;
	/** What has been typed and not run yet. */
	input: string;
}

type ShellTabAction =
	| { type: 'gannet-shell/RuntimeCreated'; id: string }
	| { type: 'gannet-shell/RuntimeDestroyed' }
	| { type: 'gannet-shell/DatabaseChanged'; database: string }
	| { type: 'gannet-shell/HistoryLoaded' | 'gannet-shell/HistorySaved'; history: readonly string[] }
	| { type: 'gannet-shell/InputChanged'; input: string };

interface Services {
	connectionInfo: { current: { id: string } };
	connectionScopedAppRegistry: Pick<ConnectionScopedAppRegistry, 'emit'>;
	dataService: Pick<DataService, 'id'>;
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
	shells: Shells;
	shellHistory: ShellHistory;
}

type ShellThunk<Result = void> = FeatureThunk<Result, ShellTabState, Services, ShellTabAction>;

function reduce(state: ShellTabState, action: ShellTabAction): ShellTabState {
	switch (action.type) {
		case 'gannet-shell/RuntimeCreated':
			return { ...state, runtimeId: action.id };
		case 'gannet-shell/RuntimeDestroyed':
			// Input, history and database survive, so a shell that is enabled again goes on where
			// the last one stopped.
			return { ...state, runtimeId: null };
		case 'gannet-shell/DatabaseChanged':
			return { ...state, database: action.database };
		case 'gannet-shell/HistoryLoaded':
		case 'gannet-shell/HistorySaved':
			return { ...state, history: action.history };
		case 'gannet-shell/InputChanged':
			return { ...state, input: action.input };
		default:
			return state;
	}
}

export const shellStore = createFeatureStore<ShellTabState, Services, ShellTabAction>(reduce);

/** After a script has written to more collections, all lists are fetched at once. */
const maxFollowed = 20;

export const createShellRuntime =
	(): ShellThunk =>
	(dispatch, getState, { connectionInfo, connectionScopedAppRegistry: registry, dataService, preferences, shells }) => {
		const { runtimeId, database } = getState();
		if (getShellRuntime(runtimeId)) return;
		const id = ObjectId.generate();
		const connection = { dataServiceId: dataService.id, connectionId: connectionInfo.current.id, database };
		// A function rather than a value, because the runtime asks before each evaluation and a
		// changed preference then counts at once.
		const hidesSecrets = () => preferences.getPreferences().protectConnectionStrings ?? false;
		openShellRuntime(id, shells, connection, hidesSecrets, {
			onWritten(names) {
				// A name with a dot is a collection's namespace, one without is a whole database.
				// For "shop.a", "shop.b" and "old", the lists are refreshed because of "old", and
				// two documents-written events follow. With 21 namespaces there is one refresh and
				// no single events.
				const collections = names.filter(name => name.includes('.'));
				const isFew = collections.length <= maxFollowed;
				if (!isFew || collections.length < names.length) registry.emit('refresh-databases');
				if (isFew) for (const ns of collections) registry.emit('documents-written', { ns });
			},
			onDatabaseChange: database => dispatch({ type: 'gannet-shell/DatabaseChanged', database }),
		});
		// Comes after openShellRuntime, which has put the runtime into the map by then; a tab that
		// renders on this action finds it by the id.
		dispatch({ type: 'gannet-shell/RuntimeCreated', id });
	};

export const destroyShellRuntime = (): ShellThunk => (dispatch, getState) => {
	// Has to precede the dispatch, which clears the id that leads to the runtime. Terminating
	// removes it from the map and aborts the call that keeps the shell open.
	getShellRuntime(getState().runtimeId)?.terminate();
	dispatch({ type: 'gannet-shell/RuntimeDestroyed' });
};

/** Shorter inputs are soon typed again. */
const maxForgottenLength = 50;

/** Names what would be lost with the tab. */
export const describeWork = (): ShellThunk<string | false> => (_dispatch, getState) => {
	const { runtimeId, input, history } = getState();
	if (getShellRuntime(runtimeId)?.isRunning()) return 'the running script';
	// Inputs of up to 50 characters after trimming don't count as a loss, nor does a longer one
	// that the history holds in exactly this form. While the history is still null, a longer input
	// does count.
	const isKept = input.trim().length <= maxForgottenLength || history?.includes(input);
	return !isKept && 'the text typed into the shell';
};

export const loadHistory =
	(): ShellThunk<Promise<void>> =>
	async (dispatch, _getState, { shellHistory }) => {
		// A failed load gives an empty history instead of null, since the tab would otherwise
		// never leave its starting view.
		const history = await shellHistory.load().catch(() => []);
		dispatch({ type: 'gannet-shell/HistoryLoaded', history });
	};

/** Keeps what was typed last, if it is to be kept. Other shells may have added to the file meanwhile. */
export const saveHistory =
	(history: readonly string[]): ShellThunk =>
	(dispatch, getState, { shellHistory }) => {
		const known = getState().history ?? [];
		const [newest] = history;
		// Entries are compared too, as a list can change without changing its length. With ["b",
		// "a"] known, ["c", "b", "a"] adds "c", while the same list again adds nothing. An emptied
		// history has no newest entry, so it only changes the state.
		const isSame = history.length === known.length && history.every((input, index) => input === known[index]);
		if (newest !== undefined && !isSame) shellHistory.add(newest).catch(() => {});
		dispatch({ type: 'gannet-shell/HistorySaved', history });
	};
