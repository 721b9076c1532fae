/*
 * Runs the administration commands of a sharded cluster. Some methods send an admin command, while
 * others edit documents in the config database, namely settings for the whole cluster and
 * collections for a single namespace. Public methods hand their name and arguments to _begin, and
 * helpers with an underscore hold the work that several of them share. Where a command may be
 * unknown to the server, the promise goes through explainMissingCommand with a hint for the user.
 * The table at the end states the server versions for which a method is meant.
 */
import type { Document } from '@gannet/bson';
import { makerPage } from '@gannet/gannet-build-settings';
import type { Collection } from './collection/collection';
import type { AggregationCursor, RunCommandCursor } from './cursors';
import type { Database } from './database/database';
import { DatabaseGlobal } from './framework/database-global';
import { since } from './framework/metadata';
import { registerClass } from './framework/register-class';
import { isRecord } from './helpers/arguments';
import { explainMissingCommand } from './helpers/errors';
import { withoutAbsent } from './helpers/options';
import { getConfigDB } from './helpers/sharding';
import { getPrintableShardStatus } from './helpers/sharding-status';
import { CommandResult, type UpdateResult } from './results';

const optionalRecord = [undefined, 'object'];
/**
 * The entries follow the order namespace, key, unique, options. The third accepts a document as
 * well as a boolean, because options may be given in that place.
 */
const shardingTypes = ['string', 'object', [undefined, 'boolean', 'object'], optionalRecord];
/**
 * The last entry is true and not a type name, since a zone may be a string or null.
 */
const zoneRangeTypes = ['string', 'object', 'object', true] as const;
const rangeTypes = ['string', 'object', 'object'];

/**
 * This hint and the one from aliasOf begin with a full stop because they are meant to follow the
 * text of an error.
 */
const notOnVeltos = '. Are you connected to veltos?';
const aliasOf = (method: string) => `. This method aliases to ${method} which exists only for server versions > 3.4.`;

/** Whether the text of a version names 6.0.3 or a later one. */
function splitsNoChunks(version: unknown): boolean {
	// Cuts at dots and hyphens and reads the first three pieces: '6.0.3-rc1' gives 6, 0 and 3. A
	// missing version turns into an empty text, which counts as major version 0 and so as an old
	// server.
	const [major = 0, minor = 0, patch = 0] = String(version ?? '')
		.split(/[.-]/)
		.map(Number);
	// Gives false for 5.9.9 and 6.0.2, and true for 6.0.3, 6.1.0 and 7.0.0. The patch number
	// counts for 6.0 alone.
	return major > 6 || (major === 6 && (minor > 0 || patch >= 3));
}

/** Looks after a sharded cluster. Scripts name it `sh`. */
export class Shard extends DatabaseGlobal {
	/** What the cluster keeps of itself; warns where there may be no cluster. */
	_getConfigDB(): Promise<Database> {
		return getConfigDB(this._database);
	}

	/**
	 * Without a primaryShard the field is left out of the command, and the choice is the server's.
	 */
	async enableSharding(database: string, primaryShard?: string): Promise<Document> {
		this._begin('enableSharding', { database, primaryShard }, ['string', [undefined, 'string']]);
		const command = withoutAbsent({ enableSharding: database, primaryShard });
		return explainMissingCommand(this._database._runAdminCommand(command), notOnVeltos);
	}

	async commitReshardCollection(namespace: string): Promise<Document> {
		this._begin('commitReshardCollection', { namespace }, ['string']);
		return this._database._runAdminCommand({ commitReshardCollection: namespace });
	}

	async abortReshardCollection(namespace: string): Promise<Document> {
		this._begin('abortReshardCollection', { namespace }, ['string']);
		return this._database._runAdminCommand({ abortReshardCollection: namespace });
	}

	/**
	 * Sharding and resharding take the same arguments, so both go to _runShardCollection, where
	 * the method's name serves as the command's name too.
	 */
	async shardCollection(
		namespace: string,
		key: Document,
		unique?: boolean | Document | null,
		options?: Document,
	): Promise<Document> {
		return this._runShardCollection('shardCollection', { namespace, key, unique, options });
	}

	async reshardCollection(
		namespace: string,
		key: Document,
		unique?: boolean | Document | null,
		options?: Document,
	): Promise<Document> {
		return this._runShardCollection('reshardCollection', { namespace, key, unique, options });
	}

