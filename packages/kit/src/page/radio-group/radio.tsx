/*
 * Draws one radio button with its label and an optional description below. The real input has no
 * size and is followed by a wrapper with a circle, whose look is picked from theme, `checked` and
 * `disabled`. The component keeps no choice of its own: a change goes to `onChange`, and the
 * circle follows only when `checked` comes back changed. Three generated class names let the
 * label's style reach the input, the wrapper and the circle.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { useGeneratedId } from '../foundation/value-hooks';
import { focusRingShadows, fontWeightValues, hoverRingShadows, motionDurations } from '../tokens/tokens';
import { Description, Label } from '../typography/typography';

const { black, blue, gray, white } = palette;

export type RadioSize = 'xsmall' | 'small' | 'default';

export interface RadioProps extends Omit<ComponentPropsWithRef<'input'>, 'size'> {
	/**
	 * Goes on to the input with the other native props, and is what `RadioGroup` compares with its
	 * own value.
	 */
	value?: string;
	/** In a group that keeps its own value: chosen from the start. */
	default?: boolean;
	size?: RadioSize;
	description?: ReactNode;
	bold?: boolean;
	darkMode?: boolean;
}

/**
 * These carry no style of their own. `ringStyle` needs them to address elements inside the label.
 */
const inputClassName = uniqueClassName('radio-group');
const wrapperClassName = uniqueClassName('radio-group');
const circleClassName = uniqueClassName('radio-group');

const rootStyle = css({
	display: 'grid',
	gridTemplateAreas: '"label label" ". description"',
	columnGap: 8,
});
/**
 * The first column is as wide as the circle. At the default size the description starts at 20 + 8
 * = 28 px, just where the label's text begins after the circle and its margin.
 */
const columnStyles = {
	small: css({ gridTemplateColumns: '14px auto' }),
	default: css({ gridTemplateColumns: '20px auto' }),
};
const labelStyle = css({
	gridArea: 'label',
	display: 'flex',
	alignItems: 'flex-start',
	lineHeight: '20px',
	cursor: 'pointer',
});
const regularStyle = css({ fontWeight: fontWeightValues.regular });
const smallTextStyle = css({ fontSize: 12 });
const notAllowedStyle = css({ cursor: 'not-allowed' });
const descriptionStyle = css({ gridArea: 'description' });
/**
 * Without any size but still rendered, so that the input keeps the focus and the arrow keys.
 */
const inputStyle = css({ width: 0, height: 0, margin: 0, opacity: 0 });

const wrapperStyle = css({ position: 'relative', flexShrink: 0 });
/**
 * The top margin centres a small circle in the label's first line: 3 + 14 + 3 gives the line
 * height of 20 px. The large circle fills the line without one.
 */
const wrapperStyles: Record<RadioSize, string> = {
	xsmall: css({ width: 14, height: 14, marginTop: 3, marginRight: 4 }),
	small: css({ width: 14, height: 14, marginTop: 3, marginRight: 8 }),
	default: css({ width: 20, height: 20, marginRight: 8 }),
};

const circleStyle = css({
	position: 'absolute',
	inset: 0,
	boxSizing: 'border-box',
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
	borderStyle: 'solid',
	borderRadius: '50%',
	transition: `border-color ${motionDurations.default}ms ease-in-out`,
	'&::after': { content: '""', borderRadius: '50%' },
	// The chosen one keeps its colours: high contrast would draw all alike.
	'input:checked + * > &': { forcedColorAdjust: 'none' },
});
/**
 * The dot is centred in what the border leaves. At the default size that is 20 - 2 × 3 = 14 px, so
 * a dot of 8 px has 3 px around it. Both curves go beyond 1, so the dot grows a little past its
 * size before it settles.
 */
const circleSize = (borderWidth: number, dot: number, curve: string) =>
	css({
		borderWidth,
		'&::after': {
			width: dot,
			height: dot,
			transition: `transform ${motionDurations.default}ms cubic-bezier(${curve})`,
		},
	});
const circleSizes = {
	small: circleSize(2, 6, '0.16, 1.54, 0, 1.31'),
	default: circleSize(3, 8, '0.175, 0.885, 0.32, 1.275'),
};

