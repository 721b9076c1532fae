import type { EvaluationListener } from '@gannet/shell-api';
import type { ServiceProvider } from '@gannet/shell-service-provider';
import { OpenContextRuntime } from '../open-context-runtime';
import type { EvaluationOptions, Runtime, RuntimeResult } from '../runtime';
import { IframeInterpreterEnvironment } from './iframe-interpreter-environment';

/**
 * A shell in the page itself, whose scripts run in a hidden frame. The page has to allow that code is evaluated, and its
 * bundler has to put `path-stand-in` in the place of Node's `path`, for Babel.
 */
export class IframeRuntime implements Runtime {
	#listener: EvaluationListener | null = null;
	#frame?: HTMLIFrameElement;
	#opened?: Promise<OpenContextRuntime>;
	#runtime?: OpenContextRuntime;

	constructor(private readonly serviceProvider: ServiceProvider) {}

	async evaluate(code: string, options?: EvaluationOptions): Promise<RuntimeResult> {
		return (await this.#open()).evaluate(code, options);
	}

	async getCompletions(line: string): Promise<{ completion: string }[]> {
		return (await this.#open()).getCompletions(line);
	}

	async getShellPrompt(): Promise<string> {
		return (await this.#open()).getShellPrompt();
	}

	setEvaluationListener(listener: EvaluationListener): EvaluationListener | null {
		const previous = this.#listener;
		this.#listener = listener;
		this.#runtime?.setEvaluationListener(listener);
		return previous;
	}

	destroy(): void {
		this.#frame?.remove();
	}

	#open(): Promise<OpenContextRuntime> {
		this.#opened ??= this.#start();
		return this.#opened;
	}

	async #start(): Promise<OpenContextRuntime> {
		const frame = document.createElement('iframe');
		this.#frame = frame;
		frame.src = 'about:blank';
		frame.setAttribute('sandbox', 'allow-same-origin');
		const loaded = new Promise(resolve => frame.addEventListener('load', resolve, { once: true }));
		const container = document.createElement('div');
		container.style.display = 'none';
		container.append(frame);
		document.body.append(container);
		await loaded;

		// Babel reads it, wherever it runs.
		Object.assign(window, { process: { env: {}, ...(window as { process?: object }).process } });
		const environment = new IframeInterpreterEnvironment(frame.contentWindow as Window & typeof globalThis);
		this.#runtime = new OpenContextRuntime(this.serviceProvider, environment);
		if (this.#listener) this.#runtime.setEvaluationListener(this.#listener);
		return this.#runtime;
	}
}