	/** The options may stand in the place of `unique`. */
	async _runShardCollection(method: string, args: Document): Promise<Document> {
		this._begin(method, args, shardingTypes);
		const { namespace, key, unique, options } = args;
		// A document in the place of unique is used as the options, and the fourth argument is
		// then ignored. Otherwise unique is added when it isn't undefined: true with {
		// numInitialChunks: 4 } gives { unique: true, numInitialChunks: 4 }. As options come later
		// in the spread, a unique inside them wins over the argument.
		const details = isRecord(unique) ? unique : { ...(unique !== undefined && { unique }), ...options };
		return explainMissingCommand(
			this._database._runAdminCommand({ [method]: namespace, key, ...details }),
			notOnVeltos,
		);
	}

	/**
	 * A config database passed by the caller is used as it is, which skips _getConfigDB and with
	 * it the warning about a missing cluster.
	 */
	async status(verbose = false, config?: Database): Promise<CommandResult> {
		const report = await getPrintableShardStatus(config ?? (await this._getConfigDB()), verbose);
		return new CommandResult('StatsResult', report);
	}

	async addShard(url: string): Promise<Document> {
		await this._getConfigDB();
		this._begin('addShard', { url }, ['string']);
		return this._database._runAdminCommand({ addShard: url });
	}

	async addShardToZone(shard: string, zone: string): Promise<Document> {
		this._begin('addShardToZone', { shard, zone }, ['string', 'string']);
		// The result isn't used. The call is made for the warning it gives when there may be no
		// cluster, and it has to come before the command to be of help.
		await this._getConfigDB();
		return this._database._runAdminCommand({ addShardToZone: shard, zone });
	}

	/**
	 * Works through addShardToZone, so that method's own checks run as well. If the command is
	 * missing, the hint names the method behind the alias, which the user never typed.
	 */
	async addShardTag(shard: string, tag: string): Promise<Document> {
		this._begin('addShardTag', { shard, tag }, ['string', 'string']);
		return explainMissingCommand(this.addShardToZone(shard, tag), aliasOf('addShardToZone'));
	}

	/** Without a zone, that is with null, the range belongs to none any more. */
	async updateZoneKeyRange(namespace: string, min: Document, max: Document, zone: string | null): Promise<Document> {
		this._begin('updateZoneKeyRange', { namespace, min, max, zone }, zoneRangeTypes);
		await this._getConfigDB();
		// A null zone is sent on as null. The removing methods rely on this, for they call this
		// method with null to detach a range.
		return this._database._runAdminCommand({ updateZoneKeyRange: namespace, min, max, zone });
	}

	async addTagRange(namespace: string, min: Document, max: Document, zone: string | null): Promise<Document> {
		this._begin('addTagRange', { namespace, min, max, zone }, zoneRangeTypes);
		return explainMissingCommand(this.updateZoneKeyRange(namespace, min, max, zone), aliasOf('updateZoneKeyRange'));
	}

	/**
	 * The range must be given by its bounds, as it was when the zone was assigned. There is no
	 * command of its own for the removal, just updateZoneKeyRange with null.
	 */
	async removeRangeFromZone(ns: string, min: Document, max: Document): Promise<Document> {
		this._begin('removeRangeFromZone', { ns, min, max }, rangeTypes);
		return this.updateZoneKeyRange(ns, min, max, null);
	}

	async removeTagRange(ns: string, min: Document, max: Document): Promise<Document> {
		this._begin('removeTagRange', { ns, min, max }, rangeTypes);
		// Goes directly to updateZoneKeyRange and not through removeRangeFromZone, so the hint
		// names the method that really sends the command.
		return explainMissingCommand(this.updateZoneKeyRange(ns, min, max, null), aliasOf('updateZoneKeyRange'));
	}

	async removeShardFromZone(shard: string, zone: string): Promise<Document> {
		this._begin('removeShardFromZone', { shard, zone }, ['string', 'string']);
		await this._getConfigDB();
		return this._database._runAdminCommand({ removeShardFromZone: shard, zone });
	}

	/**
	 * The counterpart of addShardTag, with the same detour: removeShardFromZone does the work and
	 * the hint explains the alias.
	 */
	async removeShardTag(shard: string, tag: string): Promise<Document> {
		this._begin('removeShardTag', { shard, tag }, ['string', 'string']);
		return explainMissingCommand(this.removeShardFromZone(shard, tag), aliasOf('removeShardFromZone'));
	}

