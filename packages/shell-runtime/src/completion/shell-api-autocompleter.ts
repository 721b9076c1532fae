/*
 * Answers a line through one of two completers, chosen anew at each call by the environment. What
 * either of them needs is fetched when it is first used, then kept for later calls.
 */
import type { AutocompleteParameters, ShellInstanceState } from '@gannet/shell-api';
import { type Completer, completer, initNewAutocompleter } from './completer';

/** Completes the shell's input, by types when the environment variable USE_NEW_AUTOCOMPLETE is set. */
export class ShellApiAutocompleter {
	#parameters?: AutocompleteParameters;
	#newCompleter?: Promise<Completer>;

	constructor(private readonly instanceState: ShellInstanceState) {}

	async getCompletions(line: string): Promise<{ completion: string }[]> {
		if (!line) return [];
		// There may be no process object where this runs; then names are used.
		const { process } = globalThis as { process?: { env?: Record<string, string | undefined> } };
		const [completions] = await (process?.env?.USE_NEW_AUTOCOMPLETE
			? this.#completeByTypes(line)
			: this.#completeByNames(line));
		return completions.map(completion => ({ completion }));
	}

	#completeByNames(line: string) {
		this.#parameters ??= this.instanceState.getAutocompleteParameters();
		return completer(this.#parameters, line);
	}

	async #completeByTypes(line: string) {
		// The promise is kept, not its result, so calls that arrive during loading share one
		// completer.
		this.#newCompleter ??= initNewAutocompleter(this.instanceState);
		return (await this.#newCompleter)(line);
	}
}
