import { css, cx, Footer, spacing } from '@gannet/kit/page';
import type { ReactNode } from 'react';
import { Modal, type ModalProps } from './modal';
import { FooterButton, ModalBody, ModalHeader, type ModalVariant } from './modal-parts';

interface FormModalProps extends Omit<ModalProps, 'title' | 'onSubmit' | 'setOpen' | 'shouldClose'> {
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
	/** Stays in sight between what scrolls and the buttons. */
	status?: ReactNode;
	onSubmit: () => void;
	/** Called for the Cancel button and for every other way to close the dialog. */
	onCancel: () => void;
}

/** Room for one line, so that nothing moves under the hands of somebody who types. */
const statusStyle = css({ minHeight: 42, padding: `${spacing[200]}px ${spacing[800]}px 0` });
const bodyWithStatusStyle = css({ maxHeight: 'calc(100vh - 400px)' });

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
	status,
	onSubmit,
	onCancel,
	children,
	...modalProps
}: FormModalProps) {
	return (
		<Modal {...modalProps} shouldClose={() => !cancelDisabled} setOpen={onCancel}>
			<form
				onSubmit={event => {
					event.preventDefault();
					onSubmit();
				}}
			>
				<ModalHeader title={title} subtitle={subtitle} variant={variant} />
				<ModalBody
					variant={variant}
					scroll={scroll}
					minHeight={minBodyHeight}
					className={cx(status !== undefined && bodyWithStatusStyle)}
				>
					{children}
				</ModalBody>
				{status !== undefined && <div className={statusStyle}>{status}</div>}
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
