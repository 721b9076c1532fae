import type { EvaluationListener, ShellResult } from '@gannet/shell-api';

/** What an evaluation gives, ready to be shown. */
export type RuntimeResult = Pick<ShellResult, 'type' | 'printable' | 'source'>;

export interface EvaluationOptions {
	/** Whether the user has typed the code, and not the program itself. */
	isTyped?: boolean;
	/** Whether the code gets connection strings without their secrets. */
	hidesSecrets?: boolean;
}

/** A shell as its console sees it. */
export interface Runtime {
	evaluate(code: string, options?: EvaluationOptions): Promise<RuntimeResult>;
	/** Each completion is what the whole line would become. */
	getCompletions(line: string): Promise<{ completion: string }[]>;
	getShellPrompt(): Promise<string>;
	/** Gives the listener that was there before. */
	setEvaluationListener(listener: EvaluationListener): EvaluationListener | null;
	/** Ends what is being evaluated. */
	interrupt?(): Promise<boolean>;
}

/** How a shell reaches the user. */
export interface ShellListener {
	onPrint(values: RuntimeResult[]): unknown;
	onPrompt(question: string, kind: 'password'): Promise<string> | string;
	onClearCommand(): unknown;
	/** Names collections that a command may have changed, such as "shop.orders", and databases that may have others now. */
	onWritten(names: string[]): unknown;
	/** Names the database in which another shell would go on. */
	onDatabaseChange(name: string): unknown;
}

/**
 * The global object of scripts has a number under this name. Whoever interrupts a shell changes it: what a script has itself
 * waited for then doesn't go on.
 */
export const interruptions: unique symbol = Symbol.for('@@veltosh.interruptions');

/** A global scope for scripts. */
export interface InterpreterEnvironment {
	/** Runs a script that isn't in strict mode, and gives the value of its last statement. */
	sloppyEval(code: string): unknown;
	/** The global object of that scope: what scripts declare are its properties. */
	getContextObject(): object;
}
