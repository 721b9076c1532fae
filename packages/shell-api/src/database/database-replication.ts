import type { Document } from '@gannet/bson';
import { ShellApiErrors, VeltoshDeprecatedError, VeltoshInvalidInputError } from '@gannet/shell-errors';
import { commandFailed } from '../helpers/errors';
import { coerceToNumber, tsToSeconds } from '../helpers/sharding';
import { CommandResult } from '../results';
import { DatabaseDiagnostics } from './database-diagnostics';

const notReplicated = (message: string) =>
	new VeltoshInvalidInputError(message, ShellApiErrors.NotConnectedToReplicaSet);

const megabyte = 2 ** 20;
const toHours = (seconds: number) => Math.round(seconds / 36) / 100;

/** The states of a member, as the server numbers them. */
const primaryState = 1;
const arbiterState = 7;
const isIn = (state: number) => (member: Document) => Number(member.state) === state;

function describeLag({ optimeDate }: Document, start: Date, hasPrimary: boolean): string {
	const seconds = (start.getTime() - optimeDate.getTime()) / 1000;
	const reference = hasPrimary ? 'primary ' : 'freshest member (no primary available at the moment)';
	return `${Math.round(seconds)} secs (${toHours(seconds)} hrs) behind the ${reference}`;
}

/** How far the members of a replica set are behind, by their names. */
function describeMembers(members: (Document | null)[]): Document {
	const known = members.map(member => {
		if (member) return member;
		throw commandFailed('Member returned from command replSetGetStatus is null');
	});
	const primary = known.find(isIn(primaryState));
	const times = (primary ? [primary] : known).flatMap(({ optimeDate }) => optimeDate ?? []);
	const start = times.length ? new Date(Math.max(...times.map(Number))) : undefined;
	const others = known.filter(member => !isIn(primaryState)(member) && !isIn(arbiterState)(member));
	const entries = others.map(member => {
		const { name, optime, optimeDate, health, stateStr } = member;
		if (!optime || !optimeDate || Number(health) === 0)
			return [`source: ${name}`, { 'no replication info, yet.  State': stateStr }];
		if (!start) throw commandFailed('getReplLag startOptimeDate is null');
		return [
			`source: ${name}`,
			{ syncedTo: String(optimeDate), replLag: describeLag(member, start, primary !== undefined) },
		];
	});
	return Object.fromEntries(entries);
}

/** Tells how replication goes. */
export abstract class DatabaseReplication extends DatabaseDiagnostics {
	/** The size of the oplog, and the time that it covers. */
	async getReplicationInfo(): Promise<Document> {
		const local = this.getSiblingDB('local');
		if (!(await local.getCollectionNames()).includes('oplog.rs')) {
			throw notReplicated('Replication not detected. Are you connected to a replset?');
		}
		const oplog = local.getCollection('oplog.rs');
		const findEnd = async ($natural: 1 | -1) => (await oplog.find()).sort({ $natural }).limit(1).tryNext();
		const [statistics, first, last] = await Promise.all([oplog.stats(), findEnd(1), findEnd(-1)]);
		if (!statistics.maxSize) {
			throw commandFailed(
				`Could not get stats for local.oplog.rs collection. collstats returned ${JSON.stringify(statistics)}`,
			);
		}
		const [maxSize, size] = [statistics.maxSize, statistics.size].map(coerceToNumber) as [number, number];
		const sizes = {
			configuredLogSizeMB: maxSize / megabyte,
			logSizeMB: Math.max(maxSize, size) / megabyte,
			usedMB: Math.ceil((size / megabyte) * 100) / 100,
		};
		if (!first || !last) {
			throw commandFailed('objects not found in local.oplog.$main -- is this a new and empty db instance?');
		}
		if (!first.ts || !last.ts) return { ...sizes, errmsg: 'ts element not found in oplog objects' };
		const [start, end] = [first.ts, last.ts].map(tsToSeconds) as [number, number];
		return {
			...sizes,
			timeDiff: end - start,
			timeDiffHours: toHours(end - start),
			tFirst: String(new Date(start * 1000)),
			tLast: String(new Date(end * 1000)),
			now: String(new Date()),
		};
	}

	async printReplicationInfo(): Promise<CommandResult> {
		let info: Document;
		try {
			info = await this.getReplicationInfo();
		} catch (error) {
			return this._printFromOutside(error);
		}
		const sizes = {
			'actual oplog size': `${info.logSizeMB} MB`,
			'configured oplog size': `${info.configuredLogSizeMB} MB`,
		};
		if (info.errmsg) return new CommandResult('StatsResult', { ...sizes, errmsg: info.errmsg });
		return new CommandResult('StatsResult', {
			...sizes,
			'log length start to end': `${info.timeDiff} secs (${info.timeDiffHours} hrs)`,
			'oplog first event time': info.tFirst,
			'oplog last event time': info.tLast,
			now: info.now,
		});
	}

	/** What a member without an oplog to look at can tell. */
	async _printFromOutside(failure: unknown): Promise<CommandResult> {
		const { arbiterOnly, isWritablePrimary } = await this.hello();
		if (arbiterOnly) {
			return new CommandResult('StatsResult', { message: 'cannot provide replication status from an arbiter' });
		}
		if (isWritablePrimary) throw failure;
		const { value } = await this.printSecondaryReplicationInfo();
		const message = 'this is a secondary, printing secondary replication info.';
		return new CommandResult('StatsResult', { message, ...(value as Document) });
	}

	async printSecondaryReplicationInfo(): Promise<CommandResult> {
		const configurations = this.getSiblingDB('local').getCollection('system.replset');
		const options = this._velto._getExplicitlyRequestedReadPref() ?? { readPreference: 'primaryPreferred' };
		if (!(await configurations.countDocuments({}, options))) {
			throw notReplicated('local.system.replset is empty. Are you connected to a replica set?');
		}
		const { members } = await this._runAdminReadCommand({ replSetGetStatus: 1 });
		return new CommandResult('StatsResult', describeMembers(members));
	}

	printSlaveReplicationInfo(): never {
		throw new VeltoshDeprecatedError('Method deprecated, use db.printSecondaryReplicationInfo instead');
	}
}
