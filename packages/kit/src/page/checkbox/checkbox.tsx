/*
 * Draws a checkbox as an invisible native input beside a box, mark and ripple that show its state.
 * The input handles focus and keys, while the drawn parts get their styles from checkbox-looks.
 * The value comes from the owner if given, otherwise from state kept here; a click lets the
 * browser toggle the input, and the change handler then tells the owner before it stores anything.
 * The mixed state belongs to the owner alone and is written to the input after every render.
 */
import {
	type ChangeEvent,
	type ComponentPropsWithRef,
	type MouseEvent,
	type ReactNode,
	useLayoutEffect,
	useRef,
	useState,
} from 'react';
import { PalisadeProvider, type Theme, useDarkModeTheme } from '../foundation/provider';
import { useMergeRefs } from '../foundation/ref-hooks';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { useGeneratedId } from '../foundation/value-hooks';
import { focusRingShadows, fontWeightValues, hoverRingShadows } from '../tokens/tokens';
import { Description, Label, useBodyFontSize } from '../typography/typography';
import { boxStyle, markStyle, rippleStyle, stillStyle } from './checkbox-looks';

export interface CheckboxProps extends ComponentPropsWithRef<'input'> {
	/** Without it the checkbox keeps its own value. */
	checked?: boolean;
	/** Shows a dash: some are checked, some aren't. */
	indeterminate?: boolean;
	label?: ReactNode;
	description?: ReactNode;
	/**
	 * Defaults to whether there is a description.
	 */
	bold?: boolean;
	animate?: boolean;
	baseFontSize?: number;
	darkMode?: boolean;
	'data-palid'?: string;
}

const boxClassName = uniqueClassName('check-wrapper');
const inputClassName = uniqueClassName('input');
const rippleClassName = uniqueClassName('ripple');

/**
 * This grid and the label's both have a 14px first column and a gap of 8, so the description
 * starts at 22px, right under the label's text.
 */
const rootStyle = css({
	display: 'grid',
	gridTemplateColumns: '14px 1fr',
	gridTemplateAreas: '"label label" ". description"',
	columnGap: 8,
	alignItems: 'center',
});
/**
 * zIndex 0 makes a stacking context, in which the ripple's -1 puts it behind the box but not
 * behind the page.
 */
const labelStyle = css({
	gridArea: 'label',
	position: 'relative',
	zIndex: 0,
	display: 'grid',
	gridTemplateColumns: '14px 1fr',
	gridTemplateAreas: '"check text"',
	gap: 8,
	alignItems: 'baseline',
	cursor: 'pointer',
});
const notAllowedStyle = css({ cursor: 'not-allowed' });
/**
 * Hidden by size and opacity, as display none would take it out of the tab order.
 */
const inputStyle = css({ position: 'absolute', width: 0, height: 0, margin: 0, opacity: 0, pointerEvents: 'none' });
const boxPlaceStyle = css({ gridArea: 'check', alignSelf: 'center' });
const textStyle = css({ gridArea: 'text', alignSelf: 'baseline' });
const regularStyle = css({ fontWeight: fontWeightValues.regular });
const descriptionStyle = css({ gridArea: 'description' });

/**
 * The ~ reaches only later siblings, so the box must stay after the input within the label.
 */
const ringStyle = (theme: Theme) =>
	css({ [`.${inputClassName}:focus-visible ~ .${boxClassName}`]: { boxShadow: focusRingShadows[theme].default } });
const hoverRingStyle = (theme: Theme) =>
	css({ [`&:hover:not(:focus-within) .${boxClassName}`]: { boxShadow: hoverRingShadows[theme].gray } });
const ringStyles = { light: ringStyle('light'), dark: ringStyle('dark') };
const hoverRingStyles = { light: hoverRingStyle('light'), dark: hoverRingStyle('dark') };

/**
 * Both strokes run at 45 degrees: the first moves 2.12 each way and is 3 long, the second moves
 * 4.24 and is 6 long.
 */
