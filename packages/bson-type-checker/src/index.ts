export { plainText } from './text';
export type { CastableType } from './type-caster';
export * as BsonTypeCaster from './type-caster';
