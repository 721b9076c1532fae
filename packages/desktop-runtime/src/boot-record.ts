import { type ApplicationFacts, setApplicationFacts } from '@gannet/gannet-utils';

/** What a process of the program knows from its first moment. */
export interface BootRecord {
	application: ApplicationFacts;
	/** The preferences at the time of the start. */
	preferences: Readonly<Record<string, unknown>>;
	/** The build settings and the few environment variables that a page may know. */
	environment: Readonly<Record<string, string | undefined>>;
}

/** Set by the runtime before the rest of the program is loaded; missing where code runs alone, as in tests. */
export let bootRecord: BootRecord | undefined;

export function setBootRecord(record: BootRecord) {
	bootRecord = record;
	setApplicationFacts(record.application);
}
