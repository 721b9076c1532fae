import { CommonErrors, getScopeFromErrorCode } from './error-codes';

/** Marks errors that a script's own `catch` doesn't get to keep. */
export const uncatchable: unique symbol = Symbol.for('@@veltosh.uncatchable');

/** Every failure that the shell itself reports. Each class states its name as a text: a minified build would change it. */
export abstract class VeltoshBaseError extends Error {
	abstract override readonly name: string;
	declare readonly code?: string;
	declare readonly scope?: string;
	/** Whatever else is known of the failure. */
	declare readonly metadata?: unknown;

	constructor(message: string, code?: string, metadata?: unknown) {
		super(code ? `[${code}] ${message}` : message);
		if (code) Object.assign(this, { code, scope: getScopeFromErrorCode(code) });
		if (metadata !== undefined) this.metadata = metadata;
	}
}

export class VeltoshRuntimeError extends VeltoshBaseError {
	override readonly name = 'VeltoshRuntimeError';
}

export class VeltoshInternalError extends VeltoshBaseError {
	override readonly name = 'VeltoshInternalError';

	constructor(message: string, metadata?: unknown) {
		super(message, CommonErrors.UnexpectedInternalError, metadata);
	}
}

export class VeltoshUnimplementedError extends VeltoshBaseError {
	override readonly name = 'VeltoshUnimplementedError';
}

export class VeltoshInvalidInputError extends VeltoshBaseError {
	override readonly name = 'VeltoshInvalidInputError';
}

export class VeltoshWarning extends VeltoshBaseError {
	override readonly name = 'VeltoshWarning';
}

export class VeltoshDeprecatedError extends VeltoshBaseError {
	override readonly name = 'VeltoshDeprecatedError';

	constructor(message: string, metadata?: unknown) {
		super(message, CommonErrors.Deprecated, metadata);
	}
}

export class VeltoshCommandFailed extends VeltoshBaseError {
	override readonly name = 'VeltoshCommandFailed';

	constructor(command: string, metadata?: unknown) {
		const message = `Command ${command} returned ok: 0. To see the raw results of the command, use 'runCommand' instead.`;
		super(message, CommonErrors.CommandFailed, metadata);
	}
}

/** The user has stopped what runs. */
export class VeltoshInterruptedError extends VeltoshBaseError {
	override readonly name = 'VeltoshInterruptedError';

	constructor() {
		super('execution was interrupted');
		Object.defineProperty(this, uncatchable, { value: true });
	}
}

/** Whether an error is a fault of the shell, which its makers would like to hear of. */
export const isShouldReportAsBugError = (error: { code?: unknown } | null | undefined): boolean =>
	error?.code === CommonErrors.UnexpectedInternalError;

/** Goes with the error that refuses what the driver can't do. */
export const blockedByDriverMetadata = (api: string) => ({ driverCaused: true, api });
