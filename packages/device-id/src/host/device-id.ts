import { createHmac } from 'node:crypto';

interface DeviceIdOptions {
	getMachineId: () => Promise<string>;
	onError?: (kind: 'resolutionError' | 'timeout' | 'abort', error: Error) => void;
	/** Milliseconds. */
	timeout?: number;
	abortSignal?: AbortSignal;
	/** Given after a time-out or an abort. */
	fallbackValue?: string;
}

// Every process must use the same text, and it must never change: it is part of the id.
const deviceIdText = 'gannetid';

/** An anonymous id of this machine, from which the machine's own id can't be told. Never rejects. */
export function getDeviceId({
	getMachineId,
	onError,
	timeout = 3000,
	abortSignal,
	fallbackValue = 'unknown',
}: DeviceIdOptions): Promise<string> {
	return new Promise(resolve => {
		const giveUp = (kind: 'timeout' | 'abort', message: string) => {
			onError?.(kind, new Error(message));
			settle(fallbackValue);
		};
		const abort = () => giveUp('abort', 'Aborted by abort signal');
		const timer = setTimeout(() => giveUp('timeout', `Timeout reached after ${timeout} ms`), timeout);
		timer.unref();
		abortSignal?.addEventListener('abort', abort, { once: true });
		const settle = (id: string) => {
			clearTimeout(timer);
			abortSignal?.removeEventListener('abort', abort);
			resolve(id);
		};
		resolveId(getMachineId).then(settle, error => {
			onError?.('resolutionError', error);
			settle('unknown');
		});
	});
}

async function resolveId(getMachineId: () => Promise<string>) {
	const machineId = (await getMachineId()).toUpperCase();
	if (!machineId) throw new Error('Failed to resolve machine ID');
	return createHmac('sha256', machineId).update(deviceIdText).digest('hex');
}
