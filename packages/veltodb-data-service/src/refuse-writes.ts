import type { Document } from '@gannet/bson';
import { type Operations, operationTraits } from '@gannet/data-service-types';

export const readOnlyMessage = 'Nothing can be written while Gannet is in read-only mode.';

const writesResults = ([_ns, pipeline]: unknown[]) => {
	const last = (pipeline as Document[]).at(-1) ?? {};
	return '$out' in last || '$merge' in last;
};

/** Holds features to the read-only mode that had something open when the user chose it. */
export function refuseWrites(dataService: Operations, isReadOnly: () => boolean): void {
	for (const [name, { writes }] of Object.entries(operationTraits)) {
		if (!writes) continue;
		const run = dataService[name as keyof Operations] as (...args: unknown[]) => Promise<unknown>;
		const runUnlessRefused = async (...args: unknown[]) => {
			if (isReadOnly() && (writes === true || writesResults(args))) throw new Error(readOnlyMessage);
			return run.apply(dataService, args);
		};
		Object.assign(dataService, { [name]: runUnlessRefused });
	}
}
