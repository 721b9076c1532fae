import { callingMethods, listMethods } from './calling-methods';
import support from './runtime-support.js?raw';
import { standardGlobals } from './standard-globals';

export const AsyncRewriterErrors = {
	SyntheticPromiseInAlwaysSyncContext: 'ASYNC-10012',
	SyntheticAsyncIterableInAlwaysSyncContext: 'ASYNC-10013',
} as const;

/** Begins every function body, so that the user's text of the function survives: servers and users get to see that. */
export const sourceMarker = (source: string) => `<async_rewriter>${encodeURIComponent(source)}</>`;

const settings = {
	errorCodes: AsyncRewriterErrors,
	listMethods,
	callingMethods: [...callingMethods.keys()],
	standardGlobals: [...standardGlobals],
};

export const runtimeSupportCode = `(settings => {'use strict';\n${support}})(${JSON.stringify(settings)});`;
