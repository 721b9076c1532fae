import { useConnectionTelemetry } from '@gannet/gannet-connections/page';
import { useCallback } from 'react';

/** Records what the user does in the dialog. */
export function useDialogTracking() {
	const track = useConnectionTelemetry();
	return useCallback(
		(event: string, properties?: Record<string, unknown>) =>
			track(event, { context: 'Create Index Modal', ...properties }),
		[track],
	);
}
