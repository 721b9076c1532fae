/*
 * Shows the user how an update stands, from the news of a newer version to its installation. The
 * main process drives it: each of its messages opens a toast under the one shared id, and the
 * user's answers go back as calls on the same endpoint. The notice of a finished installation
 * comes from the window itself, which calls openInstalledToast at its start.
 */
import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { makerPage } from '@gannet/gannet-build-settings';
import { Button, closeToast, css, Link, openToast, spacing } from '@gannet/gannet-components/page';

/** All news about updates share one toast. */
const id = 'gannet-update';

const restartStyle = css({ display: 'grid', gap: spacing[200], justifyItems: 'start' });

/**
 * Expects the bare version, as the "v" of the path is added here: 1.46.7 leads to
 * /gannet/releases/v1.46.7.
 */
export function openInstalledToast(version: string) {
	openToast(id, {
		title: `Gannet ${version} installed successfully`,
		description: (
			<Link
				href={makerPage(`/gannet/releases/v${version}`)}
				data-testid="auto-update-release-notes-link"
				onClick={() => closeToast(id)}
			>
				Release Notes
			</Link>
		),
		variant: 'success',
	});
}

/** Tells of newer versions and how their download goes. */
export function showUpdateNotices(endpoint: WindowEndpoint): void {
	// The first argument of each listener is the event, which isn't needed; the message's data
	// come second.
	endpoint.on('autoupdate:download-update-externally', (_, versions: { currentVersion: string; newVersion: string }) =>
		openToast(id, {
			title: `Gannet ${versions.newVersion} is available`,
			description: (
				<>
					You are currently using {versions.currentVersion}. Update now for the latest Gannet features.{' '}
					<Link
						href={makerPage('/try/download/gannet')}
						data-testid="auto-update-download-link"
						onClick={() => closeToast(id)}
					>
						Visit download center
					</Link>
				</>
			),
			variant: 'note',
			// Tells the main process that the notice was closed, as the page itself keeps no
			// record of it.
			onClose: () => endpoint.call('autoupdate:download-update-dismissed'),
		}),
	);
	// Has no onClose: closing the progress isn't an answer, so the main process isn't told.
	endpoint.on('autoupdate:update-download-in-progress', (_, { newVersion }: { newVersion: string }) =>
		openToast(id, { title: `Gannet ${newVersion} is downloading`, variant: 'progress' }),
	);
	// Only this one reason has a text of its own. Any other, or none at all, gets the general one.
	endpoint.on('autoupdate:update-download-failed', (_, reason?: string) =>
		openToast(id, {
			title: 'Failed to download Gannet update',
			description:
				reason === 'outdated-operating-system' ? (
					<>
						The version of your operating system is no longer supported.{' '}
						<Link href={makerPage('/docs/gannet/install/')} data-testid="system-requirements-link">
							See Documentation on System Requirements
						</Link>
					</>
				) : (
					'Downloading a newer Gannet version failed'
				),
			variant: 'warning',
		}),
	);
	// The title stays empty because the description carries both the headline and the button. The
	// button only reports the consent; the restart is not done here.
	endpoint.on('autoupdate:update-download-success', (_, { newVersion }: { newVersion: string }) =>
		openToast(id, {
			title: '',
			description: (
				<div className={restartStyle}>
					<strong>Gannet is ready to update to {newVersion}!</strong>
					<Button
						size="xsmall"
						data-testid="auto-update-restart-button"
						onClick={() => endpoint.call('autoupdate:update-download-restart-confirmed')}
					>
						Restart
					</Button>
				</div>
			),
			variant: 'success',
			// Closing the toast is reported under another name than the button, so the main
			// process can tell the two answers apart.
			onClose: () => endpoint.call('autoupdate:update-download-restart-dismissed'),
		}),
	);
}
