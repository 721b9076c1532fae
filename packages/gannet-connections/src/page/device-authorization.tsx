/*
 * Shows a dialog with a sign-in link and a code to copy, and turns its outcome into one boolean.
 * The dialog has no button to confirm with, so it ends when the user dismisses it or through the
 * signal.
 */
import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import { Body, Code, css, Link, showConfirmation, spacing } from '@gannet/gannet-components/page';

const paragraphs = css({ display: 'grid', gap: spacing[400] });

/** Says where to sign in, and with which code. Fulfils with whether the user has cancelled. */
export async function showDeviceAuthorization(
	info: ConnectionInfo,
	{ verificationUrl, userCode }: { verificationUrl: string; userCode: string },
	signal: AbortSignal,
): Promise<boolean> {
	try {
		const isConfirmed = await showConfirmation({
			title: 'Complete authentication in the browser',
			description: (
				<div className={paragraphs}>
					<Body>
						Visit the following URL to complete authentication for <b>{getConnectionTitle(info)}</b>:
					</Body>
					<Link href={verificationUrl}>{verificationUrl}</Link>
					<Body>Enter the following code on that page:</Body>
					<Code language="none" copyable>
						{userCode}
					</Code>
				</div>
			),
			hideConfirmButton: true,
			signal,
		});
		// Nothing can be confirmed here, so an answer of false means that the user has dismissed
		// the dialog, which callers get as true.
		return !isConfirmed;
	} catch {
		return false; // the attempt has ended
	}
}
