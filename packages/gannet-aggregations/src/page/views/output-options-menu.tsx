import { writeClipboard } from '@gannet/desktop-runtime/page';
import type { Document } from '@gannet/document-model';
import { DropdownMenuButton } from '@gannet/gannet-components/page';
import { setAllExpanded } from '@gannet/gannet-crud/views';

interface OutputOptionsMenuProps {
	docs: readonly Document[];
	/** A button without a text shows only a caret. */
	buttonText?: string;
}

/** Opens or closes the fields of all documents that are shown. */
export const OutputOptionsMenu = ({ docs, buttonText = '' }: OutputOptionsMenuProps) => (
	<DropdownMenuButton
		data-testid="output-options"
		buttonText={buttonText}
		buttonProps={{ size: 'xsmall', 'aria-label': 'Output Options', title: 'Output Options' }}
		actions={[
			{ action: 'collapse', label: 'Collapse all fields' },
			{ action: 'expand', label: 'Expand all fields' },
		]}
		onAction={action => setAllExpanded(docs, action === 'expand')}
	/>
);

/** What the copy button of a document does. */
export const copyDocument = (document: Document) => writeClipboard(document.toEJSON());
