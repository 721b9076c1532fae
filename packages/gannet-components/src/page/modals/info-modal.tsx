/*
 * Puts a title, a text and an optional Close button into a `Modal`. The button calls `onClose`
 * directly, while Escape and the close icon go through the checks of `Modal` first.
 */
import { css, cx, Footer, spacing } from '@gannet/kit/page';
import type { ReactNode } from 'react';
import { Modal, type ModalProps } from './modal';
import { FooterButton, ModalBody, ModalHeader } from './modal-parts';

/**
 * `isEdited` can't be passed: a message holds nothing to lose, so closing it is never questioned.
 */
interface InfoModalProps extends Omit<ModalProps, 'title' | 'setOpen' | 'isEdited'> {
	title: ReactNode;
	subtitle?: ReactNode;
	/**
	 * False removes the whole footer; the icon and Escape still close the dialog.
	 */
	showCloseButton?: boolean;
	closeButtonText?: ReactNode;
	/** Called for every way to close the dialog. */
	onClose: () => void;
}

/**
 * Makes up for the room below the text that the footer would have taken.
 */
const withoutFooterStyle = css({ paddingBottom: spacing[800] });

/** A message in a dialog. */
export function InfoModal({
	title,
	subtitle,
	showCloseButton = true,
	closeButtonText = 'Close',
	onClose,
	contentClassName,
	children,
	...modalProps
}: InfoModalProps) {
	return (
		<Modal
			{...modalProps}
			isEdited={false}
			setOpen={onClose}
			contentClassName={cx(!showCloseButton && withoutFooterStyle, contentClassName)}
		>
			<ModalHeader title={title} subtitle={subtitle} />
			<ModalBody>{children}</ModalBody>
			{showCloseButton && (
				<Footer>
					<FooterButton data-testid="close-button" onClick={onClose}>
						{closeButtonText}
					</FooterButton>
				</Footer>
			)}
		</Modal>
	);
}