	/**
	 * Shares _setAutoSplit with disableAutoSplit and passes its own name, so that _begin and any
	 * message speak of the method that was called.
	 */
	async enableAutoSplit(): Promise<UpdateResult | Document> {
		return this._setAutoSplit('enableAutoSplit', true);
	}

	async disableAutoSplit(): Promise<UpdateResult | Document> {
		return this._setAutoSplit('disableAutoSplit', false);
	}

	async _setAutoSplit(method: string, enabled: boolean): Promise<UpdateResult | Document> {
		const info = await this._instanceState.fetchConnectionInfo();
		// Without connection info the version is undefined, which counts as old, so no warning is
		// printed. The warning doesn't end the call, and the setting is still written afterwards.
		if (splitsNoChunks(info?.buildInfo?.version)) {
			await this._instanceState.printDeprecationWarning(
				`Starting in VeltoDB 6.0.3, automatic chunk splitting is not performed. This is because of balancing policy improvements. Auto-splitting commands still exist, but do not perform an operation. For details, see Balancing Policy Changes: ${makerPage('/docs/manual/release-notes/6.0/#balancing-policy-changes')}\n`,
			);
		}
		this._begin(method);
		return this._changeSetting('autosplit', enabled);
	}

	/**
	 * Changes a switch for the whole cluster, such as { _id: 'autosplit', enabled: true }. Other
	 * fields of the document are kept, because $set touches enabled alone.
	 */
	async _changeSetting(_id: string, enabled: boolean): Promise<UpdateResult | Document> {
		const settings = (await this._getConfigDB()).getCollection('settings');
		const writeConcern = { w: 'majority', wtimeout: 30_000 };
		// The upsert is needed because a setting that was never changed may have no document yet.
		// The write waits for a majority for up to 30 seconds.
		return settings.updateOne({ _id }, { $set: { enabled } }, { upsert: true, writeConcern });
	}

	/**
	 * The document goes into the field middle and is the split point itself. In splitFind it goes
	 * into find and merely picks the chunk to split.
	 */
	async splitAt(ns: string, query: Document): Promise<Document> {
		this._begin('splitAt', { ns, query }, ['string', 'object']);
		return this._database._runAdminCommand({ split: ns, middle: query });
	}

	async splitFind(ns: string, query: Document): Promise<Document> {
		this._begin('splitFind', { ns, query }, ['string', 'object']);
		return this._database._runAdminCommand({ split: ns, find: query });
	}

	/**
	 * The query picks the chunk through a document inside it, so the caller needn't know the
	 * chunk's bounds. With moveRange the bounds are given instead.
	 */
	async moveChunk(ns: string, query: Document, destination: string): Promise<Document> {
		this._begin('moveChunk', { ns, query, destination }, ['string', 'object', 'string']);
		return this._database._runAdminCommand({ moveChunk: ns, find: query, to: destination });
	}

	async moveRange(ns: string, toShard: string, min?: Document, max?: Document): Promise<Document> {
		this._begin('moveRange', { ns, toShard, min, max }, ['string', 'string', optionalRecord, optionalRecord]);
		await this._getConfigDB();
		// Either bound may be missing. It is then left out of the command and not sent as
		// undefined.
		return this._database._runAdminCommand(withoutAbsent({ moveRange: ns, toShard, min, max }));
	}

	async balancerCollectionStatus(ns: string): Promise<Document> {
		this._begin('balancerCollectionStatus', { ns }, ['string']);
		return this._database._runAdminReadCommand({ balancerCollectionStatus: ns });
	}

	/**
	 * The stored field is a negation: balancing is on when noBalance is false. disableBalancing
	 * writes true.
	 */
	async enableBalancing(ns: string): Promise<UpdateResult | Document> {
		this._begin('enableBalancing', { ns }, ['string']);
		return this._changeCollectionEntry(ns, { $set: { noBalance: false } });
	}

	async disableBalancing(ns: string): Promise<UpdateResult | Document> {
		this._begin('disableBalancing', { ns }, ['string']);
		return this._changeCollectionEntry(ns, { $set: { noBalance: true } });
	}

