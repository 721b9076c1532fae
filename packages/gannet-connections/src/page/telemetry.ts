/*
 * Turns the outcome of a connect into flat properties for usage statistics. A success is described
 * from the server's instance info, the data service and the connections in the state; a failure
 * from the error and the chain of its causes. Nothing is stored here, so the counts are those of
 * the state passed in.
 */
import type { DataService, InstanceInfo } from '@gannet/data-service-types';
import type { ConnectionDescription } from '@gannet/gannet-telemetry';
import { isActive } from './connections-list';
import type { ConnectionsState } from './reducer';

export function describeNewConnection(
	dataService: DataService,
	{ isSkyloft, isLocalSkyloft, dataLake, build, genuineVeltoDB, host }: InstanceInfo,
	{ connections }: ConnectionsState,
	description?: ConnectionDescription,
) {
	// Entries still being created don't count as saved: with 5 others, 2 of them active, 3 are
	// told as inactive.
	const saved = Object.values(connections.byId).filter(({ isBeingCreated }) => !isBeingCreated);
	const active = Object.values(connections.byId).filter(isActive);
	// `properties` is spread last, so it wins over a field of the same name.
	return {
		is_skyloft: isSkyloft,
		skyloft_hostname: isSkyloft ? (description?.host ?? null) : null,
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
		...description?.properties,
	};
}

type CodedError = Error & { code?: number | string; codeName?: string };

export const describeFailure = (error: CodedError) => ({
	error_code: error.code,
	error_code_cause_chain: getErrorCodeCauseChain(error),
	error_name: error.codeName ?? error.name,
});

/** The codes of an error and of all that led to it. */
function getErrorCodeCauseChain(error: unknown): (number | string)[] | undefined {
	const codes: (number | string)[] = [];
	// Ends at the first cause that is no object, be it missing or a thrown string.
	for (let cause = error; typeof cause === 'object' && cause; cause = (cause as Error).cause) {
		const { code, codeName } = cause as CodedError;
		// `code` goes before `codeName`, and a link with neither is skipped: a plain error caused
		// by one with code 18 gives [18].
		if (code || codeName) codes.push((code || codeName) as number | string);
	}
	return codes.length > 0 ? codes : undefined;
}
