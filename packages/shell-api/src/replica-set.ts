/*
 * Runs the administration commands of a replica set against the current database's server. Methods
 * hand their name and arguments to _begin before they send anything, and then issue an admin
 * command or pass the call on to a database. Changes of membership read the current configuration,
 * alter it and send it back whole with a higher version. The reading is shared in _getConfig,
 * which has a fallback for servers that refuse the command.
 */
import type { Document } from '@gannet/bson';
import { VeltoshDeprecatedError } from '@gannet/shell-errors';
import { DatabaseGlobal } from './framework/database-global';
import { registerClass } from './framework/register-class';
import { commandFailed, hasCodeName, invalidArgument } from './helpers/errors';
import { withoutAbsent } from './helpers/options';
import type { CommandResult } from './results';

/**
 * Type lists for _begin. The undefined in them stands for an argument that was left out.
 */
const optionalRecord = [undefined, 'object'];
const optionalNumber = [undefined, 'number'];

/** Looks after a replica set. Scripts name it `rs`. */
export class ReplicaSet extends DatabaseGlobal {
	async initiate(config: Document = {}): Promise<Document> {
		this._begin('initiate', { config });
		return this._database._runAdminCommand({ replSetInitiate: config });
	}

	/**
	 * Differs from conf in nothing but the name given to _begin. The work is in _getConfig, which
	 * other methods can use without announcing a call of config.
	 */
	async config(): Promise<Document> {
		this._begin('config');
		return this._getConfig();
	}

	async conf(): Promise<Document> {
		this._begin('conf');
		return this._getConfig();
	}

	/**
	 * Asks by command first and reads the stored document when the command is unknown or barred by
	 * the strict API. Other errors go to the caller unchanged.
	 */
	async _getConfig(): Promise<Document> {
		try {
			const { config } = await this._database._runAdminReadCommand({ replSetGetConfig: 1 });
			if (config) return config;
		} catch (error) {
			if (hasCodeName(error, 'CommandNotFound') || hasCodeName(error, 'APIStrictError')) return this._readConfig();
			throw error;
		}
		// Reached when the command succeeded but its reply held no config. It stands after the try
		// block, so the catch above can't take it for a failed command.
		throw commandFailed("Documented returned from command replSetGetConfig does not contain 'config'");
	}

	/** The configuration as the server keeps it. */
	async _readConfig(): Promise<Document> {
		// There is no filter, so the first document found in the collection is taken as the
		// configuration.
		const config = await this._database.getSiblingDB('local').getCollection('system.replset').findOne();
		if (config) return config;
		throw commandFailed('No documents in local.system.replset');
	}

	/**
	 * Writes into the caller's config object: its version is replaced, whatever it was, and a
	 * missing protocolVersion is filled in from the current configuration.
	 */
	async reconfig(config: Document, options: Document = {}): Promise<Document> {
		this._begin('reconfig', { config, options }, ['object', optionalRecord]);
		// The version is read anew on each call. This lets reconfigForPSASet send the same object
		// twice and still get a higher number the second time.
		const { version, protocolVersion } = await this._getConfig();
		// A current version of 4 makes the new one 5, and without a current version counting
		// starts at 1. Number() turns a version that arrives as a number object into a plain
		// number before the addition.
		config.version = version ? Number(version) + 1 : 1;
		config.protocolVersion ??= protocolVersion;
		return this._database._runAdminCommand({ replSetReconfig: withoutAbsent(config), ...options });
	}

