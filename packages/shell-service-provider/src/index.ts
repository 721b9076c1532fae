export { type BSONLibrary, bson } from './bson-library';
export { bsonStringifiers, makePrintableBson } from './bson-stringifiers';
export type * from './driver-objects';
export type * from './service-provider';

/** For connection strings that name no database. */
export const DEFAULT_DB = 'test';
