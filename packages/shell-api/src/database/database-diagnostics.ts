import type { Document } from '@gannet/bson';
import { VeltoshDeprecatedError } from '@gannet/shell-errors';
import type { AggregationCursor } from '../cursors';
import { assertArgsDefinedType } from '../helpers/arguments';
import { isFlag, readFlag, toNumber } from '../helpers/driver-options';
import { commandFailed, hasCodeName, invalidArgument } from '../helpers/errors';
import { withoutAbsent } from '../helpers/options';
import { getConfigDB } from '../helpers/sharding';
import { getPrintableShardStatus } from '../helpers/sharding-status';
import { CommandResult } from '../results';
import { DatabaseUsers } from './database-users';

/** The field for which a command was run. */
function fieldOf(reply: Document | undefined, field: string, command: string) {
	if (reply?.[field] !== undefined) return reply[field];
	throw commandFailed(`Error running command ${command} ${reply?.errmsg ?? ''}`);
}

function refuseRemoved(method: string): never {
	throw new VeltoshDeprecatedError(`\`${method}()\` was removed because it was deprecated in VeltoDB 4.0`);
}

/** Servers of old describe their commands in words that are no longer used. */
function withSecondaryOk({ slaveOk, slaveOverrideOk, ...description }: Document): Document {
	return { ...description, ...withoutAbsent({ secondaryOk: slaveOk, secondaryOverrideOk: slaveOverrideOk }) };
}

/** Tells what a server does, and changes how it does it. */
export abstract class DatabaseDiagnostics extends DatabaseUsers {
	async currentOp(options: boolean | Document = {}): Promise<{ inprog: Document[]; ok: 1 }> {
		this._emitDatabaseApiCall('currentOp', { opts: options });
		return { inprog: await this._getCurrentOperations(options), ok: 1 };
	}

	async _getCurrentOperations(options: boolean | Document): Promise<Document[]> {
		const given: Document = isFlag(options) ? { $all: options } : { ...(options as Document) };
		const { $all, $ownOps, $truncateOps, ...filter } = given;
		const stages = isFlag(options) ? [] : [{ $match: filter }];
		const wanted = { allUsers: !readFlag('$ownOps', $ownOps), idleConnections: readFlag('$all', $all) ?? false };
		const find = async ($currentOp: Document) => {
			const readOptions = { readPreference: 'primaryPreferred', bsonRegExp: true };
			const cursor = await this.getSiblingDB('admin').aggregate([{ $currentOp }, ...stages], readOptions);
			return (cursor as AggregationCursor).toArray();
		};
		try {
			return await find({ ...wanted, truncateOps: false });
		} catch (error) {
			if (hasCodeName(error, 'FailedToParse')) return find(wanted);
			throw error;
		}
	}

	async killOp(opId: number | string): Promise<Document> {
		this._emitDatabaseApiCall('killOp', { opId });
		return this._runAdminCommand({ killOp: 1, op: opId });
	}

	async shutdownServer(options: Document = {}): Promise<Document> {
		this._emitDatabaseApiCall('shutdownServer', { opts: options });
		return this._runAdminCommand({ shutdown: 1, ...options });
	}

	async fsyncLock(): Promise<Document> {
		this._emitDatabaseApiCall('fsyncLock');
		return this._runAdminCommand({ fsync: 1, lock: true });
	}

	async fsyncUnlock(): Promise<Document> {
		this._emitDatabaseApiCall('fsyncUnlock');
		return this._runAdminCommand({ fsyncUnlock: 1 });
	}

	async version(): Promise<string> {
		this._emitDatabaseApiCall('version');
		return fieldOf(await this._runAdminReadCommand({ buildInfo: 1 }), 'version', 'serverBuildInfo');
	}

	async serverBits(): Promise<number> {
		this._emitDatabaseApiCall('serverBits');
		return fieldOf(await this._runAdminReadCommand({ buildInfo: 1 }), 'bits', 'serverBuildInfo');
	}

	async serverBuildInfo(): Promise<Document> {
		this._emitDatabaseApiCall('serverBuildInfo');
		return this._runAdminReadCommand({ buildInfo: 1 });
	}

	async serverStatus(options: Document = {}): Promise<Document> {
		this._emitDatabaseApiCall('serverStatus', { options });
		return this._runAdminReadCommand({ serverStatus: 1, ...options });
	}

	async stats(scaleOrOptions: number | Document = 1): Promise<Document> {
		assertArgsDefinedType([scaleOrOptions], [['number', 'object']], 'Database.stats');
		const scale = toNumber(scaleOrOptions);
		const options: Document = scale === undefined ? { ...(scaleOrOptions as Document) } : { scale };
		this._emitDatabaseApiCall('stats', { scale: options.scale });
		return this._runReadCommand({ dbStats: 1, scale: 1, ...options });
	}

	async hostInfo(): Promise<Document> {
		this._emitDatabaseApiCall('hostInfo');
		return this._runAdminReadCommand({ hostInfo: 1 });
	}

