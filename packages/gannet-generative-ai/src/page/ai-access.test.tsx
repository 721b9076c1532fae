/*
 * Puts the sign-in question on screen and follows a request for access from asking to its outcome.
 * `show` joins an `AiAccess` to a test cloud and renders the modal over it, so a click in the
 * dialog, an abort by the asker and an event of the cloud all meet in the same state. The tests
 * wait until the dialog has gone before they read an outcome, because the outcome is written in a
 * promise callback.
 */
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { PreferencesProvider } from '@gannet/gannet-preferences-model/page';
import { createTestCloud } from '@gannet/skyloft-service/test';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { AiAccess } from './ai-access';
import { AiSignInModal } from './ai-sign-in-modal';

async function show(signIn: Parameters<typeof createTestCloud>[1] = {}) {
	const { skyloftAuthService: auth, broadcast } = createTestCloud(undefined, signIn);
	const access = new AiAccess(auth);
	const screen = await render(
		<PreferencesProvider value={new ReadOnlyPreferenceAccess({})}>
			<GannetComponentsProvider>
				<AiSignInModal access={access} />
			</GannetComponentsProvider>
		</PreferencesProvider>,
	);
	const dialog = screen.getByRole('dialog');
	/** Asks for access, and tells what becomes of that. */
	const request = (signal?: AbortSignal) => {
		// Stays 'open' until the promise settles, then holds 'granted' or the message of the
		// rejection.
		let outcome = 'open';
		access.request({ signal }).then(
			() => (outcome = 'granted'),
			({ message }) => (outcome = message),
		);
		return () => outcome;
	};
	return { auth, access, broadcast, dialog, request };
}

test.each(['light', 'dark'] as const)('who agrees signs in, in the %s theme', async theme => {
	await setSystemTheme(theme);
	// Replaced once `signIn` runs, so the sign-in hangs until the test calls `finish()`.
	let finish = () => {};
	const { access, broadcast, dialog, request } = await show({
		signIn: () => new Promise(resolve => (finish = () => resolve({ sub: 'ann', login: 'ann@example.com' }))),
	});
	const getOutcome = request();
	await expect.element(dialog).toBeVisible();
	await expectAccessible('question');
	await dialog.getByRole('button', { name: 'Log in to Skyloft to enable' }).click();
	await expectAccessible('sign-in');
	// A failed refresh withdraws access only if it is already granted, so a sign-in under way must
	// go on.
	broadcast('skyloft-service-token-refresh-failed'); // of the last run
	expect(access.state.status).toBe('in-progress');
	finish();
	await expect.element(dialog).not.toBeInTheDocument();
	expect(getOutcome()).toBe('granted');
});

test('a question ends with a no, with the one who has asked, or with a sign-in elsewhere', async () => {
	const { auth, dialog, request } = await show();
	const refused = request();
	await dialog.getByText('Not now').click();
	await expect.element(dialog).not.toBeInTheDocument();
	expect(refused()).toBe('The user has dismissed the dialog');

	const asker = new AbortController();
	const abandoned = request(asker.signal);
	await expect.element(dialog).toBeVisible();
	// The message of the abort reason is what the asker gets back as its rejection.
	asker.abort(new Error('not needed'));
	await expect.element(dialog).not.toBeInTheDocument();
	expect(abandoned()).toBe('not needed');

	const granted = request();
	await expect.element(dialog).toBeVisible();
	// Signs in at the service and not through the dialog; the 'signed-in' event then grants the
	// open request.
	await auth.signIn();
	await expect.element(dialog).not.toBeInTheDocument();
	expect(granted()).toBe('granted');
});