	/** Gives a member its vote first and its priority afterwards, so that writes never wait for a majority that isn't there. */
	async reconfigForPSASet(newMemberIndex: number, config: Document, options: Document = {}): Promise<Document> {
		this._begin('reconfigForPSASet', { newMemberIndex, config, options }, ['number', 'object', optionalRecord]);
		const print = (text: string) => this._instanceState.shellApi.print(text);
		// Both checks, this one and compareNewVoter, come before the first reconfig, so a wrong
		// index or vote count leaves the replica set as it was.
		const member = findNewVoter(newMemberIndex, config);
		const { members } = await this._getConfig();
		const warning = compareNewVoter(newMemberIndex, member, members);
		if (warning) await print(warning);

		// The wanted priority must be saved now, because member is the very object inside config
		// and the next step overwrites it. A member with { votes: 1, priority: 2 } is first sent
		// with priority 0 and then with 2.
		const { priority } = member;
		await print(`Running first reconfig to give member at index ${newMemberIndex} { votes: 1, priority: 0 }`);
		Object.assign(member, { votes: 1, priority: 0 });
		const result = await this.reconfig(config, options);
		// With a wanted priority of 0 the first reconfig has already reached the goal, and its
		// result is the answer.
		if (Number(priority) === 0) {
			await print('No second reconfig necessary because .priority = 0');
			return result;
		}
		await print(`Running second reconfig to give member at index ${newMemberIndex} { priority: ${priority} }`);
		member.priority = priority;
		try {
			return await this.reconfig(config, options);
		} catch (error) {
			// The first reconfig stays in force here: the member has its vote but priority 0. The
			// command is printed with the wanted priority back in place, so that the user can
			// repeat the second step by hand.
			await print('Second reconfig did not succeed, giving up');
			await print(`Attempted command: rs.reconfig(${JSON.stringify(config, null, '  ')}, ${JSON.stringify(options)})`);
			throw error;
		}
	}

	async status(): Promise<Document> {
		this._begin('status');
		return this._database._runAdminReadCommand({ replSetGetStatus: 1 });
	}

	async isMaster(): Promise<Document> {
		this._begin('isMaster');
		return this._database.getSiblingDB('admin').isMaster();
	}

	async hello(): Promise<Document> {
		this._begin('hello');
		return this._database.getSiblingDB('admin').hello();
	}

	async printSecondaryReplicationInfo(): Promise<CommandResult> {
		this._begin('printSecondaryReplicationInfo');
		return this._database.printSecondaryReplicationInfo();
	}

	/**
	 * Throws at once instead of giving a rejected promise, since the method isn't async.
	 */
	printSlaveReplicationInfo(): never {
		throw new VeltoshDeprecatedError(
			'printSlaveReplicationInfo has been deprecated. Use printSecondaryReplicationInfo instead',
		);
	}

	async printReplicationInfo(): Promise<CommandResult> {
		this._begin('printReplicationInfo');
		return this._database.printReplicationInfo();
	}

	/**
	 * A string becomes { host }, with arbiterOnly when arb is true. A document is taken as the
	 * member description itself.
	 */
	async add(hostport: string | Document, arb?: boolean): Promise<Document> {
		this._begin('add', { hostport, arb }, [
			['string', 'object'],
			[undefined, 'boolean'],
		]);
		// The flag arb is applied to host strings alone, so together with a document it would be
		// dropped silently. The call is refused instead.
		if (typeof hostport !== 'string' && arb) {
			throw invalidArgument(
				`Expected first parameter to be a host-and-port string of arbiter, but got ${JSON.stringify(hostport)}`,
			);
		}
		return this._changeMembers(members => {
			// The new number is one above the highest in use: 0, 1 and 4 give 5. The -1 makes the
			// first member of an empty list number 0. An _id in the caller's document wins,
			// because it is spread after this one.
			const _id = Math.max(-1, ...members.map(member => Number(member._id))) + 1;
			const added = typeof hostport === 'string' ? { host: hostport, ...(arb && { arbiterOnly: true }) } : hostport;
			return [...members, { _id, ...added }];
		});
	}

	async addArb(hostname: string): Promise<Document> {
		this._begin('addArb', { hostname });
		return this.add(hostname, true);
	}

	/**
	 * The name must equal the stored host exactly, port included. When nothing matches, the error
	 * is thrown while the new configuration is being built, so no command is sent.
	 */
	async remove(hostname: string): Promise<Document> {
		this._begin('remove', { hostname }, ['string']);
		return this._changeMembers(members => {
			const index = members.findIndex(({ host }) => host === hostname);
			if (index >= 0) return members.toSpliced(index, 1);
			throw invalidArgument(
				`Couldn't find ${hostname} in ${JSON.stringify(members)}. Is ${hostname} a member of this replset?`,
			);
		});
	}

