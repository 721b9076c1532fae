/*
 * Signs a user in through the browser or with a device code, and renews tokens without the user;
 * each path ends in `toTokenSet`. The browser flow starts a local server, sends the browser to it,
 * waits for the callback and then exchanges the code. The device flow hands a code to the caller's
 * handler and polls for the outcome. Failures to listen or to open the browser are marked, so that
 * another flow may be tried.
 */
import { ChildProcess } from 'node:child_process';
import { raceWithAbort, throwIfAborted } from '@gannet/gannet-utils';
import {
	authorizationCodeGrant,
	buildAuthorizationUrl,
	type Configuration,
	calculatePKCECodeChallenge,
	initiateDeviceAuthorization,
	pollDeviceAuthorizationGrant,
	randomNonce,
	randomPKCECodeVerifier,
	randomState,
	refreshTokenGrant,
} from 'openid-client';
import { markForFallback, VeltoDBOIDCError } from './errors';
import { openBrowser, waitForFailure } from './open-browser';
import type { Emit, OIDCPluginOptions } from './options';
import { type LocalRedirect, RFC8252HTTPServer } from './redirect-server';
import { validateSecureHTTPUrl } from './secure-url';
import { type TokenSet, toTokenSet } from './token-set';

const defaultRedirectURI = 'http://localhost:27097/redirect';
const kDefaultOpenBrowserTimeout = 20_000;

/** What a sign-in of the user needs. */
interface FlowRequest {
	getOIDCClientConfiguration(): Promise<{ config: Configuration; scope: string }>;
	options: OIDCPluginOptions;
	emit: Emit;
	signal: AbortSignal;
	/** Has the identity provider ask the user whether this program may renew its tokens. */
	asksForConsent?: boolean;
}

/** Lets the user sign in with the browser, which then comes back to a server on this machine. */
async function authorizationCodeFlow(request: FlowRequest): Promise<TokenSet> {
	const { getOIDCClientConfiguration, options, emit, signal } = request;
	// These values belong to one sign-in and must stay unchanged until the code is exchanged. The
	// address carries only a hash of the verifier; the verifier itself goes out with the exchange.
	const pkceCodeVerifier = randomPKCECodeVerifier();
	const expectedState = randomState();
	const expectedNonce = options.skipNonceInAuthCodeRequest ? undefined : randomNonce();
	const server = new RFC8252HTTPServer({
		redirectUrl: options.redirectURI ?? defaultRedirectURI,
		oidcStateParam: expectedState,
		redirectServerRequestHandler: options.redirectServerRequestHandler,
		emit,
	});
	let config: Configuration;
	let callbackUrl: string;
	try {
		// Listening comes first because `redirect_uri` below needs the address that the server
		// got.
		await server.listen().catch(error => Promise.reject(markForFallback(error)));
		const client = await raceWithAbort(getOIDCClientConfiguration(), signal);
		config = client.config;
		const { href: url } = buildAuthorizationUrl(config, {
			scope: client.scope,
			code_challenge: await calculatePKCECodeChallenge(pkceCodeVerifier),
			code_challenge_method: 'S256',
			state: expectedState,
			...(expectedNonce && { nonce: expectedNonce }),
			...(request.asksForConsent && { prompt: 'consent' }),
			redirect_uri: server.listeningRedirectUrl as string,
		});
		validateSecureHTTPUrl(url, 'authCodeFlowUrl');
		// `openBrowser` refuses addresses with `?` or `&`, which the authorization address
		// contains, so the browser is given a local one that leads there.
		const redirect = server.addRedirect(url);
		// An abort during the steps above must not open a browser window any more.
		throwIfAborted(signal);
		await waitForBrowser(request, redirect);
		callbackUrl = await server.waitForOIDCParamsAndClose({ signal });
	} finally {
		// Also runs after a success, when the server has already been told to close, so `close()`
		// has to tolerate a second call.
		server.close();
	}
	const checks = { pkceCodeVerifier, expectedState, expectedNonce };
	return toTokenSet(await authorizationCodeGrant(config, new URL(callbackUrl), checks));
}

/** Opens the browser. Fails when that does, or when the browser doesn't come in time. */
async function waitForBrowser(
	{ options, emit, signal }: FlowRequest,
	{ localUrl: url, onAccessed }: LocalRedirect,
): Promise<void> {
	const open = async () => {
		const child = await openBrowser(options, emit, { url, signal });
		emit('open-browser-complete');
		// A command that exits with 0 doesn't prove that the browser came, so a child process can
		// only make this fail. Success then comes from `onAccessed` in the race below.
		await (child instanceof ChildProcess ? waitForFailure(child) : onAccessed);
	};
	const { openBrowserTimeout = kDefaultOpenBrowserTimeout } = options;
	let timer: NodeJS.Timeout | undefined;
	const timeout = new Promise<never>((_, reject) => {
		const fail = () => reject(new VeltoDBOIDCError('Opening browser timed out', { codeName: 'BrowserOpenTimeout' }));
		// With an `openBrowserTimeout` of 0 no timer starts, and this promise stays pending
		// without deciding the race.
		if (openBrowserTimeout) timer = setTimeout(fail, openBrowserTimeout).unref();
	});
	// `onAccessed` also stands on its own, so a visit counts even while the opener is still
	// pending.
	const visit = Promise.race([onAccessed, open(), timeout]);
	try {
		// The mark is set inside the race, so that an abort by `signal` isn't marked: it must not
		// lead to another flow.
		await raceWithAbort(
			visit.catch(error => Promise.reject(markForFallback(error))),
			signal,
		);
	} finally {
		clearTimeout(timer);
	}
}

/** Lets the user sign in on any device, by a code that they type there. */
async function deviceAuthorizationFlow(request: FlowRequest): Promise<TokenSet> {
	const { getOIDCClientConfiguration, options, emit, signal } = request;
	const { config, scope } = await raceWithAbort(getOIDCClientConfiguration(), signal);
	const authorization = await raceWithAbort(initiateDeviceAuthorization(config, { scope }), signal);
	const { user_code: userCode, verification_uri: verificationUrl } = authorization;
	validateSecureHTTPUrl(verificationUrl, 'verificationUrl');
	if (!options.notifyDeviceFlow) {
		throw new VeltoDBOIDCError('notifyDeviceFlow() requested but not provided', { codeName: 'DeviceFlowNotEnabled' });
	}
	emit('notify-device-flow');
	// Polling starts only after the handler's promise has fulfilled; if it rejects, the sign-in
	// fails.
	await options.notifyDeviceFlow({ userCode, verificationUrl });
	// The signal ends the wait itself: the library looks at it only every few seconds.
	const polling = pollDeviceAuthorizationGrant(config, authorization, undefined, { signal });
	return toTokenSet(await raceWithAbort(polling, signal));
}

export const flows = { 'auth-code': authorizationCodeFlow, 'device-auth': deviceAuthorizationFlow };

/** Gets new tokens without the user. */
export const refresh = async (config: Configuration, refreshToken: string): Promise<TokenSet> =>
	toTokenSet(await refreshTokenGrant(config, refreshToken));