	/**
	 * Changes the entry of one collection, whose _id is the full namespace. Unlike _changeSetting
	 * it doesn't upsert, so a namespace without an entry matches nothing and no entry is made up
	 * for it. The wait for a majority lasts up to 60 seconds.
	 */
	async _changeCollectionEntry(_id: string, change: Document): Promise<UpdateResult | Document> {
		const collections: Collection = (await this._getConfigDB()).getCollection('collections');
		return collections.updateOne({ _id }, change, { writeConcern: { w: 'majority', wtimeout: 60_000 } });
	}

	async getBalancerState(): Promise<boolean> {
		this._begin('getBalancerState');
		// The stored field says stopped, so the answer is turned round. Without a document, or
		// without that field, the balancer counts as on, and { stopped: true } gives false.
		return !(await this._findSetting('balancer'))?.stopped;
	}

	/**
	 * Gives null when the setting was never stored. What that means is left to the caller, and
	 * both callers take it as switched on.
	 */
	async _findSetting(_id: string): Promise<Document | null> {
		return (await this._getConfigDB()).getCollection('settings').findOne({ _id });
	}

	/**
	 * Resolves to the server's status document and not to a boolean, so a test for mere truth
	 * would always succeed.
	 */
	async isBalancerRunning(): Promise<Document> {
		this._begin('isBalancerRunning');
		await this._getConfigDB();
		return this._database._runAdminReadCommand({ balancerStatus: 1 });
	}

	/**
	 * The timeout is in milliseconds and goes to the server as maxTimeMS. The default is one
	 * minute, the same as in stopBalancer.
	 */
	async startBalancer(timeout = 60_000): Promise<Document> {
		this._begin('startBalancer', { timeout }, ['number']);
		return this._database._runAdminReadCommand({ balancerStart: 1, maxTimeMS: timeout });
	}

	async stopBalancer(timeout = 60_000): Promise<Document> {
		this._begin('stopBalancer', { timeout }, ['number']);
		return this._database._runAdminCommand({ balancerStop: 1, maxTimeMS: timeout });
	}

	/**
	 * Calls the public methods without a timeout, so their default of one minute applies and their
	 * own _begin runs too.
	 */
	async setBalancerState(state: boolean): Promise<Document> {
		this._begin('setBalancerState', { state }, ['boolean']);
		return state ? this.startBalancer() : this.stopBalancer();
	}

	async getShardedDataDistribution(options: Document = {}): Promise<AggregationCursor> {
		this._begin('getShardedDataDistribution');
		const admin = this._database.getSiblingDB('admin');
		const cursor = (await admin.aggregate([{ $shardedDataDistribution: options }])) as AggregationCursor;
		try {
			// Creating the cursor doesn't yet run the pipeline, so a server that lacks the stage
			// would fail later, in the caller's hands. Asking for the first document brings the
			// error out here, where it can be explained. The document isn't consumed.
			await cursor.hasNext();
		} catch (error) {
			const { code, message } = error as Error & { code?: unknown };
			// Just this code gets the longer message, and other errors pass unchanged. Number() is
			// there because the type of the code isn't known.
			if (Number(code) === 40324) {
				// The message is replaced on the error itself, so its code and stack stay
				// available to whoever catches it. The original text is kept in brackets.
				(error as Error).message =
					`sh.getShardedDataDistribution only works on veltos and VeltoDB server versions greater than 6.0.3 [Original Error: ${message}]`;
			}
			throw error;
		}
		return cursor;
	}

	/**
	 * Writes the automerge switch of the whole cluster. For a single collection there are
	 * enableAutoMerger and disableAutoMerger, which change another document.
	 */
	async startAutoMerger(): Promise<UpdateResult | Document> {
		this._begin('startAutoMerger');
		return this._changeSetting('automerge', true);
	}

	async stopAutoMerger(): Promise<UpdateResult | Document> {
		this._begin('stopAutoMerger');
		return this._changeSetting('automerge', false);
	}

	async isAutoMergerEnabled(): Promise<boolean> {
		this._begin('isAutoMergerEnabled');
		const setting = await this._findSetting('automerge');
		// A cluster that never stored the setting has auto-merging on, so a missing document means
		// true. Otherwise the stored enabled decides.
		return setting ? setting.enabled : true;
	}

	async disableAutoMerger(ns: string): Promise<UpdateResult | Document> {
		this._begin('disableAutoMerger', { ns }, ['string']);
		return this._changeCollectionEntry(ns, { $set: { enableAutoMerge: false } });
	}

