import type { AutocompleteParameters, ShellInstanceState } from '@gannet/shell-api';
import { completer } from './completer';

/** Completes the shell's input. */
export class ShellApiAutocompleter {
	#parameters?: AutocompleteParameters;

	constructor(private readonly instanceState: ShellInstanceState) {}

	async getCompletions(line: string): Promise<{ completion: string }[]> {
		if (!line) return [];
		this.#parameters ??= this.instanceState.getAutocompleteParameters();
		const [completions] = await completer(this.#parameters, line);
		return completions.map(completion => ({ completion }));
	}
}
