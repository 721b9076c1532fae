import { VeltoMissingDependencyError } from '@gannet/driver';
import type { OperationTable } from '../operation';

// Without the library for in-use encryption no document that comes here has had a field decrypted.

export const encryption = {
	isUpdateAllowed: { run: async () => true },
	knownSchemaForCollection: { run: async () => refuse() },
	createDataKey: {
		logId: 1_001_000_123,
		describe: (_, provider) => ({ provider }),
		run: async () => refuse(),
	},
} satisfies Partial<OperationTable>;

function refuse(): never {
	throw new VeltoMissingDependencyError('In-use encryption needs a library that this program does not include');
}
