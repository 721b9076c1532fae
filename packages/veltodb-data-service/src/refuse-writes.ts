import { isWriting, type Operations, operationTraits } from '@gannet/data-service-types';

export const readOnlyMessage = 'Nothing can be written while Gannet is in read-only mode.';

/** Holds features to the read-only mode that had something open when the user chose it. */
export function refuseWrites(dataService: Operations, isReadOnly: () => boolean): void {
	for (const name of Object.keys(operationTraits) as (keyof Operations)[]) {
		if (!operationTraits[name].writes) continue;
		const run = dataService[name] as (...args: unknown[]) => Promise<unknown>;
		const runUnlessRefused = async (...args: unknown[]) => {
			if (isReadOnly() && isWriting(name, args)) throw new Error(readOnlyMessage);
			return run.apply(dataService, args);
		};
		Object.assign(dataService, { [name]: runUnlessRefused });
	}
}
