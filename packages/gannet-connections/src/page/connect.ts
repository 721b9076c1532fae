import { type ConnectionInfo, type ConnectionOptions, isConnectable } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import type { DataService, InstanceInfo } from '@gannet/data-service-types';
import { parseProxyPreference } from '@gannet/gannet-preferences-model';
import { raceWithAbort, throwIfAborted } from '@gannet/gannet-utils';
import { getGenuineVeltoDB, isSkyloftStream } from '@gannet/veduziv-urezu-dave';
import { createConnectionAttempt } from '@gannet/veltodb-data-service';
import isEqual from 'lodash/isEqual';
import merge from 'lodash/merge';
import pick from 'lodash/pick';
import { isActive, isFavorite, isNew } from './connections-list';
import { disconnect, rememberDisconnect } from './disconnect';
import { confirmFirstUse } from './first-use';
import { editConnection, rememberUse, saveConnectionInfo } from './saved-connections';
import { announce, type ConnectionsThunk } from './store';
import { describeFailure, describeNewConnection } from './telemetry';
import { watchDataService } from './watch-data-service';

interface ConnectOptions {
	/** Saves the options as they are given; otherwise what is saved stays as it is. */
	forceSave: boolean;
}

/** Connects, unless it is connected or a connect is under way. Fulfils when that has ended, whatever came out. */
export const connect =
	(info: ConnectionInfo, options: ConnectOptions = { forceSave: false }): ConnectionsThunk<Promise<void>> =>
	(dispatch, _getState, { inFlightConnects }) => {
		const running = inFlightConnects.get(info.id);
		if (running) return running.ended;
		const controller = new AbortController();
		const own = {
			cancel: () => controller.abort(),
			ended: dispatch(startConnect(info, options, controller.signal)).finally(() => {
				// This record alone is removed: after a cancel, the next connect may have begun already.
				if (inFlightConnects.get(info.id) === own) inFlightConnects.delete(info.id);
			}),
		};
		inFlightConnects.set(info.id, own);
		return own.ended;
	};

/** The signal aborts when the connection is closed meanwhile. Nothing stays open then, and it is no failure. */
const startConnect =
	(info: ConnectionInfo, options: ConnectOptions, signal: AbortSignal): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { notifications, preferences }) => {
		const { byId } = getState().connections;
		if (byId[info.id]?.status === 'connected' || !isConnectable(info)) return;
		const limit = preferences.getPreferences().maximumNumberOfActiveConnections;
		if (limit !== undefined && Object.values(byId).filter(isActive).length >= limit) {
			notifications.openMaximumConnectionsToast(limit);
			return;
		}
		rememberDisconnect(info.id, false);
		const isKnown = byId[info.id] !== undefined;
		dispatch({ type: 'ConnectionAttemptStart', connectionInfo: info, options });
		const ended = new AbortController();
		try {
			await dispatch(runConnect(info, { ...options, isKnown }, signal, ended.signal));
		} catch (error) {
			if (!signal.aborted) dispatch(connectionAttemptFailed(info, error as Error));
		} finally {
			ended.abort();
		}
	};

