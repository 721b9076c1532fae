import type { InterpreterEnvironment } from '../runtime';

type FrameWindow = Window & typeof globalThis;

/** The global scope of a frame. */
export class IframeInterpreterEnvironment implements InterpreterEnvironment {
	constructor(private readonly window: FrameWindow) {
		// Scripts may define a function of this name, which then makes the shell's prompt.
		delete (window as Partial<FrameWindow>).prompt;
	}

	sloppyEval(code: string): unknown {
		return this.window.eval(code);
	}

	getContextObject(): object {
		return this.window;
	}
}