	async serverCmdLineOpts(): Promise<Document> {
		this._emitDatabaseApiCall('serverCmdLineOpts');
		return this._runAdminReadCommand({ getCmdLineOpts: 1 });
	}

	async rotateCertificates(message?: string): Promise<Document> {
		this._emitDatabaseApiCall('rotateCertificates', { message });
		return this._runAdminCommand(withoutAbsent({ rotateCertificates: 1, message }));
	}

	async printCollectionStats(scale = 1): Promise<CommandResult> {
		if (typeof scale !== 'number' || !(scale >= 1)) {
			throw invalidArgument(`scale has to be a number >=1, got ${scale}`);
		}
		this._emitDatabaseApiCall('printCollectionStats', { scale });
		const statistics: [name: string, statistics: Document][] = [];
		for (const name of await this.getCollectionNames()) {
			try {
				statistics.push([name, await this.getCollection(name).stats({ scale })]);
			} catch (error) {
				statistics.push([name, { ok: 0, errmsg: (error as Error).message }]);
			}
		}
		return new CommandResult('StatsResult', Object.fromEntries(statistics));
	}

	async getProfilingStatus(): Promise<Document> {
		this._emitDatabaseApiCall('getProfilingStatus');
		return this._runReadCommand({ profile: -1 });
	}

	async setProfilingLevel(level: number, given: number | Document = {}): Promise<Document> {
		assertArgsDefinedType([level], ['number'], 'Database.setProfilingLevel');
		if (level < 0 || level > 2) throw invalidArgument(`Input level ${level} is out of range [0..2]`);
		const slowms = toNumber(given);
		const options = slowms === undefined ? (given as Document) : { slowms };
		this._emitDatabaseApiCall('setProfilingLevel', { opts: options });
		return this._runCommand({ profile: level, ...options });
	}

	async setLogLevel(logLevel: number, component?: string | null): Promise<Document> {
		assertArgsDefinedType([logLevel], ['number'], 'Database.setLogLevel');
		this._emitDatabaseApiCall('setLogLevel', { logLevel, component });
		if (typeof (component ?? '') !== 'string') {
			throw invalidArgument(`setLogLevel component must be a string: got ${typeof component}`);
		}
		const path = component?.split('.') ?? [];
		const verbosity = path.reduceRight<Document>((inner, part) => ({ [part]: inner }), { verbosity: logLevel });
		return this._runAdminCommand({ setParameter: 1, logComponentVerbosity: verbosity });
	}

	async getLogComponents(): Promise<Document> {
		this._emitDatabaseApiCall('getLogComponents');
		const reply = await this._runAdminReadCommand({ getParameter: 1, logComponentVerbosity: 1 });
		return fieldOf(reply, 'logComponentVerbosity', '');
	}

	cloneDatabase(): never {
		return refuseRemoved('cloneDatabase');
	}

	cloneCollection(): never {
		return refuseRemoved('cloneCollection');
	}

	copyDatabase(): never {
		return refuseRemoved('copyDatabase');
	}

	async commandHelp(name: string): Promise<string> {
		assertArgsDefinedType([name], ['string'], 'Database.commandHelp');
		this._emitDatabaseApiCall('commandHelp', { name });
		return fieldOf(await this._runCommand({ [name]: 1, help: true }), 'help', 'commandHelp');
	}

	async listCommands(): Promise<CommandResult> {
		this._emitDatabaseApiCall('listCommands');
		const commands = fieldOf(await this._runReadCommand({ listCommands: 1 }), 'commands', 'listCommands');
		const described = Object.entries<Document>(commands).map(([name, command]) => [name, withSecondaryOk(command)]);
		return new CommandResult('ListCommandsResult', Object.fromEntries(described));
	}

	async getLastErrorObj(w?: number | string, wTimeout?: number, j?: boolean): Promise<unknown> {
		return this._askForLastError('getLastErrorObj', { w, wTimeout, j });
	}

	async getLastError(w?: number | string, wTimeout?: number): Promise<unknown> {
		const reply = await this._askForLastError('getLastError', { w, wTimeout });
		return (reply as { err?: unknown }).err || null;
	}

	/** A failure is what was asked for, too. */
	async _askForLastError(method: string, args: { w?: unknown; wTimeout?: number; j?: boolean }): Promise<unknown> {
		await this._instanceState.printDeprecationWarning(
			`Database.${method}() is deprecated and will be removed in the future.`,
		);
		this._emitDatabaseApiCall(method, args);
		const { w, wTimeout, j } = args;
		const command = { getlasterror: 1, w: w || undefined, wtimeout: wTimeout || undefined, j };
		const options = await this._baseOptions();
		try {
			return await this._velto._serviceProvider.runCommand(this._name, withoutAbsent(command), options);
		} catch (error) {
			return error;
		}
	}

	async printShardingStatus(verbose = false): Promise<CommandResult> {
		this._emitDatabaseApiCall('printShardingStatus', { verbose });
		const config = await getConfigDB(this);
		return new CommandResult('StatsResult', await getPrintableShardStatus(config, verbose));
	}
}
