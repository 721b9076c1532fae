/*
 * Draws the button that takes a chip away and gives it a name for screen readers, since its X
 * glyph is mere decoration.
 */
import type { MouseEvent, ReactNode } from 'react';
import { useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { type ChipVariant, dismissButtonLook, dismissButtonStyle } from './looks';

export interface DismissButtonProps {
	label: ReactNode;
	variant: ChipVariant;
	disabled?: boolean;
	onDismiss?: (event: MouseEvent<HTMLButtonElement>) => void;
	dismissButtonAriaLabel?: string;
}

/**
 * The caller's text is the name unless it is empty; next comes `Deselect` with a string label, as
 * in `Deselect apples`. An element cannot be put into an attribute, so for such labels plain
 * `Deselect` remains.
 */
export function DismissButton({
	label,
	variant,
	disabled = false,
	onDismiss,
	dismissButtonAriaLabel,
}: DismissButtonProps) {
	const { theme } = useDarkModeTheme();
	return (
		<button
			type="button"
			data-testid="chip-dismiss-button"
			aria-label={dismissButtonAriaLabel || (typeof label === 'string' ? `Deselect ${label}` : 'Deselect')}
			aria-disabled={disabled}
			disabled={disabled}
			onClick={onDismiss}
			className={cx(dismissButtonStyle, dismissButtonLook(theme, variant, disabled))}
		>
			<Icon glyph="X" role="presentation" />
		</button>
	);
}
DismissButton.displayName = 'DismissButton';
