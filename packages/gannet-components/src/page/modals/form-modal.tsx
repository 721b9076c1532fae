import { Footer } from '@gannet/kit/page';
import type { ReactNode } from 'react';
import { Modal, type ModalProps } from './modal';
import { FooterButton, ModalBody, ModalHeader, type ModalVariant } from './modal-parts';

interface FormModalProps extends Omit<ModalProps, 'title' | 'onSubmit' | 'setOpen'> {
	title: ReactNode;
	subtitle?: ReactNode;
	submitButtonText: ReactNode;
	cancelButtonText?: ReactNode;
	submitDisabled?: boolean;
	/** Nothing closes the dialog for now. */
	cancelDisabled?: boolean;
	variant?: ModalVariant;
	/** False lets tall content stand out of the dialog. */
	scroll?: boolean;
	/** Pixels */
	minBodyHeight?: number;
	onSubmit: () => void;
	/** Called for the Cancel button and for every other way to close the dialog. */
	onCancel: () => void;
}

/** A form in a dialog, submitted by its button and by Enter. */
export function FormModal({
	title,
	subtitle,
	submitButtonText,
	cancelButtonText = 'Cancel',
	submitDisabled = false,
	cancelDisabled = false,
	variant = 'primary',
	scroll,
	minBodyHeight,
	onSubmit,
	onCancel,
	children,
	...modalProps
}: FormModalProps) {
	return (
		<Modal {...modalProps} setOpen={cancelDisabled ? () => {} : onCancel}>
			<form
				onSubmit={event => {
					event.preventDefault();
					onSubmit();
				}}
			>
				<ModalHeader title={title} subtitle={subtitle} variant={variant} />
				<ModalBody variant={variant} scroll={scroll} minHeight={minBodyHeight}>
					{children}
				</ModalBody>
				<Footer>
					<FooterButton data-testid="submit-button" type="submit" variant={variant} disabled={submitDisabled}>
						{submitButtonText}
					</FooterButton>
					<FooterButton data-testid="cancel-button" disabled={cancelDisabled} onClick={onCancel}>
						{cancelButtonText}
					</FooterButton>
				</Footer>
			</form>
		</Modal>
	);
}
