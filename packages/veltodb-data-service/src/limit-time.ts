import { isWriting, type Operations, operationTraits } from '@gannet/data-service-types';

/** Gives the limit that holds for an operation; undefined when there is none. */
export type LimitTime = (maxTimeMS?: number) => number | undefined;

/** Holds all that reads documents to the upper limit of the settings. Writes have none: they would end halfway. */
export function limitTimes(dataService: Operations, limitTime: LimitTime): void {
	for (const name of Object.keys(operationTraits) as (keyof Operations)[]) {
		const { answer } = operationTraits[name];
		if (answer === 'value') continue;
		const { decodedBy } = answer;
		const run = dataService[name] as (...args: unknown[]) => Promise<unknown>;
		const runInTime = async (...args: unknown[]) => {
			if (isWriting(name, args)) return run.apply(dataService, args);
			const options = args[decodedBy] as { maxTimeMS?: number } | undefined;
			args[decodedBy] = { ...options, maxTimeMS: limitTime(options?.maxTimeMS) };
			return run.apply(dataService, args);
		};
		Object.assign(dataService, { [name]: runInTime });
	}
}
