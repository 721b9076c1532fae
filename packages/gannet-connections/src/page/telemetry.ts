import type { ConnectionInfo } from '@gannet/connection-info';
import type { DataService, InstanceInfo } from '@gannet/data-service-types';
import { isActive } from './connections-list';
import type { ConnectionsState } from './reducer';
import type { ConnectionsServices } from './store';

type ExtraData = Pick<ConnectionsServices, 'getExtraConnectionData'>;

export async function describeNewConnection(
	info: ConnectionInfo,
	{ dataService, instanceInfo }: { dataService: DataService; instanceInfo: InstanceInfo },
	{ connections }: ConnectionsState,
	{ getExtraConnectionData }: ExtraData,
) {
	const [extra, cloudHost] = (await getExtraConnectionData?.(info)) ?? [{}, null];
	const { isSkyloft, isLocalSkyloft, dataLake, build, genuineVeltoDB, host } = instanceInfo;
	const saved = Object.values(connections.byId).filter(({ isBeingCreated }) => !isBeingCreated);
	const active = Object.values(connections.byId).filter(isActive);
	return {
		is_skyloft: isSkyloft,
		skyloft_hostname: isSkyloft ? cloudHost : null,
		is_local_skyloft: isLocalSkyloft,
		is_dataLake: dataLake.isDataLake,
		is_enterprise: build.isEnterprise,
		is_genuine: genuineVeltoDB.isGenuine,
		non_genuine_server_name: genuineVeltoDB.dbType,
		server_version: build.version,
		server_arch: host.arch,
		server_os_family: host.os_family,
		topology_type: dataService.getCurrentTopologyType(),
		num_active_connections: active.length,
		num_inactive_connections: saved.length - active.length,
		...extra,
	};
}

type CodedError = Error & { code?: number | string; codeName?: string };

export async function describeFailure(
	info: ConnectionInfo | null,
	error: CodedError,
	{ getExtraConnectionData }: ExtraData,
) {
	const [extra] = (info && (await getExtraConnectionData?.(info))) ?? [];
	return {
		error_code: error.code,
		error_code_cause_chain: getErrorCodeCauseChain(error),
		error_name: error.codeName ?? error.name,
		...extra,
	};
}

/** The codes of an error and of all that led to it. */
function getErrorCodeCauseChain(error: unknown): (number | string)[] | undefined {
	const codes: (number | string)[] = [];
	for (let cause = error; typeof cause === 'object' && cause; cause = (cause as Error).cause) {
		const { code, codeName } = cause as CodedError;
		if (code || codeName) codes.push((code || codeName) as number | string);
	}
	return codes.length > 0 ? codes : undefined;
}
