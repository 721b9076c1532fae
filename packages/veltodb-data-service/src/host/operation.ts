import type { DataService, Operations, Privilege, Role } from '@gannet/data-service-types';
import type { DeploymentConnection } from './deployment-connection';

export interface ConnectionStatus {
	authInfo: {
		authenticatedUsers: { user: string; db: string }[];
		/** Services that only emulate VeltoDB may leave these two out. */
		authenticatedUserRoles?: Role[];
		authenticatedUserPrivileges?: Privilege[];
	};
}

/** All that a connected data service does on its deployment. */
export interface HostOperations
	extends Operations,
		Pick<DataService, 'findCursor' | 'aggregateCursor' | 'sampleCursor'> {
	_connectionStatus(): Promise<ConnectionStatus>;
}

/** The data service in the process that holds its client. */
export type HostDataService = DeploymentConnection & HostOperations;

/** The body of an operation. What it calls on the service is logged as an operation of its own. */
export type Operation<Name extends keyof HostOperations> = (
	service: HostDataService,
	...args: Parameters<HostOperations[Name]>
) => ReturnType<HostOperations[Name]>;

/** Documents come as the bytes that the server sent: the page decodes them itself. */
export interface RawOption {
	raw?: boolean;
}
