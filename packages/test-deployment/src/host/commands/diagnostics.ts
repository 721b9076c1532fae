import { cpus, release, totalmem } from 'node:os';
import { describeUser, privilegesOf, rolesOf } from '../access';
import { CommandError } from '../errors';
import { parseVersion } from '../versions';
import type { Commands, Context } from './context';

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

function connectionStatus(showPrivileges: boolean, { connection: { user } }: Context) {
	return {
		authInfo: {
			authenticatedUsers: user ? [describeUser(user)] : [],
			authenticatedUserRoles: user ? rolesOf(user) : [],
			...(showPrivileges && { authenticatedUserPrivileges: user ? privilegesOf(user) : [] }),
		},
	};
}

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
	getParameter: {
		action: 'getParameter',
		on: 'cluster',
		run(command, { deployment }) {
			const parameters: Record<string, unknown> = {
				featureCompatibilityVersion: { version: parseVersion(deployment.version).slice(0, 2).join('.') },
				authenticationMechanisms: ['SCRAM-SHA-1', 'SCRAM-SHA-256', 'PLAIN'],
			};
			const found = Object.keys(parameters).filter(name => name in command);
			if (!found.length) throw new CommandError('InvalidOptions', 'no option found to get');
			return Object.fromEntries(found.map(name => [name, parameters[name]]));
		},
	},
};
