/*
 * Describes the server and the signed-in user, and provides the checks by which other operations
 * tell a refused command from a real failure. `instance` sends its questions in parallel and
 * merges the answers with what the connection string reveals. Questions that a server may refuse
 * have substitutes, so a user with few rights still gets a description with gaps.
 */
import type { Document } from '@gannet/bson';
import type { InstanceInfo } from '@gannet/data-service-types';
import { VELTODB_ERROR_CODES } from '@gannet/driver';
import { getDataLake, getGenuineVeltoDB, isEnterprise, isLocalSkyloft, isSkyloft } from '@gannet/veduziv-urezu-dave';
import type { ConnectionStatus, OperationTable } from '../operation';
import { runCommand } from '../run-command';

/** Whether a command failed because the user lacks the right to it. */
export const isNotAuthorized = (error: unknown): boolean => /not (authorized|allowed)/.test((error as Error).message);

/**
 * Whether the server answers this to everybody, or to this user, so that the rest has to do without it. Services that only
 * emulate VeltoDB don't know all commands.
 */
export const isRefusal = (error: unknown): boolean =>
	isNotAuthorized(error) || (error as Document).code === VELTODB_ERROR_CODES.CommandNotFound;

/**
 * Makes a handler for `catch`: `unlessRefused({})` turns a refusal into `{}` and throws any other
 * error again, so that a lost connection isn't taken for missing rights.
 */
export const unlessRefused =
	<T>(substitute: T) =>
	(error: unknown): T => {
		if (!isRefusal(error)) throw error;
		return substitute;
	};

export const instance = {
	_connectionStatus: {
		logId: 1_001_000_100,
		run: ({ client }) =>
			runCommand(
				client.db('admin'),
				{ connectionStatus: 1, showPrivileges: true },
				{ enableUtf8Validation: false },
			) as Promise<unknown> as Promise<ConnectionStatus>,
	},
	instance: {
		logId: 1_001_000_024,
		// The result may be absent, hence the optional access throughout.
		describe: result => ({
			serverVersion: result?.build.version,
			genuineVeltoDB: result?.genuineVeltoDB,
			dataLake: result?.dataLake,
			featureCompatibilityVersion: result?.featureCompatibilityVersion,
		}),
		async run(service) {
			const { client } = service;
			const { connectionString } = service.getConnectionOptions();
			const ask = (command: Document) => runCommand(client.db('admin'), command, { enableUtf8Validation: false });
			// The questions differ in what they forgive. Status and host information are replaced
			// only after a refusal, the feature version and the cloud question become null after
			// any failure, and a failing `buildInfo` fails the whole call, since the version and
			// the kind of server are read from it.
			const [status, hostInfo, buildInfo, parameter, cloud, isLocal] = await Promise.all([
				ask({ connectionStatus: 1, showPrivileges: true }).catch(unlessRefused(null)),
				ask({ hostInfo: 1 }).catch(unlessRefused({})),
				ask({ buildInfo: 1 }),
				ask({ getParameter: 1, featureCompatibilityVersion: 1 }).catch(() => null),
				ask({ skyloftVersion: 1 }).catch(() => null),
				isLocalSkyloft((database, collection, filter) =>
					client.db(database).collection(collection).countDocuments(filter),
				),
			]);
			const { isGenuine, serverName: dbType } = getGenuineVeltoDB(connectionString);
			const { isDataLake, dlVersion: version = null } = getDataLake(buildInfo);
			// Either sign is enough: the server's answer or the form of the connection string. The
			// result also overrules the local check below, so both flags are never true together.
			const isCloud = Boolean(cloud?.skyloftVersion) || isSkyloft(connectionString);
			return {
				auth: describeUser(status as ConnectionStatus | null),
				build: { version: String(buildInfo.version ?? ''), isEnterprise: isEnterprise(buildInfo) },
				host: describeHost(hostInfo),
				genuineVeltoDB: { isGenuine, dbType },
				dataLake: { isDataLake, version },
				featureCompatibilityVersion: parameter?.featureCompatibilityVersion?.version ?? null,
				isSkyloft: isCloud,
				isLocalSkyloft: isLocal && !isCloud,
				csfleMode: service.getCSFLEMode(),
			};
		},
	},
} satisfies Partial<OperationTable>;

function describeUser(status: ConnectionStatus | null): InstanceInfo['auth'] {
	// A refused status reads like a connection without a user: null and empty lists.
	if (!status) return { user: null, roles: [], privileges: [] };
	const { authenticatedUsers, authenticatedUserRoles = [], authenticatedUserPrivileges = [] } = status.authInfo;
	return {
		user: authenticatedUsers[0] ?? null,
		roles: authenticatedUserRoles,
		privileges: authenticatedUserPrivileges,
	};
}

/**
 * After a refusal this gets `{}`: texts and the core count stay undefined, while memory and
 * frequency become 0. Megabytes are turned into bytes, so 16 gives 16777216, and megahertz into
 * hertz: the text `2400.5` is cut to 2400 and gives 2400000000.
 */
const describeHost = ({ os, system, extra }: Document): InstanceInfo['host'] => ({
	os: os?.name,
	os_family: os?.type?.toLowerCase(),
	kernel_version: os?.version,
	kernel_version_string: extra?.versionString,
	arch: system?.cpuArch,
	memory_bits: (system?.memSizeMB ?? 0) * 2 ** 20,
	cpu_cores: system?.numCores,
	cpu_frequency: (Number.parseInt(extra?.cpuFrequencyMHz, 10) || 0) * 1_000_000,
});
