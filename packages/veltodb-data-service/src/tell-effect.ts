import type { DataServiceEvents } from '@gannet/data-service-types';
import { describeFailure, type FailedWrite } from '@gannet/driver';
import type { Emitter } from '@gannet/gannet-utils';

/** Adds to the message of a failed write what may have been done, so that whoever shows the one shows the other. */
export function tellEffect(service: Emitter<DataServiceEvents>, error: FailedWrite): void {
	if (!error.effect) return;
	error.message = describeFailure(error);
	service.emit('writeUnsure');
}
