import { openToast } from '@gannet/gannet-components/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import { useEffect } from 'react';
import { openInstalledToast } from './update-notices';

export interface StartNotices {
	version: string;
	/** "0.0.0" when none has run before. */
	previousVersion: string;
	/** The user may first have to open it. */
	isSecretStorageAvailable: Promise<boolean>;
}

/** Tells what the user has to know about this start. */
export function useStartNotices({ version, previousVersion, isSecretStorageAvailable }: StartNotices): void {
	const track = useTelemetry();
	useEffect(() => {
		isSecretStorageAvailable.then(isAvailable => {
			if (isAvailable) return;
			openToast('secret-storage-not-available', {
				title:
					'Gannet cannot access credential storage. You can still connect, but please note that passwords will not be saved.',
				variant: 'warning',
			});
			track('Secret Storage Not Available');
		});
	}, [isSecretStorageAvailable, track]);

	useEffect(() => {
		if (previousVersion === '0.0.0' || previousVersion === version) return;
		const timer = setTimeout(() => openInstalledToast(version), 2000);
		return () => clearTimeout(timer);
	}, [previousVersion, version]);
}
