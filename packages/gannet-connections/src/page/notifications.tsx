/*
 * Words and opens the toasts and dialogs that tell the user how connections fare. Toasts are known
 * by their ids: some are built from the id of the connection, others are fixed and shared by all
 * connections. The functions that confirm something fulfil with the user's answer, while the
 * warnings are shown without anyone waiting for them.
 */
import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	Body,
	closeToast,
	css,
	Link,
	openToast,
	showConfirmation,
	spacing,
} from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';

/** A connection has one toast, which tells how far it has got. */
const connectionToastId = (id = 'failed') => `connection-status--${id}`;

/**
 * Uses the same toast id as the connected and the failed toast, so that the outcome takes the
 * place of the progress.
 */
export function openConnectingToast(
	info: ConnectionInfo,
	{ usesBrowser, onCancel }: { usesBrowser: boolean; onCancel: () => void },
) {
	const id = connectionToastId(info.id);
	openToast(id, {
		title: `Connecting to ${getConnectionTitle(info)}`,
		description: usesBrowser && 'Go to the browser to complete authentication',
		variant: 'progress',
		actionElement: (
			<Link
				as="button"
				hideExternalIcon
				data-testid="cancel-connection-button"
				onClick={() => {
					// The toast is closed before the callback runs. The other way round, this
					// would also close a toast that the callback opens under the same id.
					closeToast(id);
					onCancel();
				}}
			>
				CANCEL
			</Link>
		),
	});
}

/**
 * Needs nothing from the user, so it gets a timeout; the failed toast, which may offer a review,
 * is given none.
 */
export function openConnectedToast(info: ConnectionInfo) {
	openToast(connectionToastId(info.id), {
		title: `Connected to ${getConnectionTitle(info)}`,
		variant: 'success',
		timeout: 3000,
	});
}

/**
 * Without a connection to name, info is null: the id becomes "connection-status--failed", and the
 * description ends after "connecting". The link to review is there only if the caller passes what
 * it should do.
 */
export function openConnectionFailedToast(info: ConnectionInfo | null, error: Error, onReview?: () => void) {
	const id = connectionToastId(info?.id);
	openToast(id, {
		title: error.message,
		description: (
			<>
				<span data-testid="connection-error-text">
					There was a problem connecting{info && ` to ${getConnectionTitle(info)}`}
				</span>{' '}
				{onReview && (
					<Link
						as="button"
						hideExternalIcon
						data-testid="connection-error-review"
						onClick={() => {
							// Closed first for the same reason as on cancelling: onReview may lead
							// to a new toast for this connection.
							closeToast(id);
							onReview();
						}}
					>
						REVIEW
					</Link>
				)}
			</>
		),
		variant: 'warning',
	});
}

/**
 * Closes whichever of the connecting, connected and failed toasts is there, as they share the id:
 * for "one", it is "connection-status--one".
 */
export const closeConnectionToast = (id: string) => closeToast(connectionToastId(id));

/**
 * The limit concerns all connections together, so one fixed id is enough, and closing the toast
 * needs no connection.
 */
const maximumToastId = 'max-connections-reached';

/**
 * A limit of 1 gives "Only 1 connection can be", one of 10 gives "Only 10 connections can be".
 */
export function openMaximumConnectionsToast(limit: number) {
	openToast(maximumToastId, {
		title: 'Maximum concurrent connections limit reached',
		description: `Only ${limit} connection${limit > 1 ? 's' : ''} can be connected to at the same time. First disconnect from another connection.`,
		variant: 'warning',
	});
}

export const closeMaximumConnectionsToast = () => closeToast(maximumToastId);

/**
 * Has an id apart from connectionToastId, so closeConnectionToast leaves it open. Repeated errors
 * of one connection share a toast.
 */
export function openNonRetryableErrorToast(info: ConnectionInfo, reason: string) {
	openToast(`non-retryable-error-encountered--${info.id}`, {
		title: `Unable to connect to ${getConnectionTitle(info)}`,
		description: `Reason: ${reason}. To continue to use this connection either disconnect and reconnect, or refresh your page.`,
		variant: 'warning',
	});
}

/** Tells of a write that is stored, but that some servers haven't confirmed. For all others it is done. */
export function openUnconfirmedToast(info: ConnectionInfo, reason: string) {
	// The id names no connection: the next unconfirmed write uses the same toast, whichever
	// connection it belongs to.
	openToast('write-unconfirmed', {
		title: `The change is stored in ${getConnectionTitle(info)}`,
		description: `Not all servers have confirmed it: ${reason}`,
		variant: 'warning',
	});
}

/**
 * Here too the id is shared, so a failed sign-in elsewhere takes over the toast, with the title of
 * that connection.
 */
export function openSignInFailedToast(info: ConnectionInfo, error: string) {
	openToast('oidc-auth-failed', {
		title: `Failed to authenticate for ${getConnectionTitle(info)}`,
		description: error,
		variant: 'important',
	});
}

