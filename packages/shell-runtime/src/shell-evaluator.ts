import { type ShellInstanceState, type ShellResult, toShellResult } from '@gannet/shell-api';
import { HIDDEN_COMMANDS, redactSensitiveData } from '@gannet/shell-history';
import type { AsyncWriter, PlaceFinder } from '@gannet/shell-rewriter';

/** Runs a script in the shell's global scope. */
export type EvaluationFunction = (code: string, context: object, filename: string) => unknown;

type State = Pick<ShellInstanceState, 'shellApi' | 'messageBus' | 'transformError' | 'evaluationListener'>;
type Command = ((...args: string[]) => unknown) & { isDirectShellCommand?: boolean; acceptsRawInput?: boolean };

/** Evaluates what is typed into a shell: scripts, and commands such as "use test". */
export class ShellEvaluator {
	#asyncWriter?: Promise<AsyncWriter>;
	#hasSupportCode = false;
	/** By the names under which the scripts run. */
	readonly #placeFinders = new Map<string, PlaceFinder>();

	constructor(
		private readonly instanceState: State,
		private readonly resultHandler: (value: unknown) => Promise<ShellResult> = toShellResult,
		/** Hears when each part of the work begins and ends. */
		private readonly markTime?: (category: 'AsyncRewrite' | 'Eval', label: string) => void,
		/** Lets scripts rewrite code themselves, with `__asyncRewrite`. */
		private readonly exposeAsyncRewriter = false,
	) {}

	/** Loads what scripts need. That takes longer than everything else that a shell needs for its prompt. */
	prepare(): Promise<AsyncWriter> {
		this.#asyncWriter ??= import('@gannet/shell-rewriter').then(({ AsyncWriter }) => new AsyncWriter());
		return this.#asyncWriter;
	}

	/** Where a call of the engine's stands in what was typed. */
	readonly findPlace: PlaceFinder = call => this.#placeFinders.get(call.getScriptNameOrSourceURL() ?? '')?.(call);

	async customEval(
		evaluate: EvaluationFunction,
		input: string,
		context: object,
		filename: string,
	): Promise<ShellResult> {
		return this.resultHandler(await this.innerEval(evaluate, input, context, filename));
	}

	async innerEval(evaluate: EvaluationFunction, input: string, context: object, filename: string): Promise<unknown> {
		const command = this.#findCommand(input.trim());
		if (!command) return this.#evaluateScript(evaluate, input, context, filename);
		const result = await command.run();
		if (!command.following) return result;
		await this.#show(result);
		return this.innerEval(evaluate, command.following, context, filename);
	}

	async #show(result: unknown): Promise<void> {
		await this.instanceState.evaluationListener.onPrint?.([await this.resultHandler(result)], 'print');
	}

	/** A command ends with its line, as in pasted text that goes on with a script. */
	#findCommand(input: string) {
		const [line = '', ...following] = input.split(/[\r\n]+/);
		const [name = '', ...args] = line.trimEnd().replace(/;$/, '').split(/\s+/);
		const commands = this.instanceState.shellApi as unknown as Record<string, Command | undefined>;
		const { isDirectShellCommand, acceptsRawInput } = commands[name] ?? {};
		if (!isDirectShellCommand || args[0]?.startsWith('(')) return undefined;
		if (acceptsRawInput) return { run: () => commands[name]?.(input.replace(/^\S+\s*/, '')) };
		return { run: () => commands[name]?.(...args), following: following.join('\n') };
	}

	/** Pasted text may go on with a command after a script. */
	#splitBeforeCommand(input: string, asyncWriter: AsyncWriter): { script: string; following: string } | undefined {
		const lines = input.split('\n');
		for (const [index, line] of lines.entries()) {
			if (!index || !this.#findCommand(line.trim())) continue;
			const script = lines.slice(0, index).join('\n');
			try {
				asyncWriter.process(script);
				return { script, following: lines.slice(index).join('\n') };
			} catch {
				// the line is a part of something
			}
		}
		return undefined;
	}

	async #evaluateScript(
		evaluate: EvaluationFunction,
		input: string,
		context: object,
		filename: string,
	): Promise<unknown> {
		const { instanceState } = this;
		const asyncWriter = await this.prepare();
		const parts = this.#splitBeforeCommand(input, asyncWriter);
		if (parts) {
			await this.#show(await this.#evaluateScript(evaluate, parts.script, context, filename));
			return this.innerEval(evaluate, parts.following, context, filename);
		}
		if (this.exposeAsyncRewriter) {
			Object.assign(context, { __asyncRewrite: (code: string) => asyncWriter.process(code) });
		}
		this.markTime?.('AsyncRewrite', 'start async rewrite');
		const code = asyncWriter.process(input);
		this.markTime?.('AsyncRewrite', 'done async rewrite');

		const hidden = new RegExp(HIDDEN_COMMANDS);
		if (!hidden.test(input) && !hidden.test(code)) {
			instanceState.messageBus.emit('veltosh:evaluate-input', { input: redactSensitiveData(input.trim()) });
		}
		if (!this.#hasSupportCode) {
			this.#hasSupportCode = true;
			evaluate(asyncWriter.runtimeSupportCode(), context, filename);
		}
		const name = `script-${this.#placeFinders.size + 1}`;
		this.#placeFinders.set(name, asyncWriter.createPlaceFinder(input));
		this.markTime?.('Eval', 'started evaluating processed code');
		try {
			return await evaluate(`${code}\n//# sourceURL=${name}`, context, filename);
		} catch (error) {
			throw instanceState.transformError(error);
		} finally {
			this.markTime?.('Eval', 'finished evaluating processed code');
		}
	}
}
