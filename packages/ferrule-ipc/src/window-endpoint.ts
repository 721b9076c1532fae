import createDebug from 'debug';
import type { Connection } from './connection';
import { type ErrorRecord, fromErrorRecord } from './errors';

const debug = createDebug('ferrule-ipc:renderer');

/** Gets what the main process has sent under a name. */
type WindowListener = (event: { name: string }, ...args: never[]) => void;

/** Names the methods that can be offered by `createHandle`: those that take one record of options, or nothing. */
export type ServiceMethod<T> = {
	[Name in keyof T & string]: T[Name] extends (...args: infer Args) => unknown
		? Args extends [options?: object]
			? Name
			: never
		: never;
}[keyof T & string];

/** The half of the messaging that a window's page and its host have. */
export interface WindowEndpoint {
	/** The first listener also gets the last of what came before it. */
	on(name: string, listener: WindowListener): void;
	off(name: string, listener: WindowListener): void;
	removeAllListeners(name: string): void;
	/** Tells the main process something. */
	send(name: string, ...args: unknown[]): void;
	/** Asks the one handler that the main process has for a name. */
	invoke(name: string, ...args: unknown[]): Promise<unknown>;
	/** Asks whoever responds to a name in the main process. */
	call(name: string, ...args: unknown[]): Promise<unknown>;
	/** `call` without debug output, for notices whose reply nobody reads. */
	callQuiet(name: string, ...args: unknown[]): Promise<unknown>;
	/** The methods of a service that the main process offers with `createHandle`. */
	createInvoke<T, Method extends ServiceMethod<T>>(service: string, methods: readonly Method[]): Pick<T, Method>;
}

export const replyName = (name: string) => `ferrule-ipc-${name}-response`;
export const errorReplyName = (name: string) => `${replyName(name)}-error`;

/** What `createHandle` answers for a method that failed. */
export interface Failure {
	$$error: { name: string; message: string; stack?: string };
}

const isFailure = (result: unknown): result is Failure =>
	typeof result === 'object' && result !== null && !!(result as Failure).$$error;

function toError({ $$error: { name, message, stack, ...fields } }: Failure) {
	return fromErrorRecord({ name, message, stack, fields: Object.entries(fields) } satisfies ErrorRecord);
}

export function createWindowEndpoint(connection: Connection): WindowEndpoint {
	const listeners = new Map<string, Set<WindowListener>>();
	/** What came before anybody listened, the latest of each name: a page may take a moment to load. */
	const unheard = new Map<string, never[]>();
	/** Every request has a number, so that each reply finds its own. */
	const requests = new Map<number, { name: string; resolve(value: unknown): void; reject(error: unknown): void }>();
	let lastRequest = 0;

	function settle(request: number, name: string, value: unknown) {
		const waiting = requests.get(request);
		requests.delete(request);
		if (name === errorReplyName(waiting?.name ?? '')) waiting?.reject(value);
		else waiting?.resolve(value);
	}

	connection.onMessage((name, request, ...args) => {
		if (request !== undefined) return settle(request as number, name as string, args[0]);
		const known = listeners.get(name as string);
		if (!known) unheard.set(name as string, args as never[]);
		for (const listener of [...(known ?? [])]) listener({ name: name as string }, ...(args as never[]));
	});
	connection.onClosed(() => {
		for (const { reject } of requests.values()) reject(new Error('The main process has ended'));
		requests.clear();
	});

	function callQuiet(name: string, ...args: unknown[]) {
		const reply = new Promise<unknown>((resolve, reject) => {
			const request = ++lastRequest;
			connection.send(name, request, ...args);
			requests.set(request, { name, resolve, reject });
		});
		reply.catch(() => {}); // many callers only tell something and don't wait for the reply
		return reply;
	}

	function call(name: string, ...args: unknown[]) {
		debug(`calling ${name}`); // what is in a call may be a password
		const reply = callQuiet(name, ...args);
		reply.then(
			() => debug(`got response for ${name} from main`),
			() => debug(`error for ${name} from main`),
		);
		return reply;
	}

	const invoke = (name: string, ...args: unknown[]) => connection.invoke(name, args);

	const createMethod =
		(name: string) =>
		async (options: object = {}) => {
			const result = await invoke(name, options);
			if (isFailure(result)) throw toError(result);
			return result;
		};

	return {
		on(name, listener) {
			listeners.set(name, (listeners.get(name) ?? new Set()).add(listener));
			const args = unheard.get(name);
			unheard.delete(name);
			if (args) queueMicrotask(() => listener({ name }, ...args));
		},
		off: (name, listener) => void listeners.get(name)?.delete(listener),
		removeAllListeners: name => void listeners.get(name)?.clear(),
		send: (name, ...args) => connection.send(name, undefined, ...args),
		invoke,
		call,
		callQuiet,
		createInvoke: <T, Method extends ServiceMethod<T>>(service: string, methods: readonly Method[]) =>
			Object.fromEntries(methods.map(method => [method, createMethod(`${service}.${method}`)])) as Pick<T, Method>,
	};
}