const check = 'M2 5.5L4.12132 7.62132L8.36396 3.37868';
const dash = 'M2 5H8';

export function Checkbox({
	checked: ownChecked,
	indeterminate = false,
	label = '',
	description,
	bold = Boolean(description),
	disabled = false,
	animate = true,
	id: ownId,
	onChange,
	onClick,
	baseFontSize,
	darkMode: ownDarkMode,
	'data-palid': palId = 'pal-checkbox',
	className,
	style,
	ref,
	...rest
}: CheckboxProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const fontSize = useBodyFontSize(baseFontSize) === 16 ? 16 : 14;
	const id = useGeneratedId({ prefix: 'checkbox', id: ownId });
	const labelId = `${id}-label`;
	const [keptChecked, setKeptChecked] = useState(false);
	const checked = ownChecked ?? keptChecked;

	const input = useRef<HTMLInputElement>(null);
	// The mixed state is a DOM property with no attribute for React to set. There is no dependency
	// list, because a click can clear it while the prop stays the same.
	useLayoutEffect(() => {
		if (input.current) input.current.indeterminate = indeterminate;
	});

	const change = (event: ChangeEvent<HTMLInputElement>) => {
		// Read before onChange runs, so a handler that alters the input can't change what is kept.
		const isChecked = event.target.checked;
		event.target.indeterminate = indeterminate; // the browser has cleared it, but that is the owner's decision
		// The input is only aria-disabled, so the browser still toggles it; nothing is stored, and
		// React puts the controlled value back.
		if (disabled) return;
		onChange?.(event);
		if (ownChecked === undefined) setKeptChecked(isChecked);
	};
	const click = (event: MouseEvent<HTMLInputElement>) => {
		if (disabled) return;
		onClick?.(event);
		// Comes after the caller's own onClick, so only handlers further up miss the click.
		if (indeterminate) event.stopPropagation();
	};

	// Keep the fields in this order: it forms the cache key in checkbox-looks.
	const look = {
		theme,
		checked,
		marked: checked || indeterminate,
		disabled,
		animated: animate && !indeterminate,
	};
	// The aria-label stands before rest, so callers can replace it; type, id and checked stand
	// after it and can't be overridden by it. className and style go to the outer div, not to the
	// input.
	return (
		<PalisadeProvider darkMode={darkMode} baseFontSize={fontSize}>
			<div data-palid={palId} className={cx(rootStyle, disabled && notAllowedStyle, className)} style={style}>
				<Label
					id={labelId}
					htmlFor={id}
					disabled={disabled}
					className={cx(labelStyle, ringStyles[theme], disabled ? notAllowedStyle : hoverRingStyles[theme])}
				>
					<input
						// Its own label would be read out together with the visible one, which it stands in.
						aria-label={label === '' ? 'checkbox' : undefined}
						{...rest}
						ref={useMergeRefs([input, ref])}
						type="checkbox"
						id={id}
						checked={checked}
						aria-disabled={disabled}
						aria-checked={indeterminate ? 'mixed' : checked}
						aria-labelledby={labelId}
						className={cx(inputClassName, inputStyle)}
						onChange={change}
						onClick={click}
					/>
					<span className={cx(boxClassName, boxPlaceStyle, boxStyle(look), stillStyle)}>
						<svg
							aria-hidden
							width="10"
							height="10"
							viewBox="0 0 10 10"
							fill="none"
							stroke="currentColor"
							strokeWidth="2"
							strokeLinecap="round"
							strokeLinejoin="round"
							className={cx(markStyle(look), stillStyle)}
						>
							<path d={indeterminate ? dash : check} />
						</svg>
					</span>
					<span className={cx(rippleClassName, rippleStyle(look), stillStyle)} />
					{label !== '' && <span className={cx(textStyle, !bold && regularStyle)}>{label}</span>}
				</Label>
				{description && (
					<Description disabled={disabled} className={descriptionStyle}>
						{description}
					</Description>
				)}
			</div>
		</PalisadeProvider>
	);
}
Checkbox.displayName = 'Checkbox';
