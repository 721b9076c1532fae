import { bootRecord } from '@gannet/desktop-runtime';

export const getAppName = (): string | undefined => bootRecord?.appName;

export const getAppVersion = (): string | undefined => bootRecord?.appVersion;

/** The folder that holds everything the program keeps for its user. */
export function getStoragePath(): string {
	if (!bootRecord?.storagePath) throw new Error('The storage path is not defined.');
	return bootRecord.storagePath;
}
