import { redact } from '@gannet/veltodb-redact';

export { redactConnectionString as redactURICredentials } from '@gannet/connection-string';
export { redact as redactSensitiveData } from '@gannet/veltodb-redact';

/** A pattern for inputs and commands that may hold a password: they are neither kept nor logged. */
export const HIDDEN_COMMANDS = String.raw`\b(createUser|auth|updateUser|changeUserPassword|connect|Velto)\b`;

/** Keeps secrets out of the list of inputs, newest first, to which one was just added. */
export function changeHistory(history: string[], mode: 'redact-sensitive-data' | 'keep-sensitive-data'): void {
	const [newest] = history;
	if (newest === undefined) return;
	if (new RegExp(HIDDEN_COMMANDS).test(newest)) history.shift();
	else if (mode === 'redact-sensitive-data') history[0] = redact(newest);
}
