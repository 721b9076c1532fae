export { toCanonicalEJSONString } from './canonical-ejson';
export { Document } from './document';
export type { QueryOptions } from './document-update-builder';
export * from './editors';
export { Element, INITIAL_VISIBLE_ELEMENTS } from './element';
export type { ElementList } from './element-list';
export { DocumentEvents, ElementEvents } from './events';
export type { GenerateOptions } from './generate';
export { defaultValueForType, isInternalFieldKey, readTyped } from './values';
