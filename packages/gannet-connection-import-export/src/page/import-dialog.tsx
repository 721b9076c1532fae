/*
 * Reads a chosen file, lists the connections in it and imports the ticked ones. useReadFile holds
 * what is known of the file and reads it again whenever the choice or the passphrase changes; the
 * dialog writes to the same state when ticks change or another file is chosen. The import itself
 * gets the raw contents once more, along with the passphrase and the ticked ids. Read errors go to
 * the passphrase field when a passphrase is required, and otherwise to the banner.
 */
import { getConnectionTitle } from '@gannet/connection-info';
import { useConnectionStorageContext } from '@gannet/connection-storage/page';
import { useHostService } from '@gannet/gannet-app-registry/page';
import {
	Badge,
	Banner,
	css,
	FormModal,
	SelectList,
	SpinLoaderWithLabel,
	spacing,
	useComplaintAfterPause,
} from '@gannet/gannet-components/page';
import { useConnectionActions, useConnectionIds } from '@gannet/gannet-connections/page';
import { chosenFilesName } from '@gannet/gannet-user-data';
import { useEffect, useRef, useState } from 'react';
import { ConnectionsFilePicker, isSaved, listStyle, PassphraseInput, type TransferDialogProps } from './fields';
import { useTransfer } from './use-transfer';

/** What is known of the chosen file. */
interface ReadFile {
	/** Only when it could be read. */
	fileContents?: string;
	connectionList: { id: string; name: string; selected: boolean }[];
	error?: string;
	/**
	 * Once true it stays so until another choice of file resets it.
	 */
	passphraseRequired: boolean;
}

const unread: ReadFile = { connectionList: [], passphraseRequired: false };
/** Somebody who types a passphrase hasn't finished with each letter. */
const readDelayMS = 100;

const labelStyle = css({ display: 'inline-flex', alignItems: 'center', gap: spacing[200] });

export function ImportConnectionsDialog({ trackingProps, onClose }: TransferDialogProps) {
	const { importConnections } = useConnectionActions();
	const savedIds = useConnectionIds(isSaved);
	/** Anew with each choice: somebody may have mended the file that was chosen before. */
	const [source, setSource] = useState({ path: '' });
	const [passphrase, setPassphrase] = useState('');
	const { file, setFile, isReading } = useReadFile(source, passphrase, savedIds);
	const { fileContents, connectionList, passphraseRequired } = file;
	const transfer = useTransfer(onClose, {
		toastId: 'gannet-connection-import-export--import-succeeded',
		title: 'Import successful',
		description: 'New connections have been added',
	});
	const { inProgress } = transfer;
	const progress = useComplaintAfterPause(isReading ? 'Reading the file…' : undefined, passphrase);
	const passphraseError = useComplaintAfterPause(passphraseRequired && !isReading ? file.error : undefined, passphrase);
	// An error of the import comes before one of reading. With a passphrase required, the read
	// error is left out here because the field shows it.
	const error = transfer.error ?? (passphraseRequired ? undefined : file.error);

	const startImport = () =>
		transfer.run(async signal => {
			const ids = connectionList.filter(({ selected }) => selected).map(({ id }) => id);
			const options = {
				passphrase,
				filterConnectionIds: ids,
				trackingProps: { ...trackingProps, connection_ids: ids },
			};
			// Submitting is disabled while fileContents is undefined, so the empty string is there
			// for the type.
			await importConnections({ content: fileContents ?? '', options, signal });
			return undefined;
		});

	const items = connectionList.map(connection => {
		// Looked up on each render, so the badge and the warning follow the saved connections as
		// they change.
		const isExistingConnection = savedIds.includes(connection.id);
		const label = (
			<span className={labelStyle}>
				{connection.name}
				{isExistingConnection && (
					<Badge
						variant={connection.selected ? 'yellow' : 'lightgray'}
						data-testid={`existing-favorite-badge-${connection.id}`}
					>
						Existing Connection
					</Badge>
				)}
			</span>
		);
		// The name stays beside the label: the label is an element, and the list needs plain text
		// for its aria-label.
		return { ...connection, isExistingConnection, label };
	});
	return (
		<FormModal
			open
			isEdited={source.path !== '' || passphrase !== ''}
			title="Import saved connections"
			submitButtonText="Import"
			submitDisabled={inProgress || fileContents === undefined || transfer.error !== undefined}
			onSubmit={startImport}
			onCancel={transfer.close}
			data-testid="connection-import-modal"
		>
			<ConnectionsFilePicker
				label="Source File"
				mode="open"
				value={source.path}
				disabled={inProgress}
				onChange={path => {
					setSource({ path });
					// Drops the old contents at once. Otherwise the former file could still be
					// imported under the new path until the new one has been read.
					setFile(unread);
					transfer.forgetError();
				}}
			/>
			<PassphraseInput
				label="Decryption Password"
				description="Passphrase to decrypt secrets if one has been specified while exporting"
				required={passphraseRequired}
				value={passphrase}
				error={passphraseError}
				accepted={connectionList.length > 0}
				disabled={inProgress}
				onChange={setPassphrase}
			/>
			{progress && <SpinLoaderWithLabel progressText={progress} />}
			{items.length > 0 && (
				<SelectList
					className={listStyle}
					label={{ name: 'Connection Name', displayLabelKey: 'label', ariaLabelKey: 'name' }}
					items={items}
					disabled={inProgress}
					onChange={changed => {
						// Keeps only the three stored fields, since the label and
						// isExistingConnection are worked out anew on each render. The contents
						// stay, so the import remains possible.
						setFile({ ...file, connectionList: changed.map(({ id, name, selected }) => ({ id, name, selected })) });
						transfer.forgetError(); // it may have been about one that isn't wanted any more
					}}
				/>
			)}
			{error !== undefined && <Banner variant="danger">Error: {error}</Banner>}
			{error === undefined && items.some(item => item.selected && item.isExistingConnection) && (
				<Banner variant="warning">Some connections are already saved and will be overwritten by importing them</Banner>
			)}
		</FormModal>
	);
}

