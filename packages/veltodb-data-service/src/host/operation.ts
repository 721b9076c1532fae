import type { Document } from '@gannet/bson';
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

interface Operation<Method extends (...args: never[]) => unknown> {
	/** What it calls on the service is logged as an operation of its own. */
	run(service: HostDataService, ...args: Parameters<Method>): ReturnType<Method>;
	/** Absent for an operation that isn't logged. */
	logId?: number;
	/**
	 * What the log says beside the name: the namespace or database, unless given. The result is missing when the operation
	 * has failed.
	 */
	describe?(result: Awaited<ReturnType<Method>> | undefined, ...args: Parameters<Method>): object;
}

export type OperationTable = { readonly [Name in keyof HostOperations]: Operation<HostOperations[Name]> };

/** Adds the result to what the log says of an operation. */
export const withResult =
	<Args extends unknown[]>(describe: (...args: Args) => object) =>
	(result: unknown, ...args: Args) => ({ ...describe(...args), ...(Boolean(result) && { result }) });

export const stageNames = (pipeline: Document[]) => pipeline.map(stage => Object.keys(stage)[0]);

/** Documents come as the bytes that the server sent: the page decodes them itself. */
export interface RawOption {
	raw?: boolean;
}
