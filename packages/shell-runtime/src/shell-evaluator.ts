import { rememberSources } from '@gannet/bson';
import { type ShellInstanceState, type ShellResult, toShellResult } from '@gannet/shell-api';
import { VeltoshInterruptedError } from '@gannet/shell-errors';
import { HIDDEN_COMMANDS, redactSensitiveData } from '@gannet/shell-history';
import type { AsyncWriter, PlaceFinder } from '@gannet/shell-rewriter';
import { interruptions } from './runtime';

/** Runs a script in the shell's global scope. */
export type EvaluationFunction = (code: string, context: object, filename: string) => unknown;

type State = Pick<ShellInstanceState, 'shellApi' | 'messageBus' | 'transformError' | 'evaluationListener'>;
type Command = ((...args: string[]) => unknown) & { isDirectShellCommand?: boolean; acceptsRawInput?: boolean };

/** What is evaluated at once: a command, or a script that ends before the next command. */
interface Part {
	command?: () => unknown;
	script: string;
	following: string;
}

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

	/** Finds the place in the typed text of a call in an error's stack. */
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
		const globals = context as { [interruptions]?: number };
		const start = globals[interruptions];
		const endIfInterrupted = () => {
			if (globals[interruptions] !== start) throw new VeltoshInterruptedError();
		};
		let part = await this.#takePart(input);
		for (;;) {
			const { command, script, following } = part;
			const result = await (command ? command() : this.#evaluateScript(evaluate, script, context, filename));
			if (!following.trim()) return result;
			endIfInterrupted();
			await this.instanceState.evaluationListener.onPrint?.([await this.resultHandler(result)], 'print');
			endIfInterrupted();
			part = await this.#takePart(following);
		}
	}

	/** Pasted text may hold commands between its scripts. */
	async #takePart(input: string): Promise<Part> {
		const command = this.#findCommand(input);
		if (command) return command;
		return splitBeforeCommand(input, await this.prepare(), line => this.#findCommand(line) !== undefined);
	}

	/** A command ends with its line or a semicolon. */
	#findCommand(input: string): Part | undefined {
		const commands = this.instanceState.shellApi as unknown as Record<string, Command | undefined>;
		const [name = ''] = /(?<=^\s*)[^\s;]+/.exec(input) ?? [];
		const { isDirectShellCommand, acceptsRawInput } = commands[name] ?? {};
		if (!isDirectShellCommand) return undefined;
		const [text = ''] = /^\s*("[^"\r\n]*"|'[^'\r\n]*'|[^;\r\n])+/.exec(input) ?? [];
		const [, ...words] = text.match(/"[^"]*"|'[^']*'|\S+/g) ?? [];
		// As in "use (name)", "quit = 3" and "it => it.name": these are names in a script.
		if (/^(\(|=|[-+*/%&|^<>!?:,.]+=*$)/.test(words[0] ?? '')) return undefined;
		if (acceptsRawInput) {
			const rest = input.trim().replace(/^\S+\s*/, '');
			return { command: () => commands[name]?.(rest), script: '', following: '' };
		}
		const args = words.map(word => word.replace(/^(["'])(.*)\1$/, '$2'));
		const following = keepLines(text) + input.slice(text.length).replace(/^;/, '');
		return { command: () => commands[name]?.(...args), script: '', following };
	}

	async #evaluateScript(
		evaluate: EvaluationFunction,
		input: string,
		context: object,
		filename: string,
	): Promise<unknown> {
		const { instanceState } = this;
		const asyncWriter = await this.prepare();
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
			Object.assign(context, {
				[Symbol.for('@@veltosh.copied')]: rememberSources,
				[Symbol.for('@@veltosh.rewrite')]: (code: string) => asyncWriter.process(code),
			});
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

/** Errors in what follows tell its lines in the whole text. */
const keepLines = (before: string) => before.replace(/[^\n]+/g, '');

function splitBeforeCommand(input: string, asyncWriter: AsyncWriter, isCommand: (line: string) => boolean): Part {
	const lines = input.split('\n');
	for (const [index, line] of lines.entries()) {
		if (!index || !isCommand(line.trim())) continue;
		const script = `${lines.slice(0, index).join('\n')}\n`;
		try {
			asyncWriter.process(script);
			return { script, following: keepLines(script) + lines.slice(index).join('\n') };
		} catch {
			// the line is a part of something
		}
	}
	return { script: input, following: '' };
}
