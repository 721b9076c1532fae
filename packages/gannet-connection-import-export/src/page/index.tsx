/*
 * Shows the import or the export dialog when its event arrives on the global registry, and passes
 * the event's payload on as tracking properties. Closing the dialog clears the state, after which
 * the next event can open one again.
 */
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import { useEffect, useState } from 'react';
import { ExportConnectionsDialog } from './export-dialog';
import { ImportConnectionsDialog } from './import-dialog';

interface OpenedDialog {
	Dialog: typeof ImportConnectionsDialog;
	trackingProps: Record<string, unknown>;
}

/** The dialogs that write saved connections into a file and read them from one. One of them is open at a time. */
export function ConnectionImportExport() {
	const registry = useGlobalAppRegistry();
	const [opened, setOpened] = useState<OpenedDialog>();
	useEffect(() => {
		// An event that arrives while a dialog is open is dropped, so what the user has filled in
		// stays.
		const open = (Dialog: OpenedDialog['Dialog']) => (trackingProps: OpenedDialog['trackingProps']) =>
			setOpened(current => current ?? { Dialog, trackingProps });
		const openImport = open(ImportConnectionsDialog);
		const openExport = open(ExportConnectionsDialog);
		registry.on('open-import-connections', openImport).on('open-export-connections', openExport);
		// Removal needs the very functions that were registered.
		return () => {
			registry.removeListener('open-import-connections', openImport);
			registry.removeListener('open-export-connections', openExport);
		};
	}, [registry]);
	return opened && <opened.Dialog trackingProps={opened.trackingProps} onClose={() => setOpened(undefined)} />;
}
