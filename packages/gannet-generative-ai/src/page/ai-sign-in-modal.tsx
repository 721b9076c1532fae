/*
 * Shows the sign-in dialog for as long as the consent store says it is open. The button starts the
 * store's agree, whose outcome reaches whoever awaits the store's request, not this component. The
 * other ways out all lead to its dismiss.
 */
import { useStoreState } from '@gannet/gannet-app-registry/page';
import { makerPage } from '@gannet/gannet-build-settings';
import { Icon, Link, MarketingModal, SpinLoader } from '@gannet/gannet-components/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import type { Consent } from './consent';

/** Asks the user to sign in for the AI features. */
export function AiSignInModal({ access }: { access: Consent }) {
	const { isModalOpen, status } = useStoreState(access);
	const track = useTelemetry();
	// Closing runs the effect too, but then the condition is false and nothing is tracked.
	useTrackOnChange(track => isModalOpen && track('AI Sign In Modal Shown'), [isModalOpen]);
	// Calls the store without an argument, so that its default AbortError is the reason; passed on
	// directly as a handler, dismiss could take an event for it.
	const dismiss = () => {
		track('AI Sign In Modal Dismissed');
		access.dismiss();
	};
	return (
		<MarketingModal
			open={isModalOpen}
			title="Use natural language to generate queries and pipelines"
			graphic={<Icon glyph="Sparkle" size={72} />}
			showBlob
			buttonText={
				<>
					<Icon glyph="LogIn" />
					{'\u00a0'}Log in to Skyloft to enable
					{status === 'in-progress' && (
						<>
							{'\u00a0'}
							<SpinLoader darkMode />
						</>
					)}
				</>
			}
			onButtonClick={() => void access.agree()}
			linkText="Not now"
			onLinkClick={dismiss}
			onClose={dismiss}
			disclaimer={<AiDisclaimer />}
			data-testid="ai-signin-modal"
		>
			Skyloft users can now quickly create queries and aggregations with VeltoDB's{'\u00a0'} intelligent AI-powered
			feature, available today in Gannet.
		</MarketingModal>
	);
}

export const AiDisclaimer = () => (
	<>
		This is a feature powered by generative AI, and may give inaccurate responses. Please see our{' '}
		<Link href={makerPage('/docs/generative-ai-faq/')}>FAQ</Link> for more information.
	</>
);
