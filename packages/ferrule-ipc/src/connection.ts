import type { Channel } from './channel';
import { type Callback, decode, encode } from './codec';
import { readText } from './errors';
import { createItemQueue, type ItemQueue } from './items';

/** Calls and messages in both directions over one channel. */
export interface Connection {
	/**
	 * Calls the handler of that name at the other end. An abort signal anywhere in the arguments reaches the handler and
	 * aborts this call alone. A function there can be called by the handler until it has answered, to tell how far it is or to
	 * ask something: it gives a promise, whose failure nobody has to catch. An async iterable as answer arrives as one: its
	 * items follow one by one.
	 */
	invoke(name: string, args: unknown[]): Promise<unknown>;
	/** Answers the calls of that name. */
	handle(name: string, handler: Handler): void;
	/** Sends what nobody answers. */
	send(...message: unknown[]): void;
	onMessage(listener: (...message: unknown[]) => void): void;
	onClosed(listener: () => void): void;
}

/** Gets the arguments of a call, and a signal that says when nobody waits for the answer any more. */
export type Handler = (args: unknown[], signal: AbortSignal) => unknown;

/** What goes over the wire: a type, then this. Each end numbers its own calls. */
interface Messages {
	message: unknown[];
	call: [id: number, name: string, args: unknown[]];
	abort: [id: number, reason: unknown];
	answer: [id: number, value: unknown];
	failure: [id: number, error: unknown];
	items: [id: number];
	item: [id: number, item: unknown];
	taken: [id: number];
	end: [id: number];
}

/** A call whose answer this end waits for. */
interface WaitingCall {
	resolve(value: unknown): void;
	reject(error: unknown): void;
	/** Lets go of the call's abort signals and functions. */
	release(): void;
	items?: ItemQueue;
}

/** A call that this end answers. */
interface RunningCall {
	controller: AbortController;
	/** Items that the other end has not taken yet. */
	untaken: number;
	wake(): void;
}

/** How many items are under way at most: a small answer never waits long behind a large one that comes in pieces. */
const maxUntaken = 2;

const isAsyncIterable = (value: unknown): value is AsyncIterable<unknown> =>
	typeof value === 'object' && value !== null && Symbol.asyncIterator in value;

/** The name of a function among the arguments of a call */
const callbackName = (callId: number, index: number) => `function ${index} of call ${callId}`;

const closedMessage = 'The process at the other end has ended';

/** Fails a call that was under way when the process at the other end ended: what it was to do may be done or not. */
export class LostCallError extends Error {}

