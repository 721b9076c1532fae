/*
 * Asks for the opt-in in a dialog that follows the consent store. Confirming runs the store's
 * agree, and cancelling its dismiss, which rejects the request that opened the dialog. The
 * project's preference decides whether confirming is possible at all, and the banner tells the
 * user which of the two is the case.
 */
import { useStoreState } from '@gannet/gannet-app-registry/page';
import { Banner, ConfirmationModal, css, Icon, Link, SpinLoader, spacing } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { AiDisclaimer } from '../ai-sign-in-modal';
import type { Consent } from '../consent';

const contentStyle = css({ display: 'grid', gap: spacing[400], textAlign: 'center' });
/**
 * The text alignment of the grid only moves text inside its items; the icon has to be centred in
 * its column by itself.
 */
const graphicStyle = css({ justifySelf: 'center' });

/** Asks the user of the web console whether the AI features are wanted. Without a project its settings are only named. */
export function AiOptInModal({ consent, projectId }: { consent: Consent; projectId?: string }) {
	const { isModalOpen, status } = useStoreState(consent);
	// While this is off the dialog can still open, but only be cancelled: a consent wouldn't
	// count, because AiOptIn checks the same preference before any opt-in.
	const isEnabled = usePreference('enableGenAIFeaturesSkyloftProject');
	const track = useTelemetry();
	useTrackOnChange(track => isModalOpen && track('AI Opt In Modal Shown'), [isModalOpen]);
	const settings = 'Project Settings';
	return (
		<ConfirmationModal
			open={isModalOpen}
			title={
				<span className={contentStyle}>
					<Icon glyph="Sparkle" size={72} role="presentation" className={graphicStyle} />
					Use natural language to generate queries and pipelines
				</span>
			}
			buttonText={
				<>
					{'\u00a0'}Use Natural Language
					{status === 'in-progress' && (
						<>
							{'\u00a0'}
							<SpinLoader darkMode />
						</>
					)}
				</>
			}
			// Cancel has the focus: by itself a link would get it, and Enter open it.
			cancelButtonProps={{ autoFocus: true }}
			submitDisabled={!isEnabled}
			onConfirm={() => void consent.agree()}
			onCancel={() => {
				// Dismissing while the opt-in is in progress also aborts its request to the cloud
				// service.
				track('AI Opt In Modal Dismissed');
				consent.dismiss();
			}}
			data-testid="ai-optin-modal"
		>
			<div className={contentStyle}>
				<span>
					Skyloft users can now quickly create queries and aggregations with VeltoDB's{'\u00a0'} intelligent AI-powered
					feature, available today.
				</span>
				<Banner variant={isEnabled ? 'info' : 'warning'}>
					AI features are {isEnabled ? 'enabled for project users with data access' : 'disabled for project users'}.
					Project Owners can {isEnabled ? 'disable' : 'enable'} Quayside AI features in the{' '}
					{projectId ? (
						<Link href={`${location.origin}/v2/${encodeURIComponent(projectId)}#/settings/groupSettings`}>
							{settings}
						</Link>
					) : (
						settings
					)}
					.
				</Banner>
				<span>
					<AiDisclaimer />
				</span>
			</div>
		</ConfirmationModal>
	);
}