	/**
	 * Removes the field instead of setting it to true, so the entry is left without a value of its
	 * own. disableAutoMerger stores an explicit false.
	 */
	async enableAutoMerger(ns: string): Promise<UpdateResult | Document> {
		this._begin('enableAutoMerger', { ns }, ['string']);
		return this._changeCollectionEntry(ns, { $unset: { enableAutoMerge: 1 } });
	}

	/**
	 * The options are spread after the command's name and become fields of the command itself. The
	 * reply is a cursor, hence the cursor variant of the admin command.
	 */
	async checkMetadataConsistency(options: Document = {}): Promise<RunCommandCursor> {
		this._begin('checkMetadataConsistency', { options });
		return this._database._runAdminCursorCommand({ checkMetadataConsistency: 1, ...options });
	}

	/** Sharding alone leaves the documents where they are until the balancer moves them. */
	async shardAndDistributeCollection(
		ns: string,
		key: Document,
		unique?: boolean | Document | null,
		options?: Document,
	): Promise<Document> {
		// No type list is given here, because shardCollection is called next with the same
		// arguments and checks them.
		this._begin('shardAndDistributeCollection', { ns, key, unique, options });
		// This must finish first, since resharding needs a collection that is sharded already. If
		// it fails, the second step isn't tried. If the second step fails, the collection stays
		// sharded.
		await this.shardCollection(ns, key, unique, options);
		// Picks the options by the same rule as _runShardCollection: a document in the place of
		// unique comes before the fourth argument. Of { unique: true, numInitialChunks: 4 } the
		// number alone is carried to the second step.
		const { numInitialChunks, collation } = (isRecord(unique) ? unique : options) ?? {};
		// The key is the same as before, so forceRedistribution is needed to have the documents
		// spread although the key doesn't change. The document stands in the place of unique,
		// where reshardCollection accepts options.
		return this.reshardCollection(ns, key, withoutAbsent({ numInitialChunks, collation, forceRedistribution: true }));
	}

	async moveCollection(namespace: string, toShard: string): Promise<Document> {
		return this._move('moveCollection', namespace, toShard);
	}

	/**
	 * Shared by moveCollection and unshardCollection. The command also serves as the list of
	 * arguments for _begin, for example { moveCollection: 'db.items', toShard: 'shard1' }, so its
	 * two fields must stay in the order of the type list.
	 */
	async _move(method: string, namespace: string, toShard: string): Promise<Document> {
		const command = { [method]: namespace, toShard };
		this._begin(method, command, ['string', 'string']);
		return this._database._runAdminCommand(command);
	}

	async abortMoveCollection(namespace: string): Promise<Document> {
		return this._abort('abortMoveCollection', namespace);
	}

	/**
	 * Shared by the two methods that call off a move or an unsharding. As in _move, one object is
	 * both the command and the arguments for _begin.
	 */
	async _abort(method: string, namespace: string): Promise<Document> {
		const command = { [method]: namespace };
		this._begin(method, command, ['string']);
		return this._database._runAdminCommand(command);
	}

	async unshardCollection(namespace: string, toShard: string): Promise<Document> {
		return this._move('unshardCollection', namespace, toShard);
	}

	async abortUnshardCollection(namespace: string): Promise<Document> {
		return this._abort('abortUnshardCollection', namespace);
	}

	async listShards(): Promise<Document[]> {
		this._begin('listShards');
		return this._listShards();
	}

	/**
	 * Kept apart from listShards so that isConfigShardEnabled can get the list without a second
	 * _begin under another method's name.
	 */
	async _listShards(): Promise<Document[]> {
		await this._getConfigDB();
		// A reply without shards becomes an empty list, so callers can search it without a check.
		return (await this._database.adminCommand({ listShards: 1 })).shards ?? [];
	}