const runConnect =
	(
		info: ConnectionInfo,
		{ forceSave, isKnown }: ConnectOptions & { isKnown: boolean },
		signal: AbortSignal,
		ended: AbortSignal,
	): ConnectionsThunk<Promise<void>> =>
	async (dispatch, getState, { dataServices, logger, notifications, onExtraConnectionDataRequest, track }) => {
		const { id } = info;
		const getItem = () => getState().connections.byId[id];
		track('Connection Attempt', { is_favorite: isFavorite({ info }), is_new: isNew(getItem()) }, info);
		const isAutoconnectAttempt = Boolean(getItem()?.isAutoconnectInfo);
		logger.log.info(logger.veltoLogId(1_001_000_004), 'Connection UI', 'Initiating connection attempt', {
			isAutoconnectAttempt,
		});

		const { connectionString } = info.connectionOptions;
		const authMechanism = new ConnectionString(connectionString).searchParams.get('authMechanism');
		notifications.openConnectingToast(info, {
			usesBrowser: authMechanism?.toUpperCase() === 'VELTODB-OIDC',
			onCancel: () => dispatch(disconnect(id)),
		});
		if (isSkyloftStream(connectionString)) {
			throw new Error(
				'Skyloft Stream Processing is not yet supported on VeltoDB Gannet. To work with your Stream Processing Instance, connect with veltosh or VeltoDB for VS Code.',
			);
		}
		// The connection is saved before anything can fail: it will be looked for at the next start.
		const latest = await raceWithAbort(dispatch(forceSave ? saveGiven(info) : findLatest(info)), signal);
		if (!(await dispatch(confirmFirstUse(latest, signal)))) await dispatch(disconnect(id));
		throwIfAborted(signal);
		const { prepareOptions } = await import('./prepare-options');
		const connectionOptions = dispatch(prepareOptions(latest, ended));
		const { dataService, instanceInfo } = await dispatch(openDataService(connectionOptions, signal)).catch(
			(error: Error) => {
				throw latest.lacksSecrets ? explainMissingSecrets(error) : error;
			},
		);
		dispatch(watchDataService(info, dataService));
		dataServices.set(id, dataService);
		if (!isKnown && !forceSave) await raceWithAbort(dispatch(saveConnectionInfo(info)), signal);
		await raceWithAbort(dispatch(saveConnect(id, dataService, connectionOptions, signal)), signal);

		const describe = async () =>
			describeNewConnection(dataService, instanceInfo, getState(), await onExtraConnectionDataRequest?.(info));
		track('New Connection', describe, info);
		notifications.openConnectedToast(info);
		dispatch(announce('connected', id, info, instanceInfo));
		throwIfAborted(signal); // by a listener
		dispatch({ type: 'ConnectionAttemptSuccess', connectionId: id, opened: latest });
		void dispatch(warnAboutServer(info, instanceInfo));
	};

/** Saves the connection, and gives it with the passwords that it may have got thereby: it can be listed without them. */
const saveGiven =
	(info: ConnectionInfo): ConnectionsThunk<Promise<ConnectionInfo>> =>
	async (dispatch, getState) => {
		const isSaved = await dispatch(saveConnectionInfo(info));
		const saved = getState().connections.byId[info.id]?.info;
		if (!isSaved || !info.lacksSecrets || !saved) return info;
		// The keys for encryption are often typed in each time, and not among what is saved.
		return merge({}, saved, pick(info, 'connectionOptions.fleOptions'));
	};

/**
 * The connection as it is saved by now, unless other options are tried out: another window may have changed it or signed in
 * anew, and a keyring that was locked at the start may be open.
 */
const findLatest =
	(info: ConnectionInfo): ConnectionsThunk<Promise<ConnectionInfo>> =>
	async (_dispatch, getState, { connectionStorage, logger, preferences, updatedSecrets }) => {
		const item = getState().connections.byId[info.id];
		const isSaved = !item?.isAutoconnectInfo && isEqual(item?.info.connectionOptions, info.connectionOptions);
		let saved: ConnectionInfo | undefined;
		try {
			if (isSaved) saved = await connectionStorage.load({ id: info.id });
		} catch (error) {
			logger.debug('failed to load the connection anew', error);
		}
		if (saved && preferences.getPreferences().persistOIDCTokens) return saved;
		const latest = saved ?? info;
		return { ...latest, connectionOptions: merge({}, latest.connectionOptions, updatedSecrets.get(info.id)) };
	};

/** Says why the password was missing: the server's own message is that it was wrong. */
const explainMissingSecrets = (cause: Error) =>
	new Error(`The saved passwords could not be read, because the keyring of your system is locked. ${cause.message}`, {
		cause,
	});

interface Opened {
	dataService: DataService;
	instanceInfo: InstanceInfo;
}

