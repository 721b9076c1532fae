export { type BSONOptions, pluckBSONSerializeOptions } from './bson-options';
export { ReadConcern, ReadConcernLevel, WriteConcern } from './concerns';
export type * from './declared';
export { ExplainVerbosity } from './explain';
export type * from './types';
