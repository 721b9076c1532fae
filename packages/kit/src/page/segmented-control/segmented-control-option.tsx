/*
 * Draws one option as a button with the role of a tab, inside a box of the caller's element and an
 * outer div that carries the looks. It holds no state: id, size, theme, selection and tab stop
 * come from the context that the control provides around each option, and a click goes back
 * through `select` with the option's `value`. Without a control around it the context's defaults
 * apply, and a click does nothing.
 */
import { createContext, type ReactElement, type Ref, useContext, useEffect } from 'react';
import { makeOnceLogger } from '../foundation/once-logger';
import { Box, definePolymorphic } from '../foundation/polymorph';
import { type Theme, useBaseFontSize } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { isGlyphElement } from '../icon/create-glyph';
import { bodyFontSizes, type ControlSize } from '../tokens/tokens';
import {
	boxStyle,
	buttonLooks,
	buttonSizes,
	buttonStyle,
	checkedLooks,
	contentStyle,
	glyphStyle,
	idleGlyphStyle,
	largeTextStyle,
	optionLooks,
	optionSizes,
	optionStyle,
	textStyle,
} from './looks';

interface OptionOwnProps {
	/**
	 * Should differ from those of its siblings: the control takes the first option with a matching
	 * value as the selected one.
	 */
	value: string;
	glyph?: ReactElement;
	/**
	 * The control reads this from the element's props as well, to pass over the option when the
	 * arrow keys move.
	 */
	disabled?: boolean;
	/** Chosen beside the one that the control's value names. */
	checked?: boolean;
	/** The panel that the option shows. */
	'aria-controls'?: string;
}

export type SegmentedControlOptionProps = Parameters<typeof SegmentedControlOption>[0];

/** What the control tells each of its options. */
export const OptionStateContext = createContext({
	id: undefined as string | undefined,
	size: 'default' as ControlSize,
	theme: 'light' as Theme,
	ariaControls: undefined as string | undefined,
	isSelected: false,
	isChecked: false,
	isTabStop: false,
	select: (_value: string) => {},
});

const logger = makeOnceLogger();

export const SegmentedControlOption = definePolymorphic<OptionOwnProps>((props, ref) => {
	// `checked` and `id` are taken out so that they don't land on the box. The control reads both
	// from the element and returns the outcome through the context.
	const {
		value,
		glyph,
		disabled = false,
		checked: _checked,
		as = 'div',
		id: _,
		className,
		'aria-label': ariaLabel,
		'aria-controls': ownAriaControls,
		children,
		...rest
	} = props;
	const { id, size, theme, isSelected, isTabStop, select, ...control } = useContext(OptionStateContext);
	// Selected is the one option with the indicator behind it. One that is merely checked gets its
	// ground from `checkedLooks` instead.
	const isChecked = isSelected || control.isChecked;
	const ariaControls = ownAriaControls ?? control.ariaControls;
	const hasLargeText = useBaseFontSize() === bodyFontSizes.Body2 && size === 'default';
	if (!ariaControls) {
		logger.warn(
			'The property `aria-controls` is required on each Segmented Control option, or on the Segmented Control parent.',
		);
	}
	const hasGlyph = isGlyphElement(glyph);
	useEffect(() => {
		if (glyph && !isGlyphElement(glyph)) console.warn('Please provide a Palisade UI Icon or Glyph component.');
	}, [glyph]);
	// Only null and undefined count as no text. Beside a text the glyph is hidden from assistive
	// technology; alone it stays exposed, as it may carry the name.
	const hasText = children != null || !glyph;
	// A box that isn't a div, such as a link, gets a tab index of -1, so that the button stays the
	// option's only tab stop.
	return (
		<div
			ref={ref as Ref<HTMLDivElement>}
			data-pal-checked={isChecked}
			className={cx(
				optionStyle,
				optionLooks[theme],
				!isSelected && isChecked && checkedLooks[theme],
				optionSizes[size],
				className,
			)}
		>
			<Box {...rest} as={as} tabIndex={as === 'div' ? undefined : -1} className={boxStyle}>
				<button
					role="tab"
					type="button"
					id={id}
					tabIndex={isTabStop ? 0 : -1}
					aria-label={ariaLabel}
					aria-selected={isChecked}
					aria-controls={ariaControls}
					disabled={disabled}
					className={cx(buttonStyle, buttonSizes[size], hasLargeText && largeTextStyle, buttonLooks[theme])}
					onClick={() => select(value)}
				>
					<span className={contentStyle}>
						{hasGlyph && (
							<span aria-hidden={hasText || undefined} className={cx(glyphStyle, hasText && idleGlyphStyle)}>
								{glyph}
							</span>
						)}
						{hasText && <span className={textStyle}>{children}</span>}
					</span>
				</button>
			</Box>
		</div>
	);
}, 'SegmentedControlOption');
