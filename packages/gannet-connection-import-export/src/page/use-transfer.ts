import { openToast } from '@gannet/gannet-components/page';
import { useRef, useState } from 'react';

interface Success {
	toastId: string;
	title: string;
	description: string;
}

/**
 * What a dialog does when it is submitted. Success closes it, a failure stays there to be read. What the transfer gives is a
 * warning, for a success that isn't whole.
 */
export function useTransfer(onClose: () => void, { toastId, title, description }: Success) {
	const [{ inProgress, error }, setState] = useState<{ inProgress: boolean; error?: string }>({ inProgress: false });
	const closing = useRef(new AbortController());
	function close() {
		closing.current.abort();
		onClose();
	}
	async function run(transfer: (signal: AbortSignal) => Promise<string | undefined>) {
		const { signal } = closing.current;
		setState({ inProgress: true });
		let warning: string | undefined;
		try {
			warning = await transfer(signal);
		} catch (reason) {
			setState({ inProgress: false, error: (reason as Error).message });
			return;
		}
		if (!signal.aborted) close();
		if (warning) openToast(toastId, { title, description: warning, variant: 'warning' });
		else openToast(toastId, { title, description, variant: 'success', timeout: 5000 });
	}
	return { inProgress, error, forgetError: () => setState({ inProgress: false }), close, run };
}
