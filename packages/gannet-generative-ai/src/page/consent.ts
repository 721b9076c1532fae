import { bootRecord } from '@gannet/desktop-runtime';
import { StateStore } from '@gannet/gannet-app-registry/page';
import { createBusyError } from '@gannet/skyloft-service/page';

interface ConsentState {
	readonly status: 'initial' | 'in-progress' | 'granted';
	readonly isModalOpen: boolean;
}

interface Request {
	controller: AbortController;
	settle(error?: unknown): void;
}

/** For tests of the whole program against a cloud service that asks for no sign-in. */
export const skipsSignIn = bootRecord?.environment.GANNET_E2E_SKIP_SKYLOFT_SIGNIN === 'true';

/** Lets a window use the AI features once the user has agreed in a dialog to what they need. */
export class Consent extends StateStore<ConsentState> {
	readonly #step: string;
	readonly #carryOut: (signal: AbortSignal) => Promise<unknown>;
	/** What waits for the user's answer. */
	#request?: Request;

	/** The step, such as "sign in", is what is done when the user agrees. */
	constructor(step: string, carryOut: (signal: AbortSignal) => Promise<unknown>) {
		super({ status: 'initial', isModalOpen: false });
		this.#step = step;
		this.#carryOut = carryOut;
	}

	protected isGranted(): boolean {
		return this.state.status === 'granted';
	}

	/** Fulfils when the features may be used, and rejects when the user doesn't want to. */
	async request({ signal }: { signal?: AbortSignal } = {}): Promise<void> {
		if (skipsSignIn || this.isGranted()) return;
		if (this.#request) throw createBusyError(this.#step);
		signal?.throwIfAborted();
		const answer = new Promise<void>((resolve, reject) => {
			const settle = (error?: unknown) => (error === undefined ? resolve() : reject(error));
			this.#request = { controller: new AbortController(), settle };
		});
		this.setState({ isModalOpen: true });
		const cancel = () => this.dismiss(signal?.reason);
		signal?.addEventListener('abort', cancel, { once: true });
		await answer.finally(() => signal?.removeEventListener('abort', cancel));
	}

	async agree(): Promise<void> {
		const request = this.#request;
		if (!request || this.state.status === 'in-progress') return;
		this.setState({ status: 'in-progress' });
		try {
			await this.#carryOut(request.controller.signal);
			if (request === this.#request) this.end('granted');
		} catch (error) {
			if (request === this.#request) this.end('initial', error);
		}
	}

	dismiss(reason: unknown = new DOMException('The user has dismissed the dialog', 'AbortError')): void {
		const request = this.#request;
		this.end('initial', reason);
		request?.controller.abort(reason);
	}

	protected end(status: ConsentState['status'], error?: unknown): void {
		const request = this.#request;
		this.#request = undefined;
		this.setState({ status, isModalOpen: false });
		request?.settle(error);
	}
}