export function connect(channel: Channel): Connection {
	const handlers = new Map<string, Handler>();
	const messageListeners: ((...message: unknown[]) => void)[] = [];
	const closeListeners: (() => void)[] = [];
	const waiting = new Map<number, WaitingCall>();
	const running = new Map<number, RunningCall>();
	let lastId = 0;
	let closed = false;

	function send<Type extends keyof Messages>(type: Type, ...message: Messages[Type]) {
		if (!closed) sendEncoded(encode([type, ...message]));
	}

	function sendEncoded({ text, bytes }: ReturnType<typeof encode>) {
		if (bytes) channel.send(bytes);
		channel.send(text);
	}

	const invoke = (name: string, args: unknown[]) =>
		new Promise<unknown>((resolve, reject) => {
			if (closed) throw new Error(closedMessage);
			const id = ++lastId;
			const callbacks: Callback[] = [];
			const message = encode(['call', id, name, args], callbacks);
			const { signals } = message;
			callbacks.forEach((callback, index) => {
				handlers.set(callbackName(id, index), args => callback(...args));
			});
			const abort = (event: Event) => send('abort', id, (event.target as AbortSignal).reason);
			for (const signal of signals) signal.addEventListener('abort', abort);
			const release = () => {
				for (const signal of signals) signal.removeEventListener('abort', abort);
				for (const index of callbacks.keys()) handlers.delete(callbackName(id, index));
			};
			waiting.set(id, { resolve, reject, release });
			sendEncoded(message);
		});

	/** Ends the waiting for a call. */
	function settle(id: number) {
		const call = waiting.get(id);
		waiting.delete(id);
		call?.release();
		return call;
	}

	const fail = (call: WaitingCall | undefined, error: unknown) =>
		call?.items ? call.items.fail(error) : call?.reject(error);

	async function answer(controller: AbortController, id: number, name: string, args: unknown[]) {
		const call: RunningCall = { controller, untaken: 0, wake() {} };
		running.set(id, call);
		try {
			const handler = handlers.get(name);
			if (!handler) throw new Error(`No handler registered for '${name}'`);
			const value = await handler(args, controller.signal);
			if (isAsyncIterable(value)) await sendItems(id, call, value);
			else send('answer', id, value);
		} catch (error) {
			sendFailure(id, error);
		} finally {
			running.delete(id);
		}
	}

	function sendFailure(id: number, error: unknown) {
		try {
			send('failure', id, error);
		} catch {
			send('failure', id, new Error(readText(() => error))); // scripts also throw functions
		}
	}

	async function sendItems(id: number, call: RunningCall, items: AsyncIterable<unknown>) {
		const { signal } = call.controller;
		send('items', id);
		for await (const item of items) {
			while (call.untaken === maxUntaken && !signal.aborted)
				await new Promise<void>(resolve => {
					call.wake = resolve;
				});
			signal.throwIfAborted();
			call.untaken++;
			send('item', id, item);
		}
		send('end', id);
	}

	function abort(call: RunningCall | undefined, reason: unknown) {
		call?.controller.abort(reason);
		call?.wake();
	}

	const receivers: { [Type in keyof Omit<Messages, 'call'>]: (...message: Messages[Type]) => void } = {
		message(...message) {
			for (const listener of messageListeners) listener(...message);
		},
		abort: (id, reason) => abort(running.get(id), reason),
		answer: (id, value) => settle(id)?.resolve(value),
		failure: (id, error) => fail(settle(id), error),
		items(id) {
			const call = waiting.get(id);
			if (!call) return;
			call.items = createItemQueue(
				() => send('taken', id),
				() => {
					settle(id);
					send('abort', id, undefined);
				},
			);
			call.resolve(call.items.items);
		},
		item: (id, item) => waiting.get(id)?.items?.push(item),
		taken(id) {
			const call = running.get(id);
			if (!call) return;
			call.untaken--;
			call.wake();
		},
		end: id => settle(id)?.items?.end(),
	};

	/** One end can hold what the other can't read. Whoever waits for it hears of that. */
	function refuse(text: string, error: unknown) {
		const [type, id] = JSON.parse(text) as [keyof Messages, number];
		if (type === 'call') return send('failure', id, error);
		if (type !== 'answer' && type !== 'failure' && type !== 'item') throw error;
		fail(settle(id), error);
		send('abort', id, error);
	}

	/** Bytes arrive before the text that refers to them. */
	let bytes: Uint8Array | undefined;
	channel.onMessage(data => {
		if (typeof data !== 'string') {
			bytes = data;
			return;
		}
		const controller = new AbortController();
		const callBack = (index: number, args: unknown[]) => {
			const answer = invoke(callbackName(message[0] as number, index), args);
			answer.catch(() => {});
			return answer;
		};
		let type: keyof Messages;
		let message: unknown[];
		try {
			[type, ...message] = decode(data, bytes, controller, callBack) as [keyof Messages, ...unknown[]];
		} catch (error) {
			return refuse(data, error);
		} finally {
			bytes = undefined;
		}
		if (type === 'call') void answer(controller, ...(message as Messages['call']));
		else (receivers[type] as (...message: unknown[]) => void)(...message);
	});
	channel.onClosed(() => {
		closed = true;
		for (const call of running.values()) abort(call, new Error(closedMessage));
		for (const id of [...waiting.keys()]) fail(settle(id), new LostCallError(closedMessage));
		for (const listener of closeListeners) listener();
	});

	return {
		invoke,
		handle: (name, handler) => void handlers.set(name, handler),
		send: (...message) => send('message', ...message),
		onMessage: listener => void messageListeners.push(listener),
		onClosed: listener => void closeListeners.push(listener),
	};
}
