import { setTimeout as startTimer } from 'node:timers';

/** In milliseconds. */
const longestCollection = 100;

/**
 * Each call of a script logs a line, and each message on the way to the log file goes through four processes: the script would
 * wait for that. So lines go together.
 */
export function collectLines(send: (text: string) => void) {
	let collected = '';
	let end = 0;
	function flush() {
		const text = collected;
		collected = '';
		if (text) send(text);
	}
	return {
		flush,
		add(line: string) {
			collected += line;
			const now = performance.now();
			if (now < end) return;
			end = now + longestCollection;
			// Like other callbacks of a shell, this one only starts a promise; an interruption doesn't take it back.
			startTimer(() => void Promise.resolve().then(flush), longestCollection);
		},
	};
}
