import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { StateStore } from '@gannet/gannet-app-registry/page';
import { closeToast, openToast } from '@gannet/gannet-components/page';
import { Emitter, raceWithAbort, throwIfAborted } from '@gannet/gannet-utils';
import { type SignIn, signInMethods, signInServiceName, type UserInfo } from '../sign-in';

interface SignInState {
	readonly status: 'initial' | 'restoring' | 'unauthenticated' | 'in-progress' | 'success' | 'error' | 'canceled';
	readonly userInfo?: UserInfo;
}

interface SignInEvents {
	'signed-in': [];
	'signed-out': [];
	'token-refresh-failed': [];
}

const failureToast = 'skyloft-sign-in-error';

/** For whoever is asked for the same again before the user has answered. */
export const createBusyError = (step: string) =>
	new Error(`Can't start ${step} with prompt while another ${step} attempt is in progress`);

/** What one window knows of the user's sign-in to the cloud service. */
export class SkyloftAuthService extends StateStore<SignInState> {
	readonly events = new Emitter<SignInEvents>();
	readonly #endpoint: Pick<WindowEndpoint, 'on' | 'off'>;
	readonly #main: SignIn;

	constructor(endpoint: Pick<WindowEndpoint, 'on' | 'off' | 'createInvoke'>) {
		super({ status: 'initial' });
		this.#endpoint = endpoint;
		this.#main = endpoint.createInvoke<SignIn, keyof SignIn>(signInServiceName, signInMethods);
	}

	/** Follows what other windows do, and finds the sign-in of the last run. Gives the function that ends it. */
	start(): () => void {
		const listeners = {
			'skyloft-service-signed-out': () => {
				this.setState({ status: 'initial', userInfo: undefined });
				this.events.emit('signed-out');
			},
			'skyloft-service-token-refresh-failed': () => {
				if (this.state.status === 'success') this.setState({ status: 'error', userInfo: undefined });
				this.events.emit('token-refresh-failed');
			},
		};
		for (const [name, listener] of Object.entries(listeners)) this.#endpoint.on(name, listener);
		void this.#restore();
		return () => {
			for (const [name, listener] of Object.entries(listeners)) this.#endpoint.off(name, listener);
		};
	}

	async #restore(): Promise<void> {
		const { status } = this.state;
		if (status !== 'initial') return;
		this.setState({ status: 'restoring' });
		let userInfo: UserInfo | undefined;
		try {
			if (await this.#main.isAuthenticated()) userInfo = await this.#main.getUserInfo();
		} catch {
			// The user can sign in again.
		}
		if (this.state.status !== 'restoring') return;
		this.setState({ status: userInfo ? 'success' : 'unauthenticated', userInfo });
	}

	/** Gives the user, for whom it opens the browser if need be. Tells how it ended, unless the signal has ended it. */
	async signIn({ signal = new AbortController().signal }: { signal?: AbortSignal } = {}): Promise<UserInfo> {
		const { status, userInfo } = this.state;
		if (userInfo) return userInfo;
		if (status === 'in-progress') throw createBusyError('sign in');
		throwIfAborted(signal);
		this.setState({ status: 'in-progress' });
		closeToast(failureToast);
		try {
			const isSignedIn = await raceWithAbort(this.#main.isAuthenticated({ signal }), signal);
			const signIn = isSignedIn ? this.#main.getUserInfo({ signal }) : this.#main.signIn({ signal });
			const user = await raceWithAbort(signIn, signal);
			openToast('skyloft-sign-in-success', {
				variant: 'success',
				title: `Signed in as ${user.login}`,
				timeout: 10_000,
			});
			this.setState({ status: 'success', userInfo: user });
			this.events.emit('signed-in');
			return user;
		} catch (error) {
			this.setState({ status: signal.aborted ? 'canceled' : 'error', userInfo: undefined });
			if (!signal.aborted) {
				const { message: description } = error as Error;
				openToast(failureToast, { variant: 'important', title: 'Sign in failed', description });
			}
			throw error;
		}
	}

	signOut(): Promise<void> {
		return this.#main.signOut();
	}
}