	/** Whether the servers that keep the cluster's configuration hold data too. */
	async isConfigShardEnabled(): Promise<Document> {
		this._begin('isConfigShardEnabled');
		// The config servers appear in the list under the fixed _id 'config' when they act as a
		// shard. If no such entry exists, the answer is { enabled: false } and nothing more.
		const shard = (await this._listShards()).find(({ _id }) => _id === 'config');
		if (!shard) return { enabled: false };
		const { host, tags } = shard;
		// The field tags is added only when the shard has it, so the result shows no undefined
		// entry.
		return { enabled: true, host, ...(tags && { tags }) };
	}
}
// Versions from since(...) have no upper end, whereas the auto-split methods give both ends. Their
// upper end 6.0.2 fits splitsNoChunks, which starts at 6.0.3, and the two should be changed
// together. A new public method needs an entry here, and returnType tells what a promise resolves
// to when that is a cursor.
registerClass(Shard, {
	name: 'Shard',
	methods: {
		enableSharding: { returnsPromise: true, apiVersions: [] },
		commitReshardCollection: { returnsPromise: true, apiVersions: [], serverVersions: since('5.0.0') },
		abortReshardCollection: { returnsPromise: true, apiVersions: [], serverVersions: since('5.0.0') },
		shardCollection: { returnsPromise: true, apiVersions: [] },
		reshardCollection: { returnsPromise: true, apiVersions: [], serverVersions: since('5.0.0') },
		status: { returnsPromise: true, apiVersions: [1] },
		addShard: { returnsPromise: true, apiVersions: [] },
		addShardToZone: { returnsPromise: true, apiVersions: [], serverVersions: since('3.4.0') },
		addShardTag: { returnsPromise: true, apiVersions: [], serverVersions: since('3.4.0') },
		updateZoneKeyRange: { returnsPromise: true, apiVersions: [] },
		addTagRange: { returnsPromise: true, apiVersions: [], serverVersions: since('3.4.0') },
		removeRangeFromZone: { returnsPromise: true, apiVersions: [], serverVersions: since('3.4.0') },
		removeTagRange: { returnsPromise: true, apiVersions: [], serverVersions: since('3.4.0') },
		removeShardFromZone: { returnsPromise: true, apiVersions: [], serverVersions: since('3.4.0') },
		removeShardTag: { returnsPromise: true, apiVersions: [], serverVersions: since('3.4.0') },
		enableAutoSplit: { returnsPromise: true, apiVersions: [1], serverVersions: ['3.4.0', '6.0.2'] },
		disableAutoSplit: { returnsPromise: true, apiVersions: [1], serverVersions: ['3.4.0', '6.0.2'] },
		splitAt: { returnsPromise: true, apiVersions: [] },
		splitFind: { returnsPromise: true, apiVersions: [] },
		moveChunk: { returnsPromise: true, apiVersions: [] },
		moveRange: { returnsPromise: true, serverVersions: since('6.0.0') },
		balancerCollectionStatus: { returnsPromise: true, apiVersions: [], serverVersions: since('4.4.0') },
		enableBalancing: { returnsPromise: true, apiVersions: [] },
		disableBalancing: { returnsPromise: true, apiVersions: [] },
		getBalancerState: { returnsPromise: true, apiVersions: [] },
		isBalancerRunning: { returnsPromise: true, apiVersions: [] },
		startBalancer: { returnsPromise: true, apiVersions: [] },
		stopBalancer: { returnsPromise: true, apiVersions: [] },
		setBalancerState: { returnsPromise: true, apiVersions: [] },
		getShardedDataDistribution: {
			returnsPromise: true,
			apiVersions: [],
			serverVersions: since('6.0.3'),
			returnType: 'AggregationCursor',
		},
		startAutoMerger: { returnsPromise: true, apiVersions: [], serverVersions: since('7.0.0') },
		stopAutoMerger: { returnsPromise: true, apiVersions: [], serverVersions: since('7.0.0') },
		isAutoMergerEnabled: { returnsPromise: true, apiVersions: [], serverVersions: since('7.0.0') },
		disableAutoMerger: { returnsPromise: true, apiVersions: [], serverVersions: since('7.0.0') },
		enableAutoMerger: { returnsPromise: true, apiVersions: [], serverVersions: since('7.0.0') },
		checkMetadataConsistency: { returnsPromise: true, serverVersions: since('7.0.0') },
		shardAndDistributeCollection: { returnsPromise: true, serverVersions: since('5.0.0') },
		moveCollection: { returnsPromise: true, apiVersions: [], serverVersions: since('8.0.0') },
		abortMoveCollection: { returnsPromise: true, apiVersions: [], serverVersions: since('8.0.0') },
		unshardCollection: { returnsPromise: true, apiVersions: [], serverVersions: since('8.0.0') },
		abortUnshardCollection: { returnsPromise: true, apiVersions: [], serverVersions: since('8.0.0') },
		listShards: { returnsPromise: true, apiVersions: [] },
		isConfigShardEnabled: { returnsPromise: true, apiVersions: [], serverVersions: since('8.0.0') },
	},
});
