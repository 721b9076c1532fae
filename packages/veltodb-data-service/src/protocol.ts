import type { ConnectionOptions, OIDCOptions } from '@gannet/connection-info';
import type { DataServiceEvents } from '@gannet/data-service-types';
import * as driver from '@gannet/driver';
import { registerErrorClasses, serviceName } from '@gannet/ferrule-ipc';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';

/** What a window's host does for the data services in its page. Each of them goes by its id. */
export interface DataServiceHost {
	connect(
		id: number,
		options: ConnectionOptions,
		proxyOptions: ProxyOptions,
		execution: { signal?: AbortSignal },
	): Promise<void>;
	disconnect(id: number): Promise<void>;
	/** Runs an operation. Lists come as `Pieces`. */
	run(id: number, operation: string, args: unknown[]): Promise<unknown>;
	/** Reads a cursor. */
	read(id: number, operation: string, args: unknown[]): Promise<AsyncIterable<Uint8Array>>;
}
export const dataServiceHostName = serviceName<DataServiceHost>('DataServiceHost');

/**
 * A list in pieces that neither end is busy with for long. Documents are joined to one run of bytes in each; of anything
 * else a piece holds some items.
 */
export type Pieces<Piece> = Piece[] | AsyncIterable<Piece>;

type DeviceFlowInfo = Parameters<NonNullable<OIDCOptions['notifyDeviceFlow']>>[0];

/** What the host tells the page's data services, or asks of them. */
interface DataServicePage {
	emit<Name extends keyof DataServiceEvents>(id: number, name: Name, args: DataServiceEvents[Name]): Promise<void>;
	requestReauthentication(id: number): Promise<void>;
	notifyDeviceFlow(id: number, info: DeviceFlowInfo): Promise<void>;
	/** Waits until no other window renews the sign-in, and gives what is saved of it. */
	lockSignIn(id: number): Promise<string | undefined>;
	unlockSignIn(id: number, serializedState: string | undefined): Promise<void>;
}
export const dataServicePageName = serviceName<DataServicePage>('DataServicePage');

/** Lets the driver's errors arrive in the page as what they are. */
export function registerDriverErrors(): void {
	const isErrorClass = (value: unknown): value is typeof driver.VeltoError =>
		(value as { prototype?: unknown }).prototype instanceof Error;
	const classes = Object.values<unknown>(driver).filter(isErrorClass);
	registerErrorClasses(Object.fromEntries(classes.map(errorClass => [errorClass.name, errorClass])));
}
