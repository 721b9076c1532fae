/*
 * Shows a button for each sample dialog and opens the one whose button is clicked. The title of
 * the open dialog is the only state; every way to close a dialog ends in the same `close`, which
 * resets it.
 */
import { Body } from '@gannet/kit/page';
import { type ComponentType, useState } from 'react';
import { Button } from '../wrappers/links';
import { TextInput } from '../wrappers/text-input';
import { FormModal } from './form-modal';
import { InfoModal } from './info-modal';
import { Modal } from './modal';
import { ModalBody, ModalHeader } from './modal-parts';

/**
 * What a sample needs from its owner: it neither opens nor closes by itself.
 */
interface DialogProps {
	open: boolean;
	close: () => void;
}

/**
 * The keys are button text, React key and the value of the state at once, so they must be
 * distinct.
 */
const dialogs: Record<string, ComponentType<DialogProps>> = {
	// Submitting just closes the dialog, as cancelling does.
	Form: ({ open, close }) => (
		<FormModal
			open={open}
			isEdited={false}
			onSubmit={close}
			onCancel={close}
			title="Create Database"
			subtitle="It begins with one collection."
			submitButtonText="Create"
		>
			<TextInput label="Database Name" />
		</FormModal>
	),
	'Dangerous form': ({ open, close }) => (
		<FormModal
			open={open}
			isEdited={false}
			onSubmit={close}
			onCancel={close}
			title="Drop Index"
			submitButtonText="Drop"
			variant="danger"
			submitDisabled
		>
			<TextInput label="Name of the index" />
		</FormModal>
	),
	// Has no `isEdited`, which `InfoModal` sets itself.
	Information: ({ open, close }) => (
		<InfoModal open={open} onClose={close} title="Imported">
			100 documents are in the collection now.
		</InfoModal>
	),
	'Without a button': ({ open, close }) => (
		<InfoModal open={open} onClose={close} title="Imported" showCloseButton={false}>
			100 documents are in the collection now.
		</InfoModal>
	),
	'Full screen, long text': ({ open, close }) => (
		<Modal open={open} isEdited={false} setOpen={close} fullScreen>
			<ModalHeader title="Plan" />
			<ModalBody>
				{Array.from({ length: 60 }, (_, index) => (
					<Body key={String(index)}>Stage {index + 1}</Body>
				))}
			</ModalBody>
		</Modal>
	),
};

function Dialogs() {
	// Holds one title, so no two dialogs are open together.
	const [open, setOpen] = useState('');
	// All dialogs stay mounted and only `open` changes, which gives a closing one the time to fade
	// out.
	return Object.entries(dialogs).map(([title, Dialog]) => (
		<div key={title}>
			<Button onClick={() => setOpen(title)}>{title}</Button>
			<Dialog open={open === title} close={() => setOpen('')} />
		</div>
	));
}

/**
 * A single entry for all dialogs, since they share the state.
 */
export default { Dialogs };
