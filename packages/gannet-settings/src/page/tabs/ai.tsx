/*
 * Offers the switch for generative AI and, as long as it is on, the sign-in card and the setting
 * for sample documents. The card reads status and user from the store of the auth service, so a
 * sign-in that ends is shown without a copy of its own. What the card does keep is the controller
 * of its latest attempt, with which the sign-in is given up when the dialog closes.
 */
import { useStoreState } from '@gannet/gannet-app-registry/page';
import { Body, Button, css, Icon, KeylineCard, SpinLoader, Subtitle, spacing } from '@gannet/gannet-components/page';
import { AiDisclaimer } from '@gannet/gannet-generative-ai/page';
import { type SkyloftAuthService, useCloudServices } from '@gannet/skyloft-service/page';
import { useEffect, useRef } from 'react';
import { Setting, useSetting } from '../setting';
import { settingsStore } from '../store';

export function AISettings() {
	const { value: isEnabled } = useSetting('enableGenAIFeatures');
	// May be missing; then there is no card, but the setting for sample documents still shows.
	const cloud = useCloudServices();
	return (
		<>
			<Body>
				Gannet users with VeltoDB Skyloft accounts enjoy access to an extended set of generative AI functionality,
				starting with natural language processing for quicker query and aggregation authoring.
			</Body>
			<Setting name="enableGenAIFeatures" />
			{isEnabled && (
				<>
					{cloud && <SignInCard auth={cloud.skyloftAuthService} />}
					<Setting name="enableGenAISampleDocumentPassing" />
				</>
			)}
		</>
	);
}

const cardStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	alignItems: 'center',
	gap: spacing[200],
	margin: `${spacing[400]}px 0`,
	padding: spacing[400],
});
const headingStyle = css({ flex: '1 1 240px' });
const descriptionStyle = css({ flexBasis: '100%' });

/** Who is signed in to the cloud service, and the way in or out. */
function SignInCard({ auth }: { auth: SkyloftAuthService }) {
	const { status, userInfo } = useStoreState(auth);
	const store = settingsStore.useStore();
	// A ref, as a new attempt needs no render and the cleanup below must find the latest one.
	const attempt = useRef<AbortController>(undefined);
	// The button is disabled in both states, so a second click can't replace the controller of an
	// attempt that is still under way.
	const isBusy = status === 'in-progress' || status === 'restoring';
	// Closing the dialog gives up the sign-in, going to another of its tabs doesn't.
	useEffect(
		() => () => {
			// Asks the store at the moment of unmounting, not a value from the last render.
			// Turning the AI switch off also unmounts the card, but the dialog is still open then
			// and the sign-in goes on.
			if (!store.getState().isModalOpen) attempt.current?.abort();
		},
		[store],
	);
	const signIn = () => {
		attempt.current = new AbortController();
		// An aborted sign-in that rejects ends in this handler as well.
		auth.signIn({ signal: attempt.current.signal }).catch(() => {}); // the service has told the user
	};
	return (
		<KeylineCard className={cardStyle} data-testid="skyloft-login-card">
			<Subtitle as="h2" className={headingStyle}>
				<Icon glyph="Sparkle" />{' '}
				{userInfo
					? 'You can create queries and aggregations with generative AI.'
					: 'You must log in with an Skyloft account to use natural language prompts.'}
			</Subtitle>
			{userInfo ? (
				<Button
					size="small"
					variant="dangerOutline"
					leftGlyph={<Icon glyph="LogOut" />}
					disabled={isBusy}
					onClick={() => void auth.signOut().catch(() => {})}
				>
					Log Out
				</Button>
			) : (
				<Button
					size="small"
					variant="primary"
					leftGlyph={<Icon glyph="LogIn" />}
					rightGlyph={isBusy ? <SpinLoader /> : undefined}
					disabled={isBusy}
					onClick={signIn}
				>
					Log in with Skyloft
				</Button>
			)}
			<Body className={descriptionStyle}>
				{userInfo ? (
					<>
						Logged in with Skyloft account <strong>{userInfo.login}</strong>
					</>
				) : (
					<AiDisclaimer />
				)}
			</Body>
		</KeylineCard>
	);
}