/** Reads the file anew for each passphrase that is tried. */
function useReadFile(source: { path: string }, passphrase: string, savedIds: string[]) {
	const files = useHostService(chosenFilesName);
	const storage = useConnectionStorageContext();
	const [file, setFile] = useState(unread);
	const [isReading, setIsReading] = useState(false);
	const currentIds = useRef(savedIds);
	// The ref gives the effect the newest ids without making them a dependency. As a dependency, a
	// newly saved connection would start another read and undo the user's ticks.
	currentIds.current = savedIds;

	useEffect(() => {
		if (!source.path) return;
		// Each run has its own controller, so a slow read for an earlier passphrase can't
		// overwrite the result of a later one.
		const controller = new AbortController();
		const { signal } = controller;
		async function read() {
			setIsReading(true);
			try {
				// Takes no signal and may finish after the run is over, hence the checks of
				// signal.aborted before any result is stored.
				const fileContents = await files.read(source.path);
				const infos = await storage.deserializeConnections({ content: fileContents, options: { passphrase }, signal });
				// Thrown so that an empty file ends in the catch below, like one that can't be
				// read.
				if (infos.length === 0) throw new Error('File does not contain any connections');
				if (signal.aborted) return;
				// Connections that are already saved start unticked: with a and b in the file and
				// a saved, only b is selected. Overwriting takes a deliberate tick.
				const connectionList = infos.map(info => ({
					id: info.id,
					name: getConnectionTitle(info),
					selected: !currentIds.current.includes(info.id),
				}));
				// Leaves out error, which clears an earlier one, and keeps passphraseRequired, so
				// the field doesn't turn optional once the passphrase is accepted.
				setFile(({ passphraseRequired }) => ({ fileContents, connectionList, passphraseRequired }));
			} catch (reason) {
				if (signal.aborted) return;
				const { message, passphraseRequired = false } = reason as Error & { passphraseRequired?: boolean };
				// Without fileContents the import stays disabled. The flag is only ever added
				// here: if a first try asked for a passphrase and a second fails without saying
				// so, the field is still required.
				setFile(before => ({
					connectionList: [],
					error: message,
					passphraseRequired: before.passphraseRequired || passphraseRequired,
				}));
			} finally {
				// An aborted read leaves the flag to the run that took its place, which may still
				// be busy.
				if (!signal.aborted) setIsReading(false);
			}
		}
		// Three letters typed 50 ms apart lead to one read, 100 ms after the last.
		const timer = setTimeout(read, readDelayMS);
		// The timer stops a read that hasn't begun, the controller one that has.
		return () => {
			clearTimeout(timer);
			controller.abort();
		};
	}, [source, passphrase, files, storage]);
	return { file, setFile, isReading };
}
