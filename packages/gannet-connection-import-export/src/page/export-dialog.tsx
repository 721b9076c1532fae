/*
 * Lets the user tick saved connections, choose a target file and write them to it, with or without
 * their secrets. Submitting hands a function to useTransfer's run: storage first turns the ticked
 * ids into the file's content, then the host's file service writes it. What the function returns
 * is a remark on connections that went out without their passwords, or undefined. The progress and
 * error that come back from useTransfer lock the fields and the submit button.
 */
import { useConnectionStorageContext } from '@gannet/connection-storage/page';
import { useHostService } from '@gannet/gannet-app-registry/page';
import { Banner, Checkbox, FormFieldContainer, FormModal, SelectList } from '@gannet/gannet-components/page';
import { useConnectionsList } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { chosenFilesName } from '@gannet/gannet-user-data';
import { useState } from 'react';
import { ConnectionsFilePicker, isSaved, listStyle, PassphraseInput, type TransferDialogProps } from './fields';
import { useTransfer } from './use-transfer';

export function ExportConnectionsDialog({ trackingProps, onClose }: TransferDialogProps) {
	const storage = useConnectionStorageContext();
	const files = useHostService(chosenFilesName);
	const protectConnectionStrings = usePreference('protectConnectionStrings');
	// Holds what was unticked rather than what is ticked, so a connection that turns up while the
	// dialog is open starts out selected.
	const [unselected, setUnselected] = useState<ReadonlySet<string>>(new Set());
	const connectionList = useConnectionsList(isSaved).map(({ info: { id }, title }) => ({
		id,
		name: title,
		selected: !unselected.has(id),
	}));
	const [filename, setFilename] = useState('');
	const [passphrase, setPassphrase] = useState('');
	const [wantsNoSecrets, setWantsNoSecrets] = useState(false);
	// The preference outweighs the checkbox, which is then shown ticked and can't be changed.
	const removeSecrets = wantsNoSecrets || protectConnectionStrings;
	const { inProgress, error, forgetError, close, run } = useTransfer(onClose, {
		toastId: 'gannet-connection-import-export--export-succeeded',
		title: 'Export successful',
		description: 'Connections successfully exported',
	});
	// With nothing ticked this is empty, and the export can't be submitted.
	const selectedIds = connectionList.filter(({ selected }) => selected).map(({ id }) => id);

	const startExport = () =>
		run(async signal => {
			// A passphrase typed before secrets were switched off stays in the field's state but
			// isn't used: with removeSecrets true, "abc" goes out as an empty string. Unticking
			// the box brings it back into use.
			const options = {
				passphrase: removeSecrets ? '' : passphrase,
				filterConnectionIds: selectedIds,
				trackingProps,
				removeSecrets,
			};
			const { content, withoutSecrets } = await storage.exportConnections({ options, signal });
			// An export that was cancelled while the content was being made must not leave a file
			// behind, so this has to stand before the write.
			signal.throwIfAborted();
			await files.writePrivate(filename, content);
			// The file is written by now, so missing passwords are reported in the result and not
			// thrown as an error.
			if (withoutSecrets.length === 0) return undefined;
			return `The file lacks the passwords of ${withoutSecrets.join(', ')}: credential storage stayed locked.`;
		});

	return (
		<FormModal
			open
			isEdited={filename !== '' || passphrase !== '' || unselected.size > 0}
			title="Export saved connections"
			submitButtonText="Export"
			submitDisabled={inProgress || error !== undefined || !filename || selectedIds.length === 0}
			onSubmit={startExport}
			onCancel={close}
			data-testid="connection-export-modal"
		>
			{connectionList.length === 0 ? (
				<Banner>No connection has been saved yet.</Banner>
			) : (
				<SelectList
					className={listStyle}
					label={{ name: 'Connection Name', displayLabelKey: 'name' }}
					items={connectionList}
					disabled={inProgress}
					onChange={items => setUnselected(new Set(items.filter(({ selected }) => !selected).map(({ id }) => id)))}
				/>
			)}
			<ConnectionsFilePicker
				label="Target File"
				mode="save"
				value={filename}
				disabled={inProgress}
				onChange={path => {
					// The error has to go as well, because the submit button stays disabled as
					// long as there is one.
					setFilename(path);
					forgetError();
				}}
			/>
			<FormFieldContainer>
				<Checkbox
					label="Remove Secrets"
					description="Omit secrets such as passwords and access tokens"
					checked={removeSecrets}
					disabled={inProgress || protectConnectionStrings}
					onChange={({ target }) => setWantsNoSecrets(target.checked)}
					data-testid="connection-export-remove-secrets"
				/>
			</FormFieldContainer>
			<PassphraseInput
				label="Encryption Password"
				description="Optional passphrase to encrypt secrets such as passwords and access tokens"
				value={passphrase}
				disabled={inProgress || removeSecrets}
				onChange={setPassphrase}
			/>
			{error !== undefined && <Banner variant="danger">Error: {error}</Banner>}
		</FormModal>
	);
}
