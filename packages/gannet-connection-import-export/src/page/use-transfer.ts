import { openToast } from '@gannet/gannet-components/page';
import { useRef, useState } from 'react';

interface Success {
	toastId: string;
	title: string;
	description: string;
}

/** What a dialog does when it is submitted. Success closes it, a failure stays there to be read. */
export function useTransfer(onClose: () => void, { toastId, title, description }: Success) {
	const [{ inProgress, error }, setState] = useState<{ inProgress: boolean; error?: string }>({ inProgress: false });
	const closing = useRef(new AbortController());
	function close() {
		closing.current.abort();
		onClose();
	}
	async function run(transfer: (signal: AbortSignal) => Promise<void>) {
		const { signal } = closing.current;
		setState({ inProgress: true });
		try {
			await transfer(signal);
		} catch (reason) {
			setState({ inProgress: false, error: (reason as Error).message });
			return;
		}
		if (!signal.aborted) close();
		openToast(toastId, { title, description, variant: 'success', timeout: 5000 });
	}
	return { inProgress, error, forgetError: () => setState({ inProgress: false }), close, run };
}
