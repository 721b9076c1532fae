/*
 * Asks the storage for old connections after mounting, and lists their names with the steps to
 * bring them over. The modal is open while the list has entries and the persisted flag isn't set.
 * Closing it just empties the list, which lasts until the next mount; the flag is set by the Close
 * button when the checkbox is ticked.
 */
import { useConnectionStorageContext } from '@gannet/connection-storage/page';
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	Body,
	Button,
	Checkbox,
	css,
	Link,
	Modal,
	ModalBody,
	ModalFooter,
	ModalHeader,
	spacing,
	usePersistedState,
} from '@gannet/gannet-components/page';
import { useEffect, useState } from 'react';

/** The last version that reads them. */
const lastVersion = '1.39.0';

const bodyStyle = css({ display: 'grid', gap: spacing[400] });
/**
 * A long list scrolls by itself, so that the steps below it stay within reach.
 */
const listStyle = css({ maxHeight: spacing[1600] * 2, margin: 0, overflow: 'auto' });
const stepsStyle = css({ margin: 0 });
const footerStyle = css({ justifyContent: 'space-between' });

/** Tells of saved connections in a form that is no longer read, until the user has heard enough of them. */
export function LegacyConnectionsModal() {
	const storage = useConnectionStorageContext();
	const [connections, setConnections] = useState<{ name: string }[]>([]);
	// The choice is found again under this key: with another one, the modal would come back for
	// those who have hidden it.
	const [isHidden, setIsHidden] = usePersistedState('hide_legacy_connections_modal', false);
	const [isLastTime, setIsLastTime] = useState(false);

	useEffect(() => {
		// A failed read is passed over: the list stays empty, and so the modal stays closed.
		storage.getLegacyConnections().then(setConnections, () => {});
	}, [storage]);

	return (
		<Modal
			open={connections.length > 0 && !isHidden}
			setOpen={() => setConnections([])}
			isEdited={false}
			data-testid="legacy-connections-modal"
		>
			<ModalHeader title="Legacy connections detected" />
			<ModalBody className={bodyStyle}>
				<Body>Gannet has identified legacy connections that are no longer supported beyond v{lastVersion}.</Body>
				<Banner>
					<ul className={listStyle}>
						{connections.map(({ name }, index) => (
							<li key={`${index} ${name}`}>{name}</li>
						))}
					</ul>
				</Banner>
				<Body>To migrate these connections:</Body>
				<ol className={stepsStyle}>
					<li>
						Install <Link href={makerPage(`/gannet/releases/v${lastVersion}`)}>Gannet v{lastVersion}</Link> and{' '}
						<Link href={makerPage('/docs/gannet/export-connections/')}>export your saved connections.</Link>
					</li>
					<li>
						Update Gannet to the latest version and{' '}
						<Link href={makerPage('/docs/gannet/import-connections/')}>import your saved connections</Link> from the
						previous step.
					</li>
				</ol>
			</ModalBody>
			<ModalFooter className={footerStyle}>
				<Button
					onClick={() => {
						setConnections([]);
						// Set here and not by the checkbox, because the flag closes the modal at
						// once. Dismissing it in another way than by this button leaves the flag
						// alone, even with the box ticked.
						if (isLastTime) setIsHidden(true);
					}}
				>
					Close
				</Button>
				<Checkbox
					label="Don't show this again"
					checked={isLastTime}
					onChange={event => setIsLastTime(event.target.checked)}
				/>
			</ModalFooter>
		</Modal>
	);
}
