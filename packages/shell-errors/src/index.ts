export { CommonErrors, getScopeFromErrorCode, ShellApiErrors } from './error-codes';
export {
	blockedByDriverMetadata,
	isShouldReportAsBugError,
	uncatchable,
	VeltoshBaseError,
	VeltoshCommandFailed,
	VeltoshDeprecatedError,
	VeltoshInternalError,
	VeltoshInterruptedError,
	VeltoshInvalidInputError,
	VeltoshRuntimeError,
	VeltoshUnimplementedError,
	VeltoshWarning,
} from './errors';
export { InterruptFlag, type InterruptHandle } from './interrupt-flag';
export { type ErrorPlugin, rephraseVeltoError, TransformVeltoErrorPlugin } from './rephrase-velto-error';
