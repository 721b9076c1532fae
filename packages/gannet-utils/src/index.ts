export * from './abort';
export * from './application';
export * from './emitter';
export * from './plain-record';
