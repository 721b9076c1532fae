/*
 * Shows a dialog in which in-use encryption can be switched for one connection. The connection's
 * instance in sidebarStore decides both whether the dialog is open and how the toggle stands. A
 * change is dispatched to the store and comes back through the selector, so the dialog keeps no
 * copy of the mode.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import { Banner, Body, css, InfoModal, Link, spacing, Toggle } from '@gannet/gannet-components/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { useId } from 'react';
import { sidebarStore, switchEncryption } from './store';

const bodyStyle = css({ display: 'grid', gap: spacing[400] });
const switchStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], cursor: 'pointer' });

/** Switches in-use encryption off and on for one connection. */
export function CSFLEConnectionModal({
	connectionId,
	onClose,
}: {
	connectionId: string | undefined;
	onClose: () => void;
}) {
	const instance = sidebarStore.useSelector(state => state.instance[connectionId ?? '']);
	const dispatch = sidebarStore.useDispatch();
	const toggleId = useId();
	// Without an instance under this id the dialog is closed, so it also closes when the instance
	// leaves the store, without a call to onClose.
	const isOpen = instance !== undefined;
	// Depends on isOpen, so switching the mode in an open dialog doesn't count as another screen
	// view.
	useTrackOnChange(
		track => {
			if (isOpen) track('Screen', { name: 'csfle_connection_modal' });
		},
		[isOpen],
	);
	return (
		<InfoModal title="In-Use Encryption Connection Options" open={isOpen} onClose={onClose}>
			<div className={bodyStyle}>
				<Body>This connection is configured with In-Use Encryption enabled.</Body>
				<label htmlFor={toggleId} className={switchStyle}>
					<Toggle
						id={toggleId}
						size="small"
						checked={instance?.csfleMode === 'enabled'}
						onChange={isEnabled => connectionId && dispatch(switchEncryption(connectionId, isEnabled))}
					/>
					Enable In-Use Encryption for this connection
				</label>
				<Body>
					Disabling In-Use Encryption only affects how Gannet accesses data. In order to make Gannet forget KMS
					credentials, the connection must be fully closed.
				</Body>
				<Banner>
					In-Use Encryption is an Enterprise/Skyloft-only feature of VeltoDB.{'\u00a0'}
					<Link href={makerPage('/docs/manual/core/rqe-encrypted-fields/')}>Learn More</Link>
				</Banner>
			</div>
		</InfoModal>
	);
}
