export { type ChosenFiles, chosenFilesName } from './chosen-files';
export {
	type FileBackend,
	FileUserData,
	fileBackendName,
	invalidPathCode,
	type UnreadableRecords,
} from './file-user-data';
export { createSemaphore } from './semaphore';
export { keepForeignFields, z } from './validator';
