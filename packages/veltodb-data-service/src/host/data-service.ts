import { DeploymentConnection } from './deployment-connection';
import type { HostDataService, HostOperations } from './operation';
import { operations } from './operation-table';

export function createDataService(...args: ConstructorParameters<typeof DeploymentConnection>): HostDataService {
	const service = new DeploymentConnection(...args) as HostDataService;
	for (const name of Object.keys(operations) as (keyof HostOperations)[]) {
		Object.assign(service, { [name]: createMethod(service, name) });
	}
	return service;
}

/** The operation as a method that is logged when it has ended. */
function createMethod(service: HostDataService, name: keyof HostOperations) {
	const {
		run,
		logId,
		describe = describeFirst,
	} = operations[name] as {
		run(...args: unknown[]): unknown;
		logId?: number;
		describe?(result: unknown, ...args: unknown[]): object | undefined;
	};
	if (logId === undefined) return (...args: unknown[]) => run(service, ...args);

	return (...args: unknown[]) => {
		const succeed = (result: unknown) => {
			service.log.info(logId, `Running ${name}`, describe(result, ...args));
			return result;
		};
		const fail = (reason: Error): never => {
			const error = service.explain(reason);
			service.log.error(1_001_000_058, 'Failed to perform data service operation', {
				op: name,
				message: error.message,
				...describe(undefined, ...args),
			});
			throw error;
		};
		try {
			const result = run(service, ...args);
			return result instanceof Promise ? result.then(succeed, fail) : succeed(result);
		} catch (error) {
			return fail(error as Error);
		}
	};
}

const describeFirst = (_: unknown, first?: unknown) => (typeof first === 'string' ? { ns: first } : undefined);
