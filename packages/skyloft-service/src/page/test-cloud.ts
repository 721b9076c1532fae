/*
 * Builds the real window services on top of a fake main process and a fake cloud. Requests to the
 * cloud address go through the replaced global fetch to the test's answer function, while sign-in
 * calls go to a plain object that the test can override in part. An emitter stands between them as
 * the channel of broadcasts. It has to be called within a running test, since it registers its own
 * clean-up there.
 */
import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { createNoopLogger } from '@gannet/gannet-logging';
import { Emitter } from '@gannet/gannet-utils';
import { onTestFinished } from 'vitest';
import type { SignIn, UserInfo } from '../sign-in';
import { SkyloftAuthService } from './auth-service';
import { SkyloftService } from './cloud-client';

export interface CloudRequest {
	/** Such as "GET /nds/clusters". */
	what: string;
	// biome-ignore lint/suspicious/noExplicitAny: each test knows what it gets
	body: any;
}

const cloudUrl = 'https://cloud.test';
const preferences = {
	getPreferences: () => ({ networkTraffic: true, skyloftServiceBackendPreset: 'skyloft' }) as never,
};

/** A window's services, whose cloud is a function of the test. What that throws is told as a failure of the service. */
export function createTestCloud(answer: (request: CloudRequest) => unknown = () => null, signIn: Partial<SignIn> = {}) {
	// Kept both to pass on requests to other addresses and to be put back when the test has
	// finished.
	const { fetch } = globalThis;
	globalThis.fetch = async (input, options) => {
		const request = new Request(input, options);
		if (!request.url.startsWith(cloudUrl)) return fetch(input, options);
		// A request without a body gives an empty text, which is handed on as it is because
		// JSON.parse would throw on it.
		const text = await request.text();
		const what = `${request.method} ${request.url.slice(cloudUrl.length)}`;
		try {
			// Awaited inside the try, so that a rejected promise becomes a response with status
			// 500 just as a direct throw does.
			return Response.json(await answer({ what, body: text && JSON.parse(text) }));
		} catch (error) {
			const { message: detail } = error as Error;
			return Response.json({ error: 500, errorCode: 'FAILED', detail }, { status: 500 });
		}
	};

	const events = new Emitter();
	const user: UserInfo = { sub: 'ann', login: 'ann@example.com' };
	const main: SignIn = {
		isAuthenticated: async () => false,
		getUserInfo: async () => user,
		signIn: async () => user,
		// Signing out reaches the auth service by the broadcast, not by the result of the call, so
		// its state returns to "initial" through the listener.
		signOut: async () => events.emit('skyloft-service-signed-out'),
		...signIn,
	};
	const skyloftAuthService = new SkyloftAuthService({
		on: (name: string, listener: () => void) => void events.on(name, listener),
		off: (name: string, listener: () => void) => void events.removeListener(name, listener),
		createInvoke: () => main,
	} as unknown as WindowEndpoint);
	// Restoring begins at once: the status is "restoring" when this returns, and becomes
	// "unauthenticated" a little later unless the test overrides isAuthenticated.
	const stop = skyloftAuthService.start();
	onTestFinished(() => {
		stop();
		globalThis.fetch = fetch;
	});
	const environment = { GANNET_SKYLOFT_CLOUD_BASE_URL_OVERRIDE: cloudUrl };
	/** What the main process tells all windows. */
	const broadcast = (name: string) => events.emit(name);
	return {
		broadcast,
		skyloftAuthService,
		skyloftService: new SkyloftService(preferences, createNoopLogger(), environment),
	};
}
