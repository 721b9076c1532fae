/*
 * Answers the commands that ask about the server instead of its data. The replies mix live values
 * from the deployment, the connection's server and the Node process with constants that fill out
 * the expected shape. Apart from `profile`, which stores a level per database, the handlers only
 * read this state.
 */
import { cpus, release, totalmem } from 'node:os';
import { Long } from '@gannet/bson';
import { describeUser, privilegesOf, rolesOf } from '../access';
import { CommandError } from '../errors';
import { parseVersion } from '../versions';
import { type Commands, type Context, numberOr } from './context';

/**
 * Apart from the version, which also supplies the first parts of `versionArray`, all values are
 * fixed.
 */
function buildInfo({ deployment: { version } }: Context) {
	return {
		version,
		gitVersion: '0000000000000000000000000000000000000000',
		modules: [],
		versionArray: [...parseVersion(version), 0],
		buildEnvironment: { target_os: 'linux', target_arch: 'x86_64' },
		bits: 64,
		debug: false,
		maxBsonObjectSize: 16 * 1024 * 1024,
		storageEngines: ['inMemory'],
	};
}

/**
 * Works before login, when there is no user and the lists are empty. The privileges field is left
 * out altogether unless it was asked for, since spreading `false` adds nothing.
 */
function connectionStatus(showPrivileges: boolean, { connection: { user } }: Context) {
	return {
		authInfo: {
			authenticatedUsers: user ? [describeUser(user)] : [],
			authenticatedUserRoles: user ? rolesOf(user) : [],
			...(showPrivileges && { authenticatedUserPrivileges: user ? privilegesOf(user) : [] }),
		},
	};
}

function serverStatus({ deployment, connection }: Context) {
	const { version, operations } = deployment;
	const { address, usage, sockets } = connection.server;
	// Open sockets count against a fixed ceiling of 10,000, so 3 of them leave 9,997 available.
	const current = sockets.size;
	// Rounds to whole units of 1,048,576 bytes: 157,286,400 bytes give 150.
	const megabytes = (bytes: number) => Math.round(bytes / 2 ** 20);
	const { rss, heapTotal } = process.memoryUsage();
	return {
		host: address,
		version,
		process: 'veltod',
		pid: Long.fromNumber(process.pid),
		uptime: (Date.now() - usage.startedAt) / 1000,
		localTime: deployment.now(),
		connections: { current, available: 10_000 - current, totalCreated: deployment.lastId, active: operations.size },
		globalLock: {
			currentQueue: { total: 0, readers: 0, writers: 0 },
			activeClients: { total: operations.size, readers: operations.size, writers: 0 },
		},
		network: { bytesIn: Long.fromNumber(usage.bytesIn), bytesOut: Long.fromNumber(usage.bytesOut) },
		opcounters: usage.operations,
		mem: { bits: 64, resident: megabytes(rss), virtual: megabytes(heapTotal) },
	};
}

/**
 * Commands are looked up by their exact name, hence the entry for each spelling of `buildInfo`.
 */
export const diagnostics: Commands = {
	buildInfo: { beforeLogin: true, run: (_, context) => buildInfo(context) },
	buildinfo: { beforeLogin: true, run: (_, context) => buildInfo(context) },
	connectionStatus: {
		beforeLogin: true,
		run: ({ showPrivileges }, context) => connectionStatus(Boolean(showPrivileges), context),
	},
	hostInfo: {
		action: 'hostInfo',
		on: 'cluster',
		// Memory, core count and kernel release come from the machine that runs the process; the
		// architecture, the system type and the clock rate are constants.
		run: (_, { deployment, connection }) => ({
			system: {
				currentTime: deployment.now(),
				hostname: connection.server.address,
				cpuAddrSize: 64,
				memSizeMB: Math.round(totalmem() / 2 ** 20),
				numCores: cpus().length,
				cpuArch: 'x86_64',
			},
			os: { type: 'Linux', name: 'In memory', version: release() },
			extra: { versionString: `Linux version ${release()}`, cpuFrequencyMHz: '2400' },
		}),
	},
	serverStatus: { action: 'serverStatus', on: 'cluster', run: (_, context) => serverStatus(context) },
	top: { action: 'top', on: 'cluster', run: (_, { connection }) => ({ totals: connection.server.usage.totals }) },
	profile: {
		action: 'enableProfiler',
		on: 'database',
		run({ profile: level }, { deployment: { profilingLevels }, database }) {
			// Read before the level is set, because the reply tells the previous one. On a fresh
			// database `{ profile: 2 }` answers `was: 0`, and a following `{ profile: -1 }`
			// answers `was: 2`.
			const was = profilingLevels.get(database) ?? 0;
			// A negative level, or one that is not a number, only asks and changes nothing.
			if (numberOr(level, -1) >= 0) profilingLevels.set(database, numberOr(level, 0));
			return { was, slowms: 100, sampleRate: 1 };
		},
	},
	getLog: {
		action: 'getLog',
		on: 'cluster',
		run({ getLog: name }, { deployment: { log } }) {
			// The star lists the names that the next two branches answer to, so a new log has to
			// be added in both places.
			if (name === '*') return { names: ['global', 'startupWarnings'] };
			if (name === 'global') return { totalLinesWritten: log.written, log: log.lines };
			if (name === 'startupWarnings') return { totalLinesWritten: log.warnings.length, log: log.warnings };
			throw new CommandError('OperationFailed', `No log named '${name}'`);
		},
	},
	getCmdLineOpts: {
		action: 'getCmdLineOpts',
		on: 'cluster',
		// Only a replica set reports a parsed option; other topologies get an empty object.
		run: (_, { deployment: { topology } }) => ({
			argv: ['veltod'],
			parsed: topology === 'replicaSet' ? { replication: { replSet: 'rs0' } } : {},
		}),
	},
	getParameter: {
		action: 'getParameter',
		on: 'cluster',
		run(command, { deployment }) {
			const parameters: Record<string, unknown> = {
				featureCompatibilityVersion: { version: parseVersion(deployment.version).slice(0, 2).join('.') },
				authenticationMechanisms: ['SCRAM-SHA-1', 'SCRAM-SHA-256', 'PLAIN'],
			};
			// A parameter is asked for by the presence of its name, whatever the value. Names that
			// are not in the table are ignored as long as at least one is known; with none the
			// command fails.
			const found = Object.keys(parameters).filter(name => name in command);
			if (!found.length) throw new CommandError('InvalidOptions', 'no option found to get');
			return Object.fromEntries(found.map(name => [name, parameters[name]]));
		},
	},
};
