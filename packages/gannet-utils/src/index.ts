export * from './abort';
export * from './application';
export * from './describe-error';
export * from './emitter';
export * from './format-bytes';
export * from './next-task';
export * from './plain-record';
export * from './protect-connection-string';
