import { useConnectionInfoRef } from '@gannet/gannet-connections/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import { useCallback } from 'react';

/** Records what the user does in the dialog. */
export function useDialogTracking() {
	const track = useTelemetry();
	const connection = useConnectionInfoRef();
	return useCallback(
		(event: string, properties?: Record<string, unknown>) =>
			track(event, { context: 'Create Index Modal', ...properties }, connection.current),
		[track, connection],
	);
}
