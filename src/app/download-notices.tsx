/*
 * Shows a toast when the host reports that a download has finished or failed; the toast of a
 * finished one can ask the host to show the file.
 */
import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { closeToast, openToast, ToastBody } from '@gannet/gannet-components/page';

/** Tells how the downloads of this window end. */
export function showDownloadNotices(endpoint: WindowEndpoint): void {
	endpoint.on('download-finished', (_, { path }: { path: string }) => {
		// One id for all finished downloads, and the one by which showFile closes the toast.
		const id = 'file-download-complete';
		const showFile = () => {
			endpoint.send('show-file', path);
			closeToast(id);
		};
		openToast(id, {
			title: 'Success',
			description: <ToastBody statusMessage="File download complete" actionText="show file" actionHandler={showFile} />,
			variant: 'success',
		});
	});
	endpoint.on('download-failed', (_, { filename }: { filename: string }) => {
		openToast('file-download-failed', {
			title: 'Failure',
			description: filename ? `Failed to download ${filename}` : 'Download failed',
			variant: 'warning',
		});
	});
}