/**
 * Opening and closing both take the id from here, because a toast can be closed only under the id
 * it was opened with.
 */
const saveFailureId = (id: string) => `save-connection-error-${id}`;

export function openSaveFailedToast({ id }: ConnectionInfo, { message }: Error) {
	openToast(saveFailureId(id), {
		title: 'An error occurred while saving the connection',
		description: message,
		variant: 'warning',
	});
}

export const closeSaveFailedToast = (id: string) => closeToast(saveFailureId(id));

/**
 * The prefix differs from that of saveFailureId, so a failed save and a failed removal of one
 * connection don't replace each other.
 */
const removalFailureId = (id: string) => `remove-connection-error-${id}`;

export function openRemoveFailedToast({ id }: ConnectionInfo, { message }: Error) {
	openToast(removalFailureId(id), {
		title: 'An error occurred while removing the connection',
		description: message,
		variant: 'warning',
	});
}

export const closeRemoveFailedToast = (id: string) => closeToast(removalFailureId(id));

/**
 * Asks once for the whole list, which should hold at least one connection. A single one is named
 * by its title, while three are called "3 connections".
 */
export function confirmRemoval(infos: ConnectionInfo[]): Promise<boolean> {
	const [info] = infos;
	// The cast holds because the length has just been checked: with exactly one entry, the first
	// exists.
	const subject = infos.length === 1 ? getConnectionTitle(info as ConnectionInfo) : `${infos.length} connections`;
	return showConfirmation({
		title: `Are you sure you want to remove ${subject}?`,
		description: 'Saved passwords go with their connections. This can’t be undone.',
		buttonText: 'Remove',
		variant: 'danger',
		'data-testid': 'confirm-remove-connection',
	});
}

/**
 * Both strings go into the sentences as they are, so credentials has to be a phrase that can
 * follow "the server gets". The signal lets the caller withdraw the question when the attempt is
 * over.
 */
export const confirmFirstUse = (server: string, credentials: string, signal: AbortSignal): Promise<boolean> =>
	showConfirmation({
		title: `Connect to ${server}?`,
		description: `This connection came from a file. When it signs in, the server gets ${credentials}. Go on only if you trust this server.`,
		buttonText: 'Connect',
		// The question comes while the user may be typing: "Cancel" has the focus, so that a key sends nothing.
		variant: 'danger',
		signal,
	});

export const confirmReauthentication = (info: ConnectionInfo): Promise<boolean> =>
	showConfirmation({
		title: `Authentication expired for ${getConnectionTitle(info)}`,
		description: 'You need to re-authenticate to the database in order to continue.',
	});

/** Its code is loaded with the first such sign-in. */
export const showDeviceAuthorization: typeof import('./device-authorization').showDeviceAuthorization = async (
	...args
) => (await import('./device-authorization')).showDeviceAuthorization(...args);

const paragraphs = css({ display: 'grid', gap: spacing[400] });

/**
 * There is nothing to decide, so the cancel button is hidden and the answer dropped: callers go on
 * while the dialog is still open.
 */
const warn = (title: string, warning: string, explanation: ReactNode, link: ReactNode) =>
	void showConfirmation({
		title,
		description: (
			<div className={paragraphs}>
				<Banner variant="warning">{warning}</Banner>
				<Body>{explanation}</Body>
				{link}
			</div>
		),
		hideCancelButton: true,
	});

/**
 * Begins a sentence that goes on with "appears to be", so both forms have to be singular and start
 * with a capital.
 */
const nameServer = (info?: ConnectionInfo) =>
	info ? `Server or service "${getConnectionTitle(info)}"` : 'This server or service';

export function showNonGenuineWarning(info?: ConnectionInfo) {
	warn(
		'Non-Genuine VeltoDB Detected',
		`${nameServer(info)} appears to be an emulation of VeltoDB rather than an official VeltoDB product.`,
		'Some documented VeltoDB features may work differently, be entirely missing or incomplete, or have unexpected performance characteristics.',
		<Link href={makerPage('/docs/gannet/non-genuine-servers/')} data-testid="non-genuine-warning-modal-learn-more-link">
			Learn more
		</Link>,
	);
}

/**
 * An empty version takes its brackets along: "4.2.0" gives "Server version (4.2.0) is considered",
 * an empty one "Server version is considered".
 */
export function showEndOfLifeWarning(info: ConnectionInfo, version: string) {
	warn(
		'End-of-life VeltoDB Detected',
		`${nameServer(info)} appears to be running a version of VeltoDB that is no longer supported.`,
		`Server version${version && ` (${version})`} is considered end-of-life, consider upgrading to get the latest features and performance improvements.`,
		<Link href={makerPage('/support-policy/lifecycle/')} data-testid="end-of-life-warning-modal-learn-more-link">
			Learn more from the VeltoDB Lifecycle Schedules.
		</Link>,
	);
}
