import { serviceName } from '@gannet/ferrule-ipc';

/** Text files that the user has chosen, anywhere on the disk. */
export interface ChosenFiles {
	read(path: string): Promise<string>;
	/** Nobody but the owner may read the file afterwards, even if it was there before: it may hold passwords. */
	writePrivate(path: string, text: string): Promise<void>;
}
export const chosenFilesName = serviceName<ChosenFiles>('ChosenFiles');
