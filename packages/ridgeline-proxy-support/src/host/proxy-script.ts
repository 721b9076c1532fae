import { once } from 'node:events';
import { createRequire } from 'node:module';
import { pathToFileURL } from 'node:url';
import { MessageChannel, Worker } from 'node:worker_threads';
import { readScriptAnswer } from './script-answer';

const longestMB = 10;
/** So long a connection waits for the script that chooses its proxy. */
const longestAnswerMS = 10_000;

/** A script can keep its thread busy, and fill the memory, for ever: only from outside is that ended for sure. */
const threadCode = `
const { parentPort, workerData } = require('node:worker_threads');
const { library, address, options, longestMB } = workerData;
const loading = import(library).then(({ PacProxyAgent }) => {
	const agent = new PacProxyAgent(address, options);
	let script;
	// The agent keeps the script here as a stream before it reads that.
	return Object.defineProperty(agent, 'cache', {
		get: () => script,
		set(stream) {
			script = stream;
			let size = 0;
			stream?.on('data', part => {
				size += part.length;
				if (size > longestMB * 2 ** 20) stream.destroy(new Error(\`The proxy script is longer than \${longestMB} MB\`));
			});
		},
	});
});
parentPort.on('message', async ({ url, port }) => {
	try {
		const findProxy = await (await loading).getResolver();
		port.postMessage({ answer: await findProxy(url) });
	} catch (error) {
		port.postMessage({ error: error.message });
	}
});
`;

/** The script at an address, which says by what way each connection goes. */
export class ProxyScript {
	readonly #signal: AbortSignal;
	readonly #options: object;
	#thread?: Worker;
	/** What has ended a thread before somebody else did. */
	readonly #failures = new WeakMap<Worker, Error>();

	constructor(
		private readonly address: string,
		{ signal, ...options }: { signal: AbortSignal },
	) {
		this.#signal = signal;
		signal.addEventListener('abort', () => this.#end(this.#thread));
		// Functions can't go to another thread.
		const data = Object.entries(options).filter(([, value]) => typeof value !== 'function');
		this.#options = Object.fromEntries(data);
	}

	/** Gives the proxies to be tried in turn; an empty address stands for none. */
	async findProxies({ href, origin, protocol }: URL): Promise<string[]> {
		this.#signal.throwIfAborted();
		this.#thread ??= this.#start();
		const thread = this.#thread;
		const { port1: ours, port2: port } = new MessageChannel();
		const limit = AbortSignal.timeout(longestAnswerMS);
		const stop = () => this.#end(thread);
		limit.addEventListener('abort', stop);
		// As browsers do, it keeps the rest of encrypted addresses from whoever has written the script.
		const url = /^(https|wss):$/.test(protocol) ? `${origin}/` : href;
		thread.postMessage({ url: url.replace(/^ws/, 'http'), port }, [port]);
		// The port closes with the thread.
		const [reply] = await Promise.race([once(ours, 'message'), once(ours, 'close').then(() => [])]);
		limit.removeEventListener('abort', stop);
		ours.close();
		this.#signal.throwIfAborted();
		if (!reply) {
			await thread.terminate(); // by then it is known why it has ended
			const seconds = longestAnswerMS / 1000;
			const failure = this.#failures.get(thread);
			if (failure && !limit.aborted) throw failure;
			throw new Error(`The script that chooses the proxy gave no answer within ${seconds} seconds`);
		}
		if (reply.error !== undefined) throw new Error(reply.error);
		return readScriptAnswer(reply.answer);
	}

	#start(): Worker {
		const library = pathToFileURL(createRequire(import.meta.url).resolve('pac-proxy-agent')).href;
		const workerData = { library, address: this.address, options: this.#options, longestMB };
		const thread = new Worker(threadCode, { eval: true, name: 'Proxy Script', workerData });
		thread.unref();
		thread.on('error', error => void this.#failures.set(thread, error));
		thread.on('exit', () => this.#end(thread));
		return thread;
	}

	/** The next question starts another thread. */
	#end(thread: Worker | undefined) {
		if (this.#thread === thread) this.#thread = undefined;
		void thread?.terminate();
	}
}
