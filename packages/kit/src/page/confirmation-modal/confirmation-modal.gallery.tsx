/*
 * Shows the confirmation modal in its plain and its dangerous look, each behind a button that
 * opens it.
 */
import { useState } from 'react';
import { Button } from '../button/button';
import { ConfirmationModal, type ConfirmationModalProps } from './confirmation-modal';

function Opener({ name, ...props }: ConfirmationModalProps & { name: string }) {
	const [open, setOpen] = useState(false);
	// Both answers merely hide the modal, which never closes itself; the open state belongs to
	// Opener.
	const close = () => setOpen(false);
	return (
		<>
			<Button onClick={() => setOpen(true)}>{name}</Button>{' '}
			<ConfirmationModal {...props} open={open} onConfirm={close} onCancel={close}>
				Everything in it is lost.
			</ConfirmationModal>
		</>
	);
}

export default {
	variants: () => (
		<>
			<Opener name="Default" title="Rename the collection?" />
			<Opener name="Danger" title="Drop the collection?" variant="danger" buttonText="Drop" requiredInputText="stars" />
		</>
	),
};
