import { css, Modal } from '@gannet/gannet-components/page';
import { ConnectionForm, type ConnectionFormProps } from './connection-form';
import { type ConnectionFormSettings, ConnectionFormSettingsProvider } from './connection-form-settings';

const modalStyle = css({ width: 960 });

interface ConnectionFormModalProps extends ConnectionFormProps, ConnectionFormSettings {
	isOpen: boolean;
	/** Called with false when the user closes the dialog. */
	setOpen: (isOpen: boolean) => void;
}

/** The form in a dialog. Another connection gets a fresh form. */
export function ConnectionFormModal({ isOpen, setOpen, ...props }: ConnectionFormModalProps) {
	return (
		<Modal
			open={isOpen}
			setOpen={setOpen}
			// Otherwise the button that disconnects would have the focus, and whoever presses Enter twice lose their work.
			initialFocus={props.disableEditingConnectedConnection ? 'input' : undefined}
			contentClassName={modalStyle}
			data-testid="connection-form-modal"
		>
			<ConnectionFormSettingsProvider key={props.initialConnectionInfo.id} settings={props}>
				<ConnectionForm {...props} />
			</ConnectionFormSettingsProvider>
		</Modal>
	);
}