	/**
	 * Calls change with the current members and sends the configuration with the list it returns.
	 * The other fields are kept and the version goes up by one, from 3 to 4 for example. If change
	 * throws, the server is left alone.
	 */
	async _changeMembers(change: (members: Document[]) => Document[]): Promise<Document> {
		const config = await this._getConfig();
		const { version, members } = config;
		return this._database._runAdminCommand({
			replSetReconfig: { ...config, version: Number(version) + 1, members: change(members) },
		});
	}

	async freeze(secs: number): Promise<Document> {
		this._begin('freeze', { secs }, ['number']);
		return this._database._runAdminCommand({ replSetFreeze: secs });
	}

	/**
	 * Without a first argument 60 is sent, while an explicit 0 is kept. The catch-up period is
	 * left out of the command when it isn't given.
	 */
	async stepDown(stepdownSecs?: number, catchUpSecs?: number): Promise<Document> {
		this._begin('stepDown', { stepdownSecs, catchUpSecs }, [optionalNumber, optionalNumber]);
		return this._database._runAdminCommand(
			withoutAbsent({ replSetStepDown: stepdownSecs ?? 60, secondaryCatchUpPeriodSecs: catchUpSecs }),
		);
	}

	async syncFrom(host: string): Promise<Document> {
		this._begin('syncFrom', { host }, ['string']);
		return this._database._runAdminCommand({ replSetSyncFrom: host });
	}

	async secondaryOk(): Promise<void> {
		await this._velto.setSecondaryOk();
	}
}

/**
 * Returns the member object from the config and not a copy, because reconfigForPSASet changes
 * votes and priority through it. A member without votes is refused like one with 0.
 */
function findNewVoter(index: number, { members }: Document): Document {
	const member = members?.[index];
	if (!member) throw invalidArgument(`Node at index ${index} does not exist in the new config`);
	if (Number(member.votes) === 1) return member;
	throw invalidArgument(
		`Node at index ${index} must have { votes: 1 } in the new config (actual: { votes: ${member.votes} })`,
	);
}

/** Refuses a member that has a vote already. Gives a warning when the member may be known under another number. */
function compareNewVoter(index: number, { _id, host }: Document, oldMembers: Document[]): string | undefined {
	// Members are matched by _id, since the position in the list may differ between the two
	// configurations. Number() makes plain numbers and number objects comparable.
	const before = oldMembers.find(member => Number(member._id) === Number(_id));
	if (before && Number(before.votes ?? 0) !== 0) {
		throw invalidArgument(
			`Node at index ${index} must have { votes: 0 } in the old config (actual: { votes: ${before.votes} })`,
		);
	}
	// A member with a new _id is fine when its host is new too. When the old list holds the host
	// under another _id, the caller gets a warning and goes on.
	if (before || !oldMembers.some(member => member.host === host)) return undefined;
	return `Warning: Node at index ${index} has { host: "${host}" }, which is also present in the old config, but with a different _id field.`;
}

// Describes the methods to the framework. The names must match those of the class, and
// returnsPromise has to stay in step with which methods are async.
registerClass(ReplicaSet, {
	name: 'ReplicaSet',
	methods: {
		initiate: { returnsPromise: true },
		config: { returnsPromise: true, apiVersions: [1] },
		conf: { returnsPromise: true, apiVersions: [1] },
		reconfig: { returnsPromise: true, apiVersions: [] },
		reconfigForPSASet: { returnsPromise: true, apiVersions: [] },
		status: { returnsPromise: true, apiVersions: [] },
		isMaster: { returnsPromise: true, apiVersions: [] },
		hello: { returnsPromise: true, apiVersions: [1] },
		printSecondaryReplicationInfo: { returnsPromise: true, apiVersions: [] },
		printSlaveReplicationInfo: { apiVersions: [], deprecated: true },
		printReplicationInfo: { returnsPromise: true, apiVersions: [] },
		add: { returnsPromise: true, apiVersions: [] },
		addArb: { returnsPromise: true, apiVersions: [] },
		remove: { returnsPromise: true, apiVersions: [] },
		freeze: { returnsPromise: true, apiVersions: [] },
		stepDown: { returnsPromise: true, apiVersions: [] },
		syncFrom: { returnsPromise: true, apiVersions: [] },
		secondaryOk: { returnsPromise: true, deprecated: true },
	},
});
