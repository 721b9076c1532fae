import { arch, endianness, platform, release, type } from 'node:os';

/** Names the program or library that is built on this driver. */
export interface DriverInfo {
	name?: string;
	version?: string;
	platform?: string;
}

export interface ClientMetadata {
	application?: { name: string };
	driver: { name: string; version: string };
	os: { type: string; name: string; architecture: string; version: string };
	platform: string;
}

const join = (...texts: (string | undefined)[]) => texts.filter(Boolean).join('|');

/** What a server writes into its log about this client. */
export function makeClientMetadata(appName: string | undefined, info: DriverInfo = {}): ClientMetadata {
	return {
		...(appName && { application: { name: appName } }),
		driver: { name: join('veltodb', info.name), version: join('6.17.0', info.version) },
		os: { type: type(), name: platform(), architecture: arch(), version: release() },
		platform: join(`Node.js ${process.version}, ${endianness()}`, info.platform),
	};
}
