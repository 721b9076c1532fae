import { type KeyboardEvent, type MouseEvent, useContext } from 'react';
import { Chip } from '../chip/chip';
import { keyNames } from '../foundation/events';
import { cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { ComboboxContext } from './combobox-context';
import { chipStyles, scrolledChipStyle } from './looks';

export const comboboxChipClassName = uniqueClassName('combobox-chip');

const removingKeys = new Set<string>([keyNames.Delete, keyNames.Backspace, keyNames.Enter, keyNames.Space]);

interface ComboboxChipProps {
	displayName: string;
	onRemove: () => void;
	onFocus: () => void;
}

/** A chosen value. */
export function ComboboxChip({ displayName, onRemove, onFocus }: ComboboxChipProps) {
	const { size, overflow, disabled, chipCharacterLimit = 12, chipTruncationLocation } = useContext(ComboboxContext);
	const isScrolled = overflow === 'scroll-x';
	return (
		<Chip
			label={displayName}
			// Not an option: what lies inside one isn't there for screen readers, and this has a button.
			role="listitem"
			data-testid="pal-combobox-chip"
			variant="gray"
			baseFontSize={13}
			chipCharacterLimit={chipCharacterLimit}
			chipTruncationLocation={isScrolled ? 'none' : chipTruncationLocation}
			disabled={disabled}
			tabIndex={-1}
			className={cx(comboboxChipClassName, chipStyles[size], isScrolled && scrolledChipStyle)}
			onClick={({ target }: MouseEvent) => {
				if (!(target as Element).closest('button')) onFocus();
			}}
			onKeyDown={(event: KeyboardEvent) => {
				if (disabled || !removingKeys.has(event.key)) return;
				// The key ends here: the focus is on another button by the time that it would press one.
				event.preventDefault();
				onRemove();
			}}
			onDismiss={onRemove}
		/>
	);
}
ComboboxChip.displayName = 'ComboboxChip';
