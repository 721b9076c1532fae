/** What can be said of anything that was thrown. */
export function describeError(thrown: unknown): { message: string; stack: string } {
	const error = thrown instanceof Error ? thrown : { name: 'NonError', message: String(thrown), stack: undefined };
	const message = error.message || '<No error message>';
	return { message, stack: error.stack ?? `${error.name}: ${message}\n<Original stack missing>` };
}
