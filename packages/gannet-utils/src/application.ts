/** What every process knows of the program it belongs to. */
export interface ApplicationFacts {
	name: string;
	version: string;
	/** The folder that holds everything the program keeps for its user. */
	storagePath: string;
}

let application: Partial<ApplicationFacts> = {};

/** Each process states the facts once, before anything else of it runs. */
export function setApplicationFacts(facts: Partial<ApplicationFacts>): void {
	application = facts;
}

export const getAppName = (): string | undefined => application.name;

export const getAppVersion = (): string | undefined => application.version;

export function getStoragePath(): string {
	if (!application.storagePath) throw new Error('The storage path is not defined.');
	return application.storagePath;
}
