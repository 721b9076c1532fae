/*
 * Shows a modal that offers nothing but to close it.
 */
import { Modal, ModalFooter, ModalFooterButton, ModalHeader } from '@gannet/gannet-components/page';

/** Says that there is one import and one export at a time. */
export function InProgressDialog({
	operation,
	open,
	onClose,
	'data-testid': testId,
}: {
	operation: 'import' | 'export';
	open: boolean;
	onClose: () => void;
	'data-testid': string;
}) {
	// Both the button and the modal's own way of closing end in onClose. The modal keeps no state,
	// so it goes away when the owner sets open to false. The operation changes just the wording.
	return (
		<Modal open={open} setOpen={onClose} isEdited={false} data-testid={testId}>
			<ModalHeader
				title={`Sorry, currently only one ${operation} operation is possible at a time`}
				subtitle={
					operation === 'import'
						? 'Import is disabled as there is an import already in progress.'
						: 'Export is disabled as there is an export already in progress.'
				}
			/>
			<ModalFooter>
				<ModalFooterButton onClick={onClose}>Cancel</ModalFooterButton>
			</ModalFooter>
		</Modal>
	);
}
