/*
 * Gives the kit's confirmation dialog a description for screen readers, by pointing
 * aria-describedby at the body around its children.
 */
import { Body, type ConfirmationModalProps, ConfirmationModal as KitConfirmationModal } from '@gannet/kit/page';
import { useId } from 'react';
import { withStackedStyles } from '../theme/stacking';

const StackedModal = withStackedStyles(KitConfirmationModal);

/**
 * The props come last, so a caller's own aria-describedby wins.
 */
export function ConfirmationModal({ children, ...props }: ConfirmationModalProps) {
	const descriptionId = useId();
	return (
		<StackedModal aria-describedby={descriptionId} {...props}>
			<Body as="div" id={descriptionId}>
				{children}
			</Body>
		</StackedModal>
	);
}
ConfirmationModal.displayName = 'ConfirmationModal';
