import { css, cx, Modal, spacing } from '@gannet/gannet-components/page';
import { useState } from 'react';
import { ConnectionForm, type ConnectionFormProps } from './connection-form';
import { type ConnectionFormSettings, ConnectionFormSettingsProvider } from './connection-form-settings';
import { inSmallWindow } from './small-window';

const modalStyle = css({ width: 960, maxWidth: '100%' });
const marginStyle = css({ [inSmallWindow]: { '& > div': { padding: spacing[400] } } });
/** The whole height that the window allows, so that the tabs don't change it. */
const tallStyle = css({ '& form': { height: 'calc(100vh - 160px)', maxHeight: 1152 } });

interface ConnectionFormModalProps extends ConnectionFormProps, ConnectionFormSettings {
	isOpen: boolean;
	/** What the form begins with was typed before, and would be lost with the dialog. */
	isUnsaved?: boolean;
	/** Called with false when the user closes the dialog. */
	setOpen: (isOpen: boolean) => void;
}

/** The form in a dialog. Another connection gets a fresh form. */
export function ConnectionFormModal({ isOpen, isUnsaved = false, setOpen, ...props }: ConnectionFormModalProps) {
	const [isTall, setIsTall] = useState(false);
	if (!isOpen && isTall) setIsTall(false); // the next opening begins with the options closed
	const [isTouched, setIsTouched] = useState(false);
	return (
		<Modal
			open={isOpen}
			setOpen={setOpen}
			isEdited={isUnsaved || isTouched}
			// A field has the focus first, not a link or the button that disconnects: whoever presses Enter twice would
			// lose their work.
			initialFocus=':is(input, textarea):enabled:not([aria-disabled="true"])'
			className={marginStyle}
			contentClassName={cx(modalStyle, isTall && tallStyle)}
			data-testid="connection-form-modal"
		>
			<ConnectionFormSettingsProvider key={props.initialConnectionInfo.id} settings={props}>
				<ConnectionForm {...props} onAdvancedOptionsToggle={setIsTall} onTouchedChange={setIsTouched} />
			</ConnectionFormSettingsProvider>
		</Modal>
	);
}
