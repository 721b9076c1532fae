import { isWriting, type Operations, operationTraits } from '@gannet/data-service-types';
import { noteEffect } from '@gannet/driver';
import { tellEffect } from '../tell-effect';
import { DeploymentConnection } from './deployment-connection';
import type { HostDataService, HostOperations } from './operation';
import { operations } from './operation-table';
import { isNotAuthorized } from './operations/instance';

export function createDataService(...args: ConstructorParameters<typeof DeploymentConnection>): HostDataService {
	const service = new DeploymentConnection(...args) as HostDataService;
	for (const name of Object.keys(operations) as (keyof HostOperations)[]) {
		Object.assign(service, { [name]: createMethod(service, name) });
	}
	return service;
}

/** The operation as a method. When it has ended it is logged, and a write that has failed says what may have been done. */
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

	return (...args: unknown[]) => {
		const succeed = (result: unknown) => {
			if (logId !== undefined) service.log.info(logId, `Running ${name}`, describe(result, ...args));
			return result;
		};
		const fail = (reason: Error): never => {
			const error = service.explain(reason);
			if (isFeatureOperation(name) && isWriting(name, args)) {
				noteEffect(error);
				tellEffect(service, error);
			}
			if (logId !== undefined) {
				service.log.error(1_001_000_058, 'Failed to perform data service operation', {
					op: name,
					message: error.message,
					...describe(undefined, ...args),
				});
			}
			if (isNotAuthorized(error)) error.message = withoutCommand(error.message);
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

/**
 * Leaves what was to be done, and to what. Servers answer whoever lacks a right with the whole command, its session and
 * time included, which fills a notice.
 */
const withoutCommand = (message: string) => message.replace(/( to execute command \{ \w+: [^,]+),.*\}/s, '$1, … }');

const isFeatureOperation = (name: keyof HostOperations): name is keyof Operations => name in operationTraits;

const describeFirst = (_: unknown, first?: unknown) => (typeof first === 'string' ? { ns: first } : undefined);
