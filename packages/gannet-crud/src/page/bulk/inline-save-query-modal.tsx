/*
 * Draws a "Save" button that opens a small form for a name and hands the trimmed name to `onSave`.
 * The open state and the typed name are kept apart: closing the popover by its own means changes
 * just the first, so the name is there again at the next opening, while saving and "Cancel" go
 * through `finish` and clear both.
 */
import {
	Button,
	css,
	Icon,
	InteractivePopover,
	spacing,
	TextInput,
	VisuallyHidden,
} from '@gannet/gannet-components/page';
import { type FormEvent, useId, useState } from 'react';

const formStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], padding: spacing[300] });

interface InlineSaveQueryModalProps {
	disabled?: boolean;
	onSave: (name: string) => void;
}

/** A button that asks for the name under which the query is kept. */
export function InlineSaveQueryModal({ disabled = false, onSave }: InlineSaveQueryModalProps) {
	const [isOpen, setIsOpen] = useState(false);
	const [name, setName] = useState('');
	const labelId = useId();
	/** Only this loses the name: Escape may have been meant for something else. */
	const finish = () => {
		setIsOpen(false);
		setName('');
	};
	const save = (event: FormEvent) => {
		event.preventDefault();
		// React passes events up through the component tree, so without this a form around the
		// button would get this submit too.
		event.stopPropagation();
		// The same test disables the submit button. A name of nothing but spaces is refused, and
		// `"  old orders "` is saved as `"old orders"`.
		if (!name.trim()) return;
		onSave(name.trim());
		finish();
	};
	return (
		<InteractivePopover
			open={isOpen}
			setOpen={setIsOpen}
			align="top"
			hideCloseButton
			trigger={({ onClick, ref, children }) => (
				<Button
					ref={ref}
					disabled={disabled}
					leftGlyph={<Icon glyph="Favorite" />}
					aria-haspopup="dialog"
					aria-expanded={isOpen}
					data-testid="inline-save-query-modal-opener"
					onClick={onClick}
				>
					Save
					{children}
				</Button>
			)}
		>
			<form className={formStyle} onSubmit={save}>
				<VisuallyHidden id={labelId}>Saved query name</VisuallyHidden>
				<TextInput
					aria-labelledby={labelId}
					sizeVariant="small"
					value={name}
					onChange={({ currentTarget }) => setName(currentTarget.value)}
				/>
				<Button size="small" variant="primary" type="submit" disabled={!name.trim()}>
					Save
				</Button>
				<Button size="small" onClick={finish}>
					Cancel
				</Button>
			</form>
		</InteractivePopover>
	);
}
