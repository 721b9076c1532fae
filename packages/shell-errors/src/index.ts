export { CommonErrors, getScopeFromErrorCode, ShellApiErrors } from './error-codes';
export {
	blockedByDriverMetadata,
	isShouldReportAsBugError,
	uncatchable,
	VeltoshCommandFailed,
	VeltoshDeprecatedError,
	VeltoshInternalError,
	VeltoshInterruptedError,
	VeltoshInvalidInputError,
	VeltoshRuntimeError,
	VeltoshUnimplementedError,
} from './errors';
export { InterruptFlag } from './interrupt-flag';
export { type ErrorPlugin, rephraseVeltoError, TransformVeltoErrorPlugin } from './rephrase-velto-error';
