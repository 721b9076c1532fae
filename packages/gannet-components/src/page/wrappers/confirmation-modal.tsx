import { Body, type ConfirmationModalProps, ConfirmationModal as KitConfirmationModal } from '@gannet/kit/page';
import { withStackedStyles } from '../theme/stacking';

const StackedModal = withStackedStyles(KitConfirmationModal);

export function ConfirmationModal({ children, ...props }: ConfirmationModalProps) {
	return (
		<StackedModal {...props}>
			<Body as="div">{children}</Body>
		</StackedModal>
	);
}
ConfirmationModal.displayName = 'ConfirmationModal';
