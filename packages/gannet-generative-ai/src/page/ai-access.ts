import { bootRecord } from '@gannet/desktop-runtime';
import { ObservableState, type SkyloftAuthService } from '@gannet/skyloft-service/page';

interface AiAccessState {
	readonly status: 'initial' | 'in-progress' | 'granted';
	readonly isModalOpen: boolean;
}

interface Request {
	controller: AbortController;
	settle(error?: unknown): void;
}

/** For tests of the whole program against a cloud service that asks for no sign-in. */
export const skipsSignIn = bootRecord?.environment.GANNET_E2E_SKIP_SKYLOFT_SIGNIN === 'true';

/** Lets a window use the AI features once the user has agreed in a dialog to sign in for them. */
export class AiAccess extends ObservableState<AiAccessState> {
	readonly #auth: SkyloftAuthService;
	/** What waits for the user's answer. */
	#request?: Request;

	constructor(auth: SkyloftAuthService) {
		super({ status: 'initial', isModalOpen: false });
		this.#auth = auth;
		// While the user signs in, old tokens may still turn out to be worthless.
		const withdraw = () => this.getState().status === 'granted' && this.change({ status: 'initial' });
		// Both live as long as the window.
		auth.events.on('signed-in', () => this.#end('granted'));
		auth.events.on('signed-out', withdraw);
		auth.events.on('token-refresh-failed', withdraw);
	}

	/** Fulfils when the features may be used, and rejects when the user doesn't want to. */
	async request({ signal }: { signal?: AbortSignal } = {}): Promise<void> {
		if (skipsSignIn || this.getState().status === 'granted') return;
		if (this.#request) {
			throw new Error("Can't start sign in with prompt while another sign in attempt is in progress");
		}
		signal?.throwIfAborted();
		const answer = new Promise<void>((resolve, reject) => {
			const settle = (error?: unknown) => (error === undefined ? resolve() : reject(error));
			this.#request = { controller: new AbortController(), settle };
		});
		this.change({ isModalOpen: true });
		const cancel = () => this.dismiss(signal?.reason);
		signal?.addEventListener('abort', cancel, { once: true });
		await answer.finally(() => signal?.removeEventListener('abort', cancel));
	}

	async signIn(): Promise<void> {
		const request = this.#request;
		if (!request || this.getState().status === 'in-progress') return;
		this.change({ status: 'in-progress' });
		try {
			await this.#auth.signIn({ signal: request.controller.signal });
			if (request === this.#request) this.#end('granted');
		} catch (error) {
			if (request === this.#request) this.#end('initial', error);
		}
	}

	dismiss(reason: unknown = new DOMException('The user has dismissed the dialog', 'AbortError')): void {
		const request = this.#request;
		this.#end('initial', reason);
		request?.controller.abort(reason);
	}

	#end(status: AiAccessState['status'], error?: unknown): void {
		const request = this.#request;
		this.#request = undefined;
		this.change({ status, isModalOpen: false });
		request?.settle(error);
	}
}
