import type { Binary, Document } from '@gannet/bson';
import { VeltoMissingDependencyError } from '../errors';
import type { VeltoClient } from './client';

/** Encrypts single values and manages their keys. That takes a library that isn't part of the program, so none is ever made. */
export class ClientEncryption {
	declare createDataKey: (provider: string, options?: Document) => Promise<Binary>;

	constructor(_client: VeltoClient, _options: Document) {
		throw new VeltoMissingDependencyError('Client-side encryption needs a library that this program does not include');
	}
}
