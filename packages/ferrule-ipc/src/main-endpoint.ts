import createDebug from 'debug';
import { checkSendable } from './codec';
import type { Connection } from './connection';
import { readText, toErrorRecord } from './errors';
import { errorReplyName, type Failure, replyName, type ServiceMethod } from './window-endpoint';

const debug = createDebug('ferrule-ipc:main');

/** Says which window a message comes from. */
export interface MainEvent {
	windowId: number;
	/** Answers a request; a mere message has none. */
	reply?(name: string, value: unknown): void;
}

/** Gets what a window has sent under a name. */
type MainListener = (event: MainEvent, ...args: never[]) => unknown;

/** Answers an invoke request; the signal aborts when the window no longer wants the answer. */
type InvokeHandler = (event: { windowId: number; signal: AbortSignal }, ...args: never[]) => unknown;

/** The half of the messaging that the main process has. */
export interface MainEndpoint {
	on(name: string, listener: MainListener): void;
	off(name: string, listener: MainListener): void;
	/** Registers the one handler of a name for `invoke`. */
	handle(name: string, handler: InvokeHandler): void;
	/** Answers every `call` of a name with what the handler returns: a value, an error or a promise. */
	respondTo(name: string, handler: MainListener): void;
	respondTo(handlers: Record<string, MainListener>): void;
	/** Sends a message to every window. */
	broadcast(name: string, ...args: unknown[]): void;
	/** Sends a message to one window. */
	sendTo(windowId: number, name: string, ...args: unknown[]): void;
	/** Sends a message to the window that has the focus, if one has. */
	broadcastFocused(name: string, ...args: unknown[]): void;
	remove(name: string, listener: MainListener): void;
	/** Offers methods of an object as a service; each gets its one record of options, with an abort signal. */
	createHandle<T extends object>(service: string, target: T, methods: readonly ServiceMethod<T>[]): void;
	/** Adds a connection to the page or to the host of a window. The runtime calls this. */
	attach(windowId: number, connection: Connection): void;
}

function toFailure(error: unknown): Failure {
	const { fields, name, message, stack } = toErrorRecord(
		error instanceof Error ? error : new Error(readText(() => error)),
		checkSendable,
	);
	return { $$error: { ...Object.fromEntries(fields), name, message, stack } };
}

export function createMainEndpoint(getFocusedWindowId: () => number | undefined): MainEndpoint {
	const listeners = new Map<string, Set<MainListener>>();
	const handlers = new Map<string, InvokeHandler>();
	const connections = new Map<Connection, number>();

	const on = (name: string, listener: MainListener) =>
		void listeners.set(name, (listeners.get(name) ?? new Set()).add(listener));
	const off = (name: string, listener: MainListener) => void listeners.get(name)?.delete(listener);

	const register = (connection: Connection, windowId: number, name: string, handler: InvokeHandler) =>
		connection.handle(name, (args, signal) => handler({ windowId, signal }, ...(args as never[])));

	function handle(name: string, handler: InvokeHandler) {
		handlers.set(name, handler);
		for (const [connection, windowId] of connections) register(connection, windowId, name, handler);
	}

	function respond(name: string, handler: MainListener) {
		on(name, async (event, ...args) => {
			debug(`calling ${name} handler`); // what is in a call may be a password
			try {
				const result = await handler(event, ...args);
				if (result instanceof Error) throw result;
				debug(`responding with result for ${name}`);
				event.reply?.(replyName(name), result);
			} catch (error) {
				debug(`responding with error for ${name}`);
				event.reply?.(errorReplyName(name), error);
			}
		});
	}

	const sendTo = (windowId: number | undefined, name: string, ...args: unknown[]) => {
		for (const [connection, id] of connections) if (id === windowId) connection.send(name, undefined, ...args);
	};

	return {
		on,
		off,
		handle,
		respondTo(names: string | Record<string, MainListener>, handler?: MainListener) {
			if (typeof names === 'string') respond(names, handler as MainListener);
			else for (const [name, handler] of Object.entries(names)) respond(name, handler);
		},
		broadcast(name, ...args) {
			for (const connection of connections.keys()) connection.send(name, undefined, ...args);
		},
		sendTo,
		broadcastFocused: (name, ...args) => sendTo(getFocusedWindowId(), name, ...args),
		remove: off,
		createHandle(service, target, methods) {
			const methodsOf = target as Record<string, (options: object) => unknown>;
			for (const method of methods)
				handle(`${service}.${method}`, async ({ signal }, options: object) => {
					try {
						return await (methodsOf[method] as (options: object) => unknown)({ ...options, signal });
					} catch (error) {
						return toFailure(error);
					}
				});
		},
		attach(windowId, connection) {
			connections.set(connection, windowId);
			for (const [name, handler] of handlers) register(connection, windowId, name, handler);
			connection.onClosed(() => connections.delete(connection));
			connection.onMessage((name, request, ...args) => {
				const event: MainEvent = { windowId };
				if (request !== undefined)
					event.reply = (reply, value) => {
						if (connections.has(connection)) connection.send(reply, request, value);
						else debug(`window ${windowId} went away, there is nothing to send the response to`);
					};
				for (const listener of [...(listeners.get(name as string) ?? [])]) listener(event, ...(args as never[]));
			});
		},
	};
}