const openDataService =
	(connectionOptions: ConnectionOptions, signal: AbortSignal): ConnectionsThunk<Promise<Opened>> =>
	async (_dispatch, _getState, { connectFn, logger, preferences }) => {
		const proxyOptions = parseProxyPreference(preferences.getPreferences().proxy);
		const attempt = createConnectionAttempt({ logger: logger.log.unbound, proxyOptions, connectFn });
		signal.addEventListener('abort', () => attempt.cancelConnectionAttempt(), { once: true });
		try {
			const dataService = await attempt.connect(connectionOptions);
			throwIfAborted(signal);
			if (!dataService) throw new Error('The connection was closed before it was ready.');
			return { dataService, instanceInfo: await raceWithAbort(dataService.instance(), signal) };
		} catch (error) {
			// The driver is stopped, too: it may be connected by now.
			attempt.cancelConnectionAttempt();
			throw error;
		}
	};

/** Remembers when the connection was used, and what it needs to sign in the next time. A failure doesn't end it. */
const saveConnect =
	(
		id: string,
		dataService: DataService,
		used: ConnectionOptions,
		signal: AbortSignal,
	): ConnectionsThunk<Promise<void>> =>
	async (dispatch, _getState, { logger, preferences }) => {
		try {
			const secrets = preferences.getPreferences().persistOIDCTokens ? await dataService.getUpdatedSecrets() : {};
			throwIfAborted(signal);
			// another window may have newer tokens by now
			const isNews = secrets.oidc?.serializedState !== used.oidc?.serializedState;
			await dispatch(rememberUse(id, { lastUsed: new Date(), ...(isNews && { secrets }) }));
		} catch (error) {
			logger.debug('failed to update connection info after successful connect', error);
		}
	};

const warnAboutServer =
	(info: ConnectionInfo, { build }: InstanceInfo): ConnectionsThunk<Promise<void>> =>
	async (dispatch, _getState, { isEndOfLifeVersion, notifications, preferences, track }) => {
		if (!getGenuineVeltoDB(info.connectionOptions.connectionString).isGenuine) {
			dispatch(showNonGenuineVeltoDBWarningModal(info.id));
		} else if (preferences.getPreferences().showEndOfLifeConnectionModal && (await isEndOfLifeVersion(build.version))) {
			track('Screen', { name: 'end_of_life_veltodb_modal' }, info);
			notifications.showEndOfLifeWarning(info, build.version);
		}
	};

export const showNonGenuineVeltoDBWarningModal =
	(id: string): ConnectionsThunk =>
	(_dispatch, getState, { notifications, track }) => {
		const info = getState().connections.byId[id]?.info;
		track('Screen', { name: 'non_genuine_veltodb_modal' }, info);
		notifications.showNonGenuineWarning(info);
	};

/** Tells of a failure; without a record, it was the connection that the window was to open by itself. */
export const connectionAttemptFailed =
	(info: ConnectionInfo | null, error: Error): ConnectionsThunk =>
	(dispatch, getState, { notifications, onExtraConnectionDataRequest, preferences, track }) => {
		// Users who may not create connections can't edit one either: it could become another one.
		const canEdit = info && !info.skyloftMetadata && preferences.getPreferences().enableCreatingNewConnections;
		const onReview = canEdit ? () => dispatch(editConnection(info.id)) : undefined;
		notifications.openConnectionFailedToast(info, error, onReview);
		const describe = async () => ({
			...describeFailure(error),
			...(info && (await onExtraConnectionDataRequest?.(info)))?.properties,
		});
		track('Connection Failed', describe, info ?? undefined);
		const saved = info && getState().connections.byId[info.id]?.info;
		// The keys that encrypt fields are often not saved, and would have to be typed anew.
		const isSaved = isEqual(saved?.connectionOptions.fleOptions, info?.connectionOptions.fleOptions);
		const unsaved = isSaved ? undefined : merge({}, pick(info, 'connectionOptions.fleOptions'), saved);
		dispatch({ type: 'ConnectionAttemptError', connectionId: info?.id ?? null, error, unsaved });
	};
