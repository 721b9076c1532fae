export { type BSONLibrary, bson } from './bson-library';
export type * from './driver-objects';
export type * from './service-provider';
