export * from './abort';
export * from './application';
export * from './emitter';
export * from './plain-record';
export * from './protect-connection-string';
