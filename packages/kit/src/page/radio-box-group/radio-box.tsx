/*
 * Draws a framed radio button: an invisible input, followed by a `div` that carries all of the
 * look, both inside a label that passes clicks on to the input. Inside a group the context decides
 * about size, name, theme and, once it has a value, about being chosen; outside one the box goes
 * by its own props. A change runs through the box's own `onChange` first and then through the
 * group's.
 */
import { type ChangeEventHandler, type ComponentPropsWithRef, createContext, useContext } from 'react';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import {
	focusRingShadows,
	fontFamilies,
	fontWeightValues,
	hoverRingShadows,
	motionDurations,
	textScales,
} from '../tokens/tokens';

const { black, gray, green, white } = palette;

/** How wide a box is: 169 px, as wide as its content, or a share of the row. */
export const RadioBoxSize = { Default: 'default', Compact: 'compact', Full: 'full' } as const;
export type RadioBoxSize = (typeof RadioBoxSize)[keyof typeof RadioBoxSize];

/** These are the label's, the others the input's. */
type LabelEvents = 'onMouseEnter' | 'onMouseLeave' | 'onFocus' | 'onBlur' | 'onClick';

/**
 * The native `size` of an input is a number, so it has to go before the named sizes can take its
 * place.
 */
export interface RadioBoxProps
	extends Omit<ComponentPropsWithRef<'input'>, 'size' | LabelEvents>,
		Pick<ComponentPropsWithRef<'label'>, LabelEvents> {
	value?: string;
	/** Chosen as long as its group has no value. */
	default?: boolean;
	/** Inside a group, size, name and theme are the group's. */
	size?: RadioBoxSize;
	darkMode?: boolean;
}

/** What a group tells its boxes. */
export const RadioBoxGroupContext = createContext<
	| {
			/**
			 * Undefined as long as nothing was chosen and the owner gives none; the boxes then
			 * fall back on `checked` and `default`.
			 */
			value?: string;
			name: string;
			size: RadioBoxSize;
			darkMode: boolean;
			onChange: ChangeEventHandler<HTMLInputElement>;
	  }
	| undefined
>(undefined);

const labelStyle = css({
	position: 'relative',
	display: 'flex',
	fontFamily: fontFamilies.default,
	'&:not(:last-of-type)': { marginRight: 12 },
});
const growingStyle = css({ flex: 1 });
/**
 * Transparent rather than `display: none`, which would take the input out of reach of the focus
 * and the arrow keys.
 */
const inputStyle = css({ position: 'absolute', opacity: 0, pointerEvents: 'none' });

const boxStyle = css({
	boxSizing: 'border-box',
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
	padding: '16px 24px',
	...textScales.body1,
	fontWeight: fontWeightValues.bold,
	textAlign: 'center',
	overflowWrap: 'break-word',
	border: `1px solid ${gray.base}`,
	borderRadius: 6,
	cursor: 'pointer',
	transition: ['border-color', 'box-shadow'].map(name => `${name} ${motionDurations.default}ms ease-in-out`).join(),
});
/**
 * `compact` has 12 px on either side instead of the 24 px of `boxStyle`. `full` grows inside its
 * label, which needs `growingStyle` to grow in the row in turn.
 */
const boxSizes: Record<RadioBoxSize, string> = {
	default: css({ width: 169 }),
	compact: css({ paddingInline: 12 }),
	full: css({ flex: 1 }),
};

/**
 * Builds both looks for one theme. The focus ring relies on the box being the element right after
 * the input, as the selector uses `+`.
 */
const look = (theme: Theme, backgroundColor: string, color: string, disabled: Record<string, string>) => ({
	enabled: css({
		color,
		backgroundColor,
		'&:hover, &:active': { boxShadow: hoverRingShadows[theme].gray },
		'input:focus-visible + &': { borderColor: gray.base, boxShadow: focusRingShadows[theme].default },
	}),
	disabled: css({ ...disabled, fontWeight: fontWeightValues.regular, cursor: 'not-allowed' }),
});
const looks = {
	light: look('light', white, black, {
		color: gray.base,
		backgroundColor: gray.light2,
		borderColor: gray.light1,
	}),
	dark: look('dark', gray.dark4, gray.light2, {
		color: gray.dark1,
		backgroundColor: gray.dark3,
		borderColor: gray.dark2,
	}),
};
/**
 * Hover and active are named too, so that the grey hover ring doesn't replace the green one while
 * the pointer is on a chosen box.
 */
const checkedStyle = css({
	'&, &:hover, &:active': { borderColor: 'transparent', boxShadow: `0 0 0 3px ${green.dark1}` },
	// The border takes the place of the shadow, which high contrast doesn't draw.
	'@media (forced-colors: active)': { borderWidth: 4 },
});

/** A framed content that can be chosen, mostly one of several in a `RadioBoxGroup`. */
export function RadioBox({
	value,
	checked,
	default: isDefault = false,
	disabled = false,
	id: ownId,
	size: ownSize = RadioBoxSize.Default,
	name,
	darkMode,
	onChange,
	onMouseEnter,
	onMouseLeave,
	onFocus,
	onBlur,
	onClick,
	className,
	children,
	...rest
}: RadioBoxProps) {
	const group = useContext(RadioBoxGroupContext);
	const { theme } = useDarkModeTheme(group?.darkMode ?? darkMode);
	const id = useGeneratedId({ prefix: 'radio-box', id: ownId });
	const size = group?.size ?? ownSize;
	// With a group value of `b`, the box `b` is chosen and a `default` box `a` isn't, whatever its
	// `checked` says. With no group value, `checked` comes before `default`, so `checked={false}`
	// wins over `default`.
	const isChecked = group?.value === undefined ? (checked ?? isDefault) : group.value === value;
	const change: ChangeEventHandler<HTMLInputElement> = event => {
		// The input has only `aria-disabled`, so the browser still fires its change. Stopping here
		// keeps the group and its ancestors from hearing of it, and `checked` stays as it was
		// rendered.
		if (disabled) return event.stopPropagation();
		// The box's own handler comes first: a click on `b` is reported by the box and then by the
		// group.
		onChange?.(event);
		group?.onChange(event);
	};
	return (
		// biome-ignore lint/a11y/useKeyWithClickEvents: keys go to the input.
		<label
			htmlFor={id}
			className={cx(labelStyle, size === 'full' && growingStyle, className)}
			onMouseEnter={onMouseEnter}
			onMouseLeave={onMouseLeave}
			onFocus={onFocus}
			onBlur={onBlur}
			onClick={onClick}
		>
			<input
				{...rest}
				type="radio"
				id={id}
				name={group?.name ?? name}
				value={value}
				checked={isChecked}
				aria-checked={isChecked}
				aria-disabled={disabled}
				className={inputStyle}
				onChange={change}
			/>
			<div
				className={cx(
					boxStyle,
					boxSizes[size],
					looks[theme][disabled ? 'disabled' : 'enabled'],
					isChecked && !disabled && checkedStyle,
				)}
			>
				{children}
			</div>
		</label>
	);
}
RadioBox.displayName = 'RadioBox';
