import { VeltoMissingDependencyError } from '@gannet/driver';
import type { Operation } from '../operation';

// Without the library for in-use encryption no document that comes here has had a field decrypted.

export const isUpdateAllowed: Operation<'isUpdateAllowed'> = async () => true;

export const knownSchemaForCollection: Operation<'knownSchemaForCollection'> = async () => refuse();

export const createDataKey: Operation<'createDataKey'> = async () => refuse();

function refuse(): never {
	throw new VeltoMissingDependencyError('In-use encryption needs a library that this program does not include');
}
