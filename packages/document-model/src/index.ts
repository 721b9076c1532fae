export { toCanonicalEJSONString } from './canonical-ejson';
export { Document } from './document';
export * from './editors';
export { Element, INITIAL_VISIBLE_ELEMENTS } from './element';
export { DocumentEvents, ElementEvents } from './events';
export { defaultValueForType, isInternalFieldKey, readTyped } from './values';
