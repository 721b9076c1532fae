import { promisify } from 'node:util';
import type { LibraryHandle } from 'koffi';

/** As much as a thread of Windows has; the usual 128 KB are too few for libraries that ask a network. */
const stackSize = 2 ** 20;

/**
 * The library by which functions of the operating system are called. It may be missing: then this rejects. Nobody loads it in
 * another way: its settings can't be changed any more once it has opened something.
 */
export async function loadKoffi(): Promise<typeof import('koffi')> {
	const koffi = await import('koffi');
	if (koffi.config().async_stack_size !== stackSize) koffi.config({ async_stack_size: stackSize });
	return koffi;
}

/** What functions work on while they run. Nothing else holds it, and the garbage collector would free it. */
const inUse = new Set<unknown>();

/** Calls a function of the operating system on another thread, as it may wait for the network, and gives its status. */
export function callInBackground(call: ReturnType<LibraryHandle['func']>, ...values: unknown[]): Promise<number> {
	inUse.add(values);
	return promisify(call.async)(...values).finally(() => inUse.delete(values));
}
