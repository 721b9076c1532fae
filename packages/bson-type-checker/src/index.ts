export { plainText } from './text';
export * as BsonTypeCaster from './type-caster';
