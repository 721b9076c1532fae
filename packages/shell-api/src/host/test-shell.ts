import { EventEmitter } from 'node:events';
import type { ServiceProvider } from '@gannet/shell-service-provider';
import { DriverServiceProvider } from '@gannet/shell-service-provider/host';
import type { Deployment } from '@gannet/test-deployment/host';
import { ShellInstanceState, type ShellResult, toShellResult } from '..';

/** What scripts name, as loosely as they do. */
// biome-ignore lint/suspicious/noExplicitAny: a database has any members
type Context = Record<string, any>;

export interface TestShell {
	state: ShellInstanceState;
	context: Context;
	/** Everything that went over the bus: the name of the event, then its arguments. */
	events: [name: string, ...args: unknown[]][];
	printed: unknown[];
	/** What the user gets to see of a value. */
	show(value: unknown): Promise<unknown>;
	result(value: unknown): Promise<ShellResult>;
	close(): Promise<void>;
}

/** A shell on a deployment, without the evaluator: a test calls what scripts would. */
export async function startShell(
	deployment: Deployment,
	connectionString = deployment.connectionString,
	/** What the connection shall do otherwise. */
	changes: Partial<ServiceProvider> = {},
): Promise<TestShell> {
	const events: TestShell['events'] = [];
	const printed: unknown[] = [];
	const messageBus = new EventEmitter();
	const emit = messageBus.emit.bind(messageBus);
	messageBus.emit = (name, ...args) => {
		events.push([String(name), ...args]);
		return emit(name, ...args);
	};
	const provider = await DriverServiceProvider.connect({ connectionString, options: {}, messageBus });
	const state = new ShellInstanceState(Object.assign(provider, changes), messageBus);
	state.setEvaluationListener({
		onPrint(values) {
			printed.push(...values.map(({ printable }) => printable));
		},
	});
	const context: Context = {};
	state.setCtx(context);
	return {
		state,
		context,
		events,
		printed,
		show: async value => (await toShellResult(value)).printable,
		result: toShellResult,
		close: () => state.close(true),
	};
}
