/*
 * Draws the bordered box around a native input and passes the field's identity and accessibility
 * attributes on to that input. The enclosing field is read from context; its size, its state and
 * the theme then pick ready-made classes. The input and the element after it are cloned, so that
 * each carries a marker class. The box's own rules use these markers to style the input and to
 * react to focus inside it, which ties the class constants, the style functions and the rendering
 * together.
 */
import { type ComponentPropsWithRef, cloneElement, type ReactElement } from 'react';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import {
	colorTokens,
	focusRingShadows,
	fontFamilies,
	fontWeightValues,
	hoverRingShadows,
	motionDurations,
} from '../tokens/tokens';
import { type FormFieldState, useFormFieldContext } from './form-field-context';

type AnyElement = ReactElement<{ className?: string } & Record<string, unknown>>;

export interface FormFieldInputWrapperProps extends ComponentPropsWithRef<'div'> {
	/** Shown after the input, usually an icon button. */
	contentEnd?: AnyElement;
	/** The native input. */
	children: AnyElement;
}

/**
 * Both markers must be put on the clones below; without them the selectors built here match
 * nothing.
 */
const inputClassName = uniqueClassName('form-field-input');
const iconClassName = uniqueClassName('form-field-icon');
const input = `.${inputClassName}`;
const icon = `.${iconClassName}`;

/**
 * The input gives up its own border, font and colours and inherits them, so the colours of the box
 * and the text size of the field reach the typed text.
 */
const wrapperStyle = css({
	boxSizing: 'border-box',
	display: 'flex',
	alignItems: 'center',
	gap: 4,
	width: '100%',
	border: '1px solid',
	borderRadius: 6,
	fontFamily: fontFamilies.default,
	fontWeight: fontWeightValues.regular,
	transition: ['border-color', 'box-shadow'].map(name => `${name} ${motionDurations.default}ms ease-in-out`).join(),
	[input]: {
		display: 'block',
		boxSizing: 'border-box',
		width: '100%',
		margin: 0,
		padding: 0,
		border: 'none',
		outline: 'none',
		color: 'inherit',
		backgroundColor: 'inherit',
		fontFamily: 'inherit',
		fontSize: 'inherit',
		lineHeight: 'inherit',
	},
	[`${input}::placeholder`]: { fontWeight: fontWeightValues.regular },
	svg: { minWidth: 16, minHeight: 16 },
});

/**
 * The height includes the border, because the box uses border-box sizing. The end padding shrinks
 * only if the marked end element is a button: at the default size it goes from 12 to 6, while a
 * plain icon keeps 12.
 */
const sizeStyle = (height: number, padding: number, paddingBesideButton: number) =>
	css({
		height,
		paddingInline: padding,
		[`&:has(button${icon})`]: { paddingInlineEnd: paddingBesideButton },
	});
const sizeStyles = {
	xsmall: sizeStyle(22, 8, 4),
	small: sizeStyle(28, 8, 4),
	default: sizeStyle(36, 12, 6),
	large: sizeStyle(48, 12, 8),
};

const backgrounds = { light: palette.white, dark: palette.gray.dark4 };

/** Filled in by the browser, an input would have the browser's colours; a shadow covers its background. */
const autofilled = (color: string, background: string) => ({
	[`${input}:autofill`]: {
		color,
		WebkitTextFillColor: color,
		boxShadow: `0 0 0 100px ${background} inset`,
	},
});

/**
 * The hover ring shows only while focus is outside the box. The focus ring shows for focus inside
 * it, except when the end element itself has the focus; the border then takes the background
 * colour, so that only the ring is seen.
 */
function enabledStyle(theme: Theme, state: FormFieldState) {
	const { text, border } = colorTokens[theme];
	const background = backgrounds[theme];
	const [borderColor, ring] = {
		none: [border.primary.default, hoverRingShadows[theme].gray] as const,
		valid: [border.success.default, hoverRingShadows[theme].green] as const,
		error: [border.error.default, hoverRingShadows[theme].red] as const,
	}[state];
	return css({
		color: text.primary.default,
		backgroundColor: background,
		borderColor,
		[`${input}::placeholder`]: { color: text.placeholder.default },
		'&:hover:not(:focus-within), &:active:not(:focus-within)': { boxShadow: ring },
		[`&:focus-within:not(:has(${icon}:focus))`]: { boxShadow: focusRingShadows[theme].input, borderColor: background },
		...autofilled(text.primary.default, background),
	});
}

