/*
 * Draws the button of a select: the chosen text or the placeholder, with a caret on the right,
 * either in the kit's button or in a component handed in for it. Props are laid over one another
 * in order: `rest`, then what is decided here, then `slotProps`, which win. Class names are the
 * exception and are joined.
 */
import type { ComponentType, ReactNode } from 'react';
import { Button, type ButtonProps, ButtonVariant } from '../button/button';
import type { FormFieldState } from '../form-field/form-field-context';
import { useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import type { ControlSize } from '../tokens/tokens';
import { buttonStyles, buttonTextStyle, looks } from './select-looks';

type MenuButtonProps = ButtonProps & {
	size: ControlSize;
	disabled: boolean;
	state: FormFieldState;
	/** What is chosen; without it the placeholder shows. */
	text: ReactNode;
	placeholder: ReactNode;
	textId: string;
	/** Draws the button in place of the kit's. */
	buttonSlot?: ComponentType<ButtonProps>;
	slotProps?: ButtonProps;
};

export function MenuButton({
	size,
	disabled,
	state,
	text,
	placeholder,
	textId,
	buttonSlot: Slot,
	slotProps,
	className,
	...rest
}: MenuButtonProps) {
	const { darkMode, theme } = useDarkModeTheme();
	const look = looks[theme];
	// Disabled beats the state: a disabled field with an error shows no error border. A slot
	// component doesn't get these classes.
	const ownStyle = cx(buttonStyles[size], disabled ? look.disabled : look.states[state]);
	// A disabled button keeps its disabled colour even while the placeholder shows.
	const hasPlaceholder = text === undefined && !disabled;
	const Component = Slot ?? Button;
	return (
		<Component
			data-testid="palisade-ui-select-menubutton"
			{...rest}
			variant={ButtonVariant.Default}
			size={size}
			darkMode={darkMode}
			disabled={disabled}
			rightGlyph={<Icon glyph="CaretDown" className={disabled ? look.disabledGlyph : look.glyph} />}
			{...slotProps}
			className={cx(!Slot && ownStyle, className, slotProps?.className)}
		>
			<span
				id={textId}
				data-palid="pal-select-button_text"
				className={cx(buttonTextStyle, hasPlaceholder && look.placeholder)}
			>
				{text ?? placeholder}
			</span>
		</Component>
	);
}
MenuButton.displayName = 'MenuButton';
