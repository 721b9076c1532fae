/*
 * Keeps what a tab knows about the sharding of its collection, as a state whose fields depend on
 * its status. Loading leads from NOT_READY to the status that the cloud service reports;
 * submitting leads to SHARDING, and cancelling or unmanaging leads back to UNSHARDED or, where a
 * key is known, to INCOMPLETE_SHARDING_SETUP. The reducer first looks up whether an action means
 * something in the present status, which keeps late answers from undoing what the user has done
 * since. The thunks get their services and the slot for the running poll from here as well.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { closeToast, openToast } from '@gannet/gannet-components/page';
import type { Logger } from '@gannet/gannet-logging';
import type { SkyloftGlobalWritesService } from '../global-writes-service';
import type { ManagedNamespace, ShardKey, ShardZone } from '../sharding';

/** Those of a collection that has a shard key, whoever has given it that. */
type KeyStatus =
	/** A fitting one, but the cloud service doesn't place the documents. */
	| 'INCOMPLETE_SHARDING_SETUP'
	/** One that doesn't begin with the location. */
	| 'SHARD_KEY_INVALID'
	/** Another one than was asked for. */
	| 'SHARD_KEY_MISMATCH'
	| 'SHARD_KEY_CORRECT';

/** The one thing that the user is having done. */
export type UserAction = 'submitForSharding' | 'cancelSharding' | 'unmanageNamespace';

/**
 * What stays valid when the status changes. The reducer carries these over and adds the fields of
 * the new status.
 */
interface Facts {
	readonly namespace: string;
	/** Empty until they are fetched, which is worth it only for a sharded collection. */
	readonly shardZones: readonly ShardZone[];
	/** How the user wants the collection to be sharded. */
	readonly managedNamespace?: ManagedNamespace;
	/**
	 * Set when a request starts and gone when it has finished or failed. While it is set, no
	 * second action may begin.
	 */
	readonly userActionInProgress?: UserAction;
}

export type GlobalWritesState = Facts &
	(
		| { readonly status: 'NOT_READY' | 'UNSHARDED' }
		| { readonly status: 'LOADING_ERROR'; readonly loadingError: string }
		/** The cloud service is at it. A collection that had a key keeps it. */
		| { readonly status: 'SHARDING'; readonly shardKey?: ShardKey }
		| { readonly status: 'SHARDING_ERROR'; readonly shardingError: string }
		| { readonly status: KeyStatus; readonly shardKey: ShardKey }
	);

export type ShardingStatus = GlobalWritesState['status'];
/**
 * Without SHARDING, whose key is optional: here a key is certain.
 */
export type StateWithShardKey = Extract<GlobalWritesState, { status: KeyStatus }>;

/**
 * An action of the user comes in three steps: started, then either finished or errored. The others
 * bring answers of the cloud service.
 */
type GlobalWritesAction =
	| { type: 'global-writes/LoadingStarted' }
	| { type: 'global-writes/LoadingFailed'; error: string }
	| { type: 'global-writes/ManagedNamespaceFetched'; managedNamespace?: ManagedNamespace }
	| { type: 'global-writes/NamespaceShardingErrorFetched'; error: string }
	| { type: 'global-writes/NamespaceShardKeyFetched'; shardKey?: ShardKey }
	| { type: 'global-writes/ShardZonesFetched'; shardZones: readonly ShardZone[] }
	| { type: 'global-writes/SubmittingForShardingStarted' }
	| { type: 'global-writes/SubmittingForShardingFinished'; managedNamespace?: ManagedNamespace }
	| { type: 'global-writes/SubmittingForShardingErrored' }
	| { type: 'global-writes/CancellingShardingStarted' }
	| { type: 'global-writes/CancellingShardingFinished' }
	| { type: 'global-writes/CancellingShardingErrored' }
	| { type: 'global-writes/UnmanagingNamespaceStarted' }
	| { type: 'global-writes/UnmanagingNamespaceFinished' }
	| { type: 'global-writes/UnmanagingNamespaceErrored' };

/**
 * The statuses in which an answer about the key is still awaited. After a cancel the status is no
 * longer among them, so a poll's late answer is ignored.
 */
const undecided: ShardingStatus[] = ['NOT_READY', 'SHARDING'];
/**
 * INCOMPLETE_SHARDING_SETUP belongs here because resuming the management is a submission too.
 */
const shardable: ShardingStatus[] = ['UNSHARDED', 'SHARDING_ERROR', 'INCOMPLETE_SHARDING_SETUP'];
const cancellable: ShardingStatus[] = ['SHARDING', 'SHARDING_ERROR'];
/**
 * The statuses with both a key and an entry at the cloud service that can be removed.
 */
const managed: ShardingStatus[] = ['SHARD_KEY_CORRECT', 'SHARD_KEY_MISMATCH'];

/** The statuses in which an action means something. In any other it changes nothing; those that aren't here always do. */
const statusesByAction: { readonly [Type in GlobalWritesAction['type']]?: ShardingStatus[] } = {
	'global-writes/LoadingStarted': ['LOADING_ERROR'],
	'global-writes/LoadingFailed': undecided,
	'global-writes/ManagedNamespaceFetched': ['NOT_READY'],
	'global-writes/NamespaceShardingErrorFetched': undecided,
	'global-writes/NamespaceShardKeyFetched': undecided,
	'global-writes/SubmittingForShardingStarted': shardable,
	'global-writes/SubmittingForShardingFinished': ['NOT_READY', ...shardable],
	'global-writes/CancellingShardingStarted': cancellable,
	'global-writes/CancellingShardingFinished': cancellable,
	'global-writes/UnmanagingNamespaceStarted': managed,
	'global-writes/UnmanagingNamespaceFinished': managed,
};