/**
 * Has no rings for hover or focus. Without pointer events on the input, the mouse meets the box
 * behind it and shows its cursor, yet the keyboard can still focus the input.
 */
function disabledStyle(theme: Theme) {
	const { text, background, border } = colorTokens[theme];
	return css({
		cursor: 'not-allowed',
		color: text.disabled.default,
		backgroundColor: background.disabled.default,
		borderColor: border.disabled.default,
		[input]: { pointerEvents: 'none' },
		[`${input}::placeholder`]: { color: 'inherit' },
		...autofilled(text.disabled.hover, background.disabled.hover),
	});
}

const byState = (theme: Theme) => ({
	none: enabledStyle(theme, 'none'),
	valid: enabledStyle(theme, 'valid'),
	error: enabledStyle(theme, 'error'),
	disabled: disabledStyle(theme),
});
/**
 * Built once when the module loads, so a render only looks up a class by theme and state.
 */
const looks = { light: byState('light'), dark: byState('dark') };

const inputBoxStyle = css({ width: '100%' });
const endStyle = css({ display: 'flex', alignItems: 'center', gap: 4 });

const iconStyle = (theme: Theme) => css({ color: colorTokens[theme].icon.secondary.default });
/**
 * Used on top of the normal icon colour, so it must come later in cx to win.
 */
const disabledIconStyle = (theme: Theme) => {
	const { disabled } = colorTokens[theme].icon;
	return css({
		color: disabled.default,
		'&:hover, &:active': { color: disabled.hover },
		'&:focus': { color: disabled.focus },
	});
};
const iconStyles = { light: iconStyle('light'), dark: iconStyle('dark') };
const disabledIconStyles = { light: disabledIconStyle('light'), dark: disabledIconStyle('dark') };

const noteStyle = (theme: Theme) =>
	css({
		margin: 0,
		fontSize: 12,
		lineHeight: '12px',
		fontStyle: 'italic',
		fontWeight: fontWeightValues.regular,
		color: colorTokens[theme].text.secondary.default,
	});
const noteStyles = { light: noteStyle('light'), dark: noteStyle('dark') };

/** The bordered box of an input inside a form field, which says what the input is called and how it is doing. */
export function FormFieldInputWrapper({ contentEnd, className, children, ...rest }: FormFieldInputWrapperProps) {
	const { inputProps, size, state, disabled, optional } = useFormFieldContext();
	const { theme } = useDarkModeTheme();
	// The note gives way to a disabled field and to the valid and error states, where the feedback
	// line has a message.
	const hasNote = optional && !disabled && state === 'none';
	// The field's inputProps replace props of the same name on the child, so id, readOnly and the
	// accessibility attributes belong on the field. Class names are joined instead, with the
	// caller's last. The end element likewise takes the field's disabled value in place of its
	// own.
	return (
		<div
			{...rest}
			className={cx(wrapperStyle, sizeStyles[size], looks[theme][disabled ? 'disabled' : state], className)}
		>
			<div className={inputBoxStyle}>
				{cloneElement(children, { ...inputProps, className: cx(inputClassName, children.props.className) })}
			</div>
			{(hasNote || contentEnd) && (
				<div className={endStyle}>
					{hasNote && (
						<p className={noteStyles[theme]} data-palid="pal-form_field-optional" data-testid="pal-form_field-optional">
							Optional
						</p>
					)}
					{contentEnd &&
						cloneElement(contentEnd, {
							'data-palid': 'pal-form_field-content_end',
							'data-testid': 'pal-form_field-content_end',
							disabled,
							className: cx(
								iconClassName,
								iconStyles[theme],
								disabled && disabledIconStyles[theme],
								contentEnd.props.className,
							),
						})}
				</div>
			)}
		</div>
	);
}
FormFieldInputWrapper.displayName = 'FormFieldInputWrapper';
