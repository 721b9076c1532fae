/*
 * Renders a label in a coloured, rounded box, with an optional glyph before it and a dismiss
 * button after it. `Chip` settles theme and font size, then `shorten` decides whether the label is
 * drawn as it is or cut inside `InlineDefinition`, whose tooltip gets the whole label. The look
 * functions receive the same theme, variant and disabled flag, so the parts match in colour.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { useBodyFontSize } from '../typography/typography';
import { DismissButton, type DismissButtonProps } from './dismiss-button';
import { InlineDefinition } from './inline-definition';
import {
	type ChipVariant,
	chipLook,
	chipSizes,
	chipStyle,
	chipTextClassName,
	textBeforeButtonStyle,
	textLook,
	textStyle,
} from './looks';

export type ChipTruncationLocation = 'end' | 'none';

export interface ChipProps
	extends Omit<ComponentPropsWithRef<'span'>, 'children'>,
		Pick<DismissButtonProps, 'dismissButtonAriaLabel' | 'onDismiss'> {
	label: ReactNode;
	variant?: ChipVariant;
	glyph?: ReactNode;
	disabled?: boolean;
	/** A longer label is cut, and shown whole in a tooltip. Without it labels stay as they are. */
	chipCharacterLimit?: number;
	chipTruncationLocation?: ChipTruncationLocation;
	baseFontSize?: 13 | 16;
	darkMode?: boolean;
}

/** The label's beginning when the label is too long; nothing when it can stay whole. */
function shorten(label: ReactNode, limit: number, location: ChipTruncationLocation): string | undefined {
	// `length` counts UTF-16 units and is never below the number of characters, so a label that
	// passes here is surely short enough. Nodes other than strings cannot be cut.
	if (typeof label !== 'string' || location === 'none' || label.length <= limit) return undefined;
	const characters = Array.from(label);
	// Cutting between code points keeps the emoji from being split. For `naïve 👩 people` a limit
	// of 6 leaves `naïve` and a space, which is trimmed, giving `naïve…`; the ellipsis is not
	// counted.
	return characters.length > limit ? `${characters.slice(0, limit).join('').trimEnd()}…` : undefined;
}

/** A small rounded label, which can offer to be taken away. */
export function Chip({
	label,
	variant = 'gray',
	glyph,
	disabled = false,
	onDismiss,
	dismissButtonAriaLabel,
	chipCharacterLimit = Number.POSITIVE_INFINITY,
	chipTruncationLocation = 'end',
	baseFontSize,
	darkMode: ownDarkMode,
	className,
	...rest
}: ChipProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const fontSize = useBodyFontSize(baseFontSize);
	const shortened = shorten(label, chipCharacterLimit, chipTruncationLocation);
	// `rest` comes after `aria-disabled`, so a caller can replace that attribute, while
	// `className` joins the chip's own classes. The dismiss button gets the uncut label for its
	// name.
	return (
		<PalisadeProvider darkMode={darkMode}>
			<span
				aria-disabled={disabled || undefined}
				{...rest}
				className={cx(chipStyle, chipSizes[fontSize], chipLook(theme, variant, disabled), className)}
			>
				<span
					className={cx(
						chipTextClassName,
						textStyle,
						onDismiss && textBeforeButtonStyle,
						textLook(theme, variant, disabled),
					)}
				>
					{glyph}
					{shortened ? <InlineDefinition definition={label}>{shortened}</InlineDefinition> : label}
				</span>
				{onDismiss && (
					<DismissButton
						label={label}
						variant={variant}
						disabled={disabled}
						onDismiss={onDismiss}
						dismissButtonAriaLabel={dismissButtonAriaLabel}
					/>
				)}
			</span>
		</PalisadeProvider>
	);
}
Chip.displayName = 'Chip';