/**
 * Goes by position: location by range first, then the user's field; further fields don't matter.
 * If customerId is wanted, hashed and not unique, the key { location: 1, customerId: "hashed",
 * more: 1 } is SHARD_KEY_CORRECT, and the same key made unique is SHARD_KEY_MISMATCH.
 */
function getKeyStatus({ fields: [first, second], isUnique }: ShardKey, wanted?: ManagedNamespace): KeyStatus {
	// Comes before the question of management, so an unfit key is invalid even if nobody has asked
	// for one.
	if (first?.name !== 'location' || first.type !== 'RANGE' || !second) return 'SHARD_KEY_INVALID';
	if (!wanted) return 'INCOMPLETE_SHARDING_SETUP';
	// Comparing with true makes a missing hashed flag count as not hashed.
	const isWanted =
		wanted.customShardKey === second.name &&
		wanted.isShardKeyUnique === isUnique &&
		(wanted.isCustomShardKeyHashed === true) === (second.type === 'HASHED');
	return isWanted ? 'SHARD_KEY_CORRECT' : 'SHARD_KEY_MISMATCH';
}

function reduce(state: GlobalWritesState, action: GlobalWritesAction): GlobalWritesState {
	// An action that isn't in the table yields undefined here, not false, and goes on to the
	// switch. Returning the same state also means that a poll which finds the sharding still going
	// on doesn't touch an action in progress.
	if (statusesByAction[action.type]?.includes(state.status) === false) return state;
	const { namespace, shardZones, managedNamespace } = state;
	// The action in progress is left out on purpose: a state built from these facts has none,
	// which is how a finished request clears it.
	const facts = { namespace, shardZones, managedNamespace };
	const shardKey = 'shardKey' in state ? state.shardKey : undefined;
	/** The key stays on the cluster whatever becomes of its management. */
	const unmanaged = (): GlobalWritesState =>
		shardKey
			? { namespace, shardZones, status: 'INCOMPLETE_SHARDING_SETUP', shardKey }
			: { namespace, shardZones, status: 'UNSHARDED' };
	switch (action.type) {
		case 'global-writes/LoadingStarted':
			// Forgets the managed namespace, which is about to be fetched anew, but keeps the
			// zones.
			return { namespace, shardZones, status: 'NOT_READY' };
		case 'global-writes/LoadingFailed':
			return { ...facts, status: 'LOADING_ERROR', loadingError: action.error };
		case 'global-writes/ManagedNamespaceFetched':
			// The status stays NOT_READY, because the key is still to be fetched.
			return { ...state, managedNamespace: action.managedNamespace };
		case 'global-writes/NamespaceShardingErrorFetched':
			return { ...facts, status: 'SHARDING_ERROR', shardingError: action.error };
		case 'global-writes/NamespaceShardKeyFetched':
			return action.shardKey
				? { ...facts, status: getKeyStatus(action.shardKey, managedNamespace), shardKey: action.shardKey }
				: { ...facts, status: 'UNSHARDED' };
		case 'global-writes/ShardZonesFetched':
			// Accepted in any status, since zones say nothing about where the collection stands.
			return { ...state, shardZones: action.shardZones };
		case 'global-writes/SubmittingForShardingStarted':
			return { ...state, userActionInProgress: 'submitForSharding' };
		case 'global-writes/CancellingShardingStarted':
			return { ...state, userActionInProgress: 'cancelSharding' };
		case 'global-writes/UnmanagingNamespaceStarted':
			return { ...state, userActionInProgress: 'unmanageNamespace' };
		case 'global-writes/SubmittingForShardingFinished':
			// A submission brings the new entry along. When loading finds the collection still
			// being sharded, there is none in the action and the known one stays. The key is kept
			// for a resumed collection, so cancelling that leads back to
			// INCOMPLETE_SHARDING_SETUP.
			return { ...facts, managedNamespace: action.managedNamespace ?? managedNamespace, status: 'SHARDING', shardKey };
		case 'global-writes/CancellingShardingFinished':
		case 'global-writes/UnmanagingNamespaceFinished':
			return unmanaged();
		case 'global-writes/SubmittingForShardingErrored':
		case 'global-writes/CancellingShardingErrored':
		case 'global-writes/UnmanagingNamespaceErrored':
			// The status is the one from before the request, so the user can try again from there.
			return { ...state, userActionInProgress: undefined };
		default:
			return state;
	}
}

interface GlobalWritesServices {
	globalWritesService: SkyloftGlobalWritesService;
	/**
	 * A reference rather than the value, so a thunk reads the connection as it is when it runs.
	 */
	connectionInfoRef: { readonly current: ConnectionInfo };
	logger: Pick<Logger, 'log' | 'veltoLogId'>;
	openToast: typeof openToast;
	closeToast: typeof closeToast;
	/** Ends the poll that runs. */
	pollRef: { current?: AbortController };
	/** Aborted with the tab. */
	signal: AbortSignal;
}

export type GlobalWritesThunk<Result = void> = FeatureThunk<
	Result,
	GlobalWritesState,
	GlobalWritesServices,
	GlobalWritesAction
>;

export const globalWritesStore = createFeatureStore<GlobalWritesState, GlobalWritesServices, GlobalWritesAction>(
	reduce,
);
