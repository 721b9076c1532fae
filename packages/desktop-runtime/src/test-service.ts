import { serviceName } from '@gannet/ferrule-ipc';
import type { BootRecord } from './boot-record';
import type { EditCommand } from './protocol';

/** What the host of the test program's windows does for their pages. */
interface TestService {
	echo(bytes: Uint8Array): Promise<Uint8Array>;
	/** Gives so many pieces of 1 MB. */
	stream(pieces: number): Promise<AsyncIterable<Uint8Array>>;
	/** Ends the host as a crash would. */
	crash(): Promise<void>;
}
export const testServiceName = serviceName<TestService>('Test');

/** What tests find on the global object of the test program's windows. */
export interface TestGlobals {
	service: TestService;
	protectWindow(findWork: () => string[]): void;
	writeClipboard(text: string): Promise<void>;
	runEditCommand(command: EditCommand): Promise<void>;
	getBootRecord(): BootRecord | undefined;
	getWindowId(): Promise<unknown>;
	showOpenDialog(options: object): Promise<{ canceled: boolean; filePaths: string[] }>;
	showSaveDialog(options: object): Promise<{ canceled: boolean; filePath?: string }>;
	/** The path of what has been chosen in the page's file input. */
	getChosenPath(): Promise<string>;
	/** Reads an answer of so many MB and makes a small call meanwhile; gives the order in which the two end. */
	streamAndCall(megabytes: number): Promise<{ order: string[]; received: number }>;
}

/** What the benchmark of the messages offers the page that it measures. */
interface ThroughputService {
	take(bytes: Uint8Array): Promise<number>;
	/** Milliseconds for the same bytes over our messages and over a bare socket. */
	report(times: { ours: number; beside: number }): Promise<void>;
}
export const throughputServiceName = serviceName<ThroughputService>('Throughput');