/** Border, ground and dot; a dot without a colour isn't shown. */
const circleLook = (borderColor: string, backgroundColor: string, dot?: string) =>
	css({
		borderColor,
		backgroundColor,
		'&::after': { backgroundColor: dot ?? white, transform: `scale(${dot ? 1 : 0})` },
	});
/**
 * Only `unchecked` has no dot, so choosing a button scales the dot up from nothing. `disabled`
 * does have one, but in the colour of its ground, where it can't be seen; `disabledChecked` gives
 * it a colour that differs from the ground.
 */
const circleLooks: Record<Theme, Record<'unchecked' | 'checked' | 'disabled' | 'disabledChecked', string>> = {
	light: {
		unchecked: circleLook(gray.dark2, white),
		checked: circleLook(blue.base, blue.base, white),
		disabled: circleLook(gray.light2, gray.light3, gray.light3),
		disabledChecked: circleLook(gray.light2, gray.light2, gray.light3),
	},
	dark: {
		unchecked: circleLook(gray.base, black),
		checked: circleLook(blue.light1, blue.light1, white),
		disabled: circleLook(gray.dark2, gray.dark3, gray.dark3),
		disabledChecked: circleLook(gray.dark3, gray.dark3, gray.dark2),
	},
};
/**
 * Sits on the label and works downwards. The hover ring appears only with the pointer on the
 * circle, not on the text, and the focus ring needs the wrapper to come right after the input.
 */
const ringStyle = (theme: Theme) =>
	css({
		[`.${wrapperClassName}:hover > .${circleClassName}`]: { boxShadow: hoverRingShadows[theme].gray },
		[`.${inputClassName}:focus-visible + * > .${circleClassName}`]: { boxShadow: focusRingShadows[theme].default },
	});
const ringStyles = { light: ringStyle('light'), dark: ringStyle('dark') };

/** A round button for one of several choices. Which one is chosen is up to its owner, mostly a `RadioGroup`. */
export function Radio({
	default: _,
	size = 'default',
	checked = false,
	disabled = false,
	description,
	bold = false,
	darkMode: ownDarkMode,
	id: ownId,
	onChange,
	className,
	children,
	...rest
}: RadioProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const id = useGeneratedId({ prefix: 'radio', id: ownId });
	const descriptionId = useGeneratedId();
	// `xsmall` shares the column and the circle of `small`; only its text and the margin beside
	// the circle are smaller.
	const layout = size === 'default' ? 'default' : 'small';
	// `disabled` is looked at first, so a disabled button never gets the blue of a chosen one.
	const look = disabled ? (checked ? 'disabledChecked' : 'disabled') : checked ? 'checked' : 'unchecked';
	return (
		<div className={cx(rootStyle, columnStyles[layout])}>
			<Label
				htmlFor={id}
				darkMode={darkMode}
				disabled={disabled}
				className={cx(
					labelStyle,
					size === 'xsmall' && smallTextStyle,
					!bold && regularStyle,
					disabled ? notAllowedStyle : ringStyles[theme],
					className,
				)}
			>
				<input
					{...rest}
					type="radio"
					id={id}
					checked={checked}
					aria-checked={checked}
					aria-disabled={disabled}
					aria-describedby={description ? descriptionId : undefined}
					className={cx(inputClassName, inputStyle)}
					onChange={event => {
						// With `aria-disabled` alone the input can be focused and still fires
						// changes. They end here: neither the owner nor an ancestor hears of them,
						// and the unchanged `checked` keeps the circle as it is.
						if (disabled) event.stopPropagation();
						else onChange?.(event);
					}}
				/>
				<span className={cx(wrapperClassName, wrapperStyle, wrapperStyles[size])}>
					<span className={cx(circleClassName, circleStyle, circleSizes[layout], circleLooks[theme][look])} />
				</span>
				{children}
			</Label>
			{description && (
				<Description
					id={descriptionId}
					darkMode={darkMode}
					disabled={disabled}
					className={cx(descriptionStyle, disabled && notAllowedStyle)}
				>
					{description}
				</Description>
			)}
		</div>
	);
}
// `RadioGroup` recognises its buttons by this name. Under another one they would be left as they
// are, without the common name, the look and the chosen state.
Radio.displayName = 'Radio';
