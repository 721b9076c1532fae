/** What a process of the program knows from its first moment. */
export interface BootRecord {
	appName: string;
	appVersion: string;
	/** The folder of the program's files, as `getStoragePath` gives it. */
	storagePath: string;
	/** The initial preferences. */
	preferences: Readonly<Record<string, unknown>>;
	/** The build settings and the few environment variables that a page may know. */
	environment: Readonly<Record<string, string | undefined>>;
}

/** Set by the runtime before the rest of the program is loaded; missing where the code runs alone, as in tests. */
export let bootRecord: BootRecord | undefined;

export function setBootRecord(record: BootRecord) {
	bootRecord = record;
}
