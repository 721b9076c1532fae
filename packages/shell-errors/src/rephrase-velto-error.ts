/** Applies to errors with the code, or with a message that fits the pattern. */
interface ErrorRephraseRule {
	code?: number;
	matchMessage?: RegExp;
	replacement: string | ((message: string) => string);
}

const rules: readonly ErrorRephraseRule[] = [
	{
		code: 13435,
		replacement: message =>
			message.includes('db.runCommand')
				? message
				: 'not primary - consider using db.getVelto().setReadPref() or readPreference in the connection string',
	},
	{
		matchMessage: /expired sessions|session that has ended/,
		replacement: 'The session has ended: by endSession(), with its connection, or because the shell was interrupted',
	},
];

/** Says what the driver says in words that help in the shell. Errors of the shell itself stay as they are. */
export function rephraseVeltoError<T>(error: T): T {
	if (!(error instanceof Error) || !/^Velto([A-Z].*)?Error$/.test(error.name)) return error;
	const { message, code } = error as Error & { code?: unknown };
	const rule = rules.find(rule => (rule.matchMessage ? rule.matchMessage.test(message) : rule.code === code));
	if (rule) error.message = typeof rule.replacement === 'string' ? rule.replacement : rule.replacement(message);
	return error;
}

/** Sees every error that leaves a call of the shell's objects, and gives what the caller gets instead. */
export interface ErrorPlugin {
	transformError?(error: Error): unknown;
}

export class TransformVeltoErrorPlugin implements ErrorPlugin {
	transformError(error: Error): Error {
		return rephraseVeltoError(error);
	}
}
