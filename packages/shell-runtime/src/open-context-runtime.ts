import { type EvaluationListener, ShellInstanceState, toShellResult } from '@gannet/shell-api';
import type { MessageBus } from '@gannet/shell-logging';
import type { PlaceFinder } from '@gannet/shell-rewriter';
import type { ServiceProvider } from '@gannet/shell-service-provider';
import { ShellApiAutocompleter } from './completion/shell-api-autocompleter';
import type { EvaluationOptions, InterpreterEnvironment, Runtime, RuntimeResult } from './runtime';
import { ShellEvaluator } from './shell-evaluator';

/** A shell whose scripts run in a global scope of the caller's choice. */
export class OpenContextRuntime implements Runtime {
	readonly instanceState: ShellInstanceState;
	readonly #evaluator: ShellEvaluator;
	/** Finds the place in the typed text of a call in an error's stack. */
	readonly findPlace: PlaceFinder;
	#autocompleter?: ShellApiAutocompleter;
	#evaluationListener: EvaluationListener | null = null;

	constructor(
		serviceProvider: ServiceProvider,
		private readonly interpreterEnvironment: InterpreterEnvironment,
		messageBus?: MessageBus,
	) {
		this.instanceState = new ShellInstanceState(serviceProvider, messageBus);
		this.instanceState.isInteractive = true;
		this.#evaluator = new ShellEvaluator(this.instanceState);
		this.findPlace = this.#evaluator.findPlace;
		this.instanceState.setCtx(interpreterEnvironment.getContextObject());
	}

	async evaluate(code: string, { isTyped = false }: EvaluationOptions = {}): Promise<RuntimeResult> {
		const environment = this.interpreterEnvironment;
		if (isTyped) this.instanceState.beginCommand();
		const evaluate = (script: string) => environment.sloppyEval(script);
		// The program's own questions aren't rewritten, so that they are answered before the rewriter is there.
		const { type, printable, source } = isTyped
			? await this.#evaluator.customEval(evaluate, code, environment.getContextObject(), '')
			: await toShellResult(evaluate(code));
		return { type, printable, source };
	}

	async getCompletions(line: string): Promise<{ completion: string }[]> {
		if (!this.#autocompleter) {
			this.#autocompleter = new ShellApiAutocompleter(this.instanceState);
			// The version of the server is fetched first: what is offered depends on it.
			await this.instanceState.fetchConnectionInfo();
		}
		return this.#autocompleter.getCompletions(line);
	}

	async getShellPrompt(): Promise<string> {
		const prompt = await this.instanceState.getDefaultPrompt();
		void this.#evaluator.prepare(); // while the user begins to type
		return prompt;
	}

	setEvaluationListener(listener: EvaluationListener): EvaluationListener | null {
		const previous = this.#evaluationListener;
		this.#evaluationListener = listener;
		this.instanceState.setEvaluationListener(listener);
		return previous;
	}
}
