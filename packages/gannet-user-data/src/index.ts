export { type FileBackend, FileUserData, invalidPathCode } from './file-user-data';
export { z } from './validator';
