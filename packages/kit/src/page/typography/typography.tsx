/*
 * Defines the text components of the kit and the rule for their size. Components that adapt ask
 * `useBodyFontSize` for 13 or 16 and use the answer as a key into prebuilt classes, while headings
 * and small print come from one factory and have a fixed look. Theme colours are also prepared as
 * a pair of classes, so rendering mostly means picking and joining them. The order in `cx` matters
 * throughout: later classes override earlier ones, and the caller's own comes last.
 */
import type { ElementType, ReactNode } from 'react';
import { palette } from '../foundation/palette';
import { definePolymorphic, type PolymorphicProps } from '../foundation/polymorph';
import { type Theme, useBaseFontSize, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { bodyFontSizes, colorTokens, fontFamilies, fontWeightValues, textScales } from '../tokens/tokens';

/**
 * The values of the token object, not its names, because the size records are keyed by the
 * numbers.
 */
type BodyFontSize = (typeof bodyFontSizes)[keyof typeof bodyFontSizes];

/** Text has two sizes only: 16 stays 16, every other base font size (the usual 14, too) is set in 13 px. */
export function useBodyFontSize(baseFontSize?: number): BodyFontSize {
	// Read before the choice below, and not inside it, since a hook has to run on every render
	// whether or not a size was passed.
	const enclosing = useBaseFontSize();
	// `||` makes a size of 0 count as not given. With 14 passed inside a provider of 16, the
	// passed 14 wins and the result is 13.
	return (baseFontSize || enclosing) === bodyFontSizes.Body2 ? bodyFontSizes.Body2 : bodyFontSizes.Body1;
}

/** Class names that set a text's size and line height. */
export const bodyFontSizeStyles = { 13: css(textScales.body1), 16: css(textScales.body2) };

/** The same for texts of form fields, whose lines don't grow with them. */
const fieldFontSizeStyles = { 13: css(textScales.body1), 16: css({ fontSize: 16, lineHeight: '20px' }) };

const base = css({ margin: 'unset', fontFamily: fontFamilies.default });
const fieldText = css({ fontFamily: fontFamilies.default, fontWeight: fontWeightValues.regular });

/**
 * Runs the function once per theme when the module loads, giving a record that components index
 * with the current theme.
 */
const themed = (color: (theme: Theme) => string) => ({
	light: css({ color: color('light') }),
	dark: css({ color: color('dark') }),
});
const primary = themed(theme => colorTokens[theme].text.primary.default);
const secondary = themed(theme => colorTokens[theme].text.secondary.default);
const disabledText = themed(theme => colorTokens[theme].text.disabled.default);
const error = themed(theme => colorTokens[theme].text.error.default);
const display = themed(theme => (theme === 'light' ? palette.green.dark2 : palette.gray.light2));

interface ThemedProps {
	darkMode?: boolean;
}

interface SizedProps extends ThemedProps {
	baseFontSize?: number;
}

/**
 * The nested rule gives `strong` and `b` the kit's bold weight in place of the browser's `bolder`,
 * which depends on the weight around it.
 */
const bodyWeights = {
	regular: css({ fontWeight: fontWeightValues.regular, 'strong, b': { fontWeight: fontWeightValues.bold } }),
	medium: css({ fontWeight: fontWeightValues.medium, 'strong, b': { fontWeight: fontWeightValues.bold } }),
	bold: css({ fontWeight: fontWeightValues.bold }),
};

export const Body = definePolymorphic<SizedProps & { weight?: keyof typeof bodyWeights }>(
	({ as: Component = 'p', baseFontSize, darkMode, weight = 'regular', className, ...rest }) => {
		const { theme } = useDarkModeTheme(darkMode);
		// Takes the sizes for running text, where 16px comes with lines of 28px; the field
		// components below use the other record and keep 20px.
		const size = bodyFontSizeStyles[useBodyFontSize(baseFontSize)];
		return <Component {...rest} className={cx(base, size, primary[theme], bodyWeights[weight], className)} />;
	},
	'Body',
);

/**
 * Decides between `p` and `div` for a description. Text mixed with expressions in JSX arrives as
 * an array, so it counts as no text and gets the `div`, as do empty children.
 */
const isText = (node: ReactNode) => typeof node === 'string' || typeof node === 'number';

export const Description = definePolymorphic<SizedProps>(
	({
		children,
		as: Component = isText(children) ? 'p' : 'div',
		baseFontSize,
		darkMode,
		disabled = false,
		className,
		...rest
	}) => {
		const { theme } = useDarkModeTheme(darkMode);
		const size = fieldFontSizeStyles[useBodyFontSize(baseFontSize)];
		// `disabled` was taken out of the props, so it changes the colour alone and isn't passed
		// to the element as an attribute.
		const color = (disabled ? disabledText : secondary)[theme];
		return (
			<Component
				data-palid="pal-description"
				{...rest}
				className={cx(fieldText, css({ marginTop: 0, marginBottom: 0 }), size, color, className)}
			>
				{children}
			</Component>
		);
	},
	'Description',
);

export const Label = definePolymorphic<SizedProps>(
	({ as: Component = 'label', baseFontSize, darkMode, disabled = false, className, ...rest }) => {
		const { theme } = useDarkModeTheme(darkMode);
		// In the class list below, the bold weight has to follow `fieldText`, which sets the
		// regular one.
		const size = fieldFontSizeStyles[useBodyFontSize(baseFontSize)];
		const color = (disabled ? disabledText : primary)[theme];
		return (
			<Component
				data-palid="pal-label"
				{...rest}
				className={cx(fieldText, css({ fontWeight: fontWeightValues.bold }), size, color, className)}
			/>
		);
	},
	'Label',
);

/** The message of a field whose value can't stay. It has the size that the provider sets. */
export const ErrorText = definePolymorphic<ThemedProps>(({ as: Component = 'p', darkMode, className, ...rest }) => {
	const { theme } = useDarkModeTheme(darkMode);
	const size = fieldFontSizeStyles[useBodyFontSize()];
	return <Component {...rest} className={cx(fieldText, css({ marginBlock: 0 }), size, error[theme], className)} />;
}, 'ErrorText');

/** A text of one fixed size. */
const textElement = (
	displayName: string,
	defaultElement: ElementType,
	look: string,
	colors: Record<Theme, string> = primary,
) =>
	definePolymorphic<ThemedProps>(({ as: Component = defaultElement, darkMode, className, ...rest }) => {
		// No size hook is used here, so a provider's base font size leaves these texts as they
		// are. `look` comes after `base`, which is how a headline's serif family replaces the
		// default one.
		const { theme } = useDarkModeTheme(darkMode);
		return <Component {...rest} className={cx(base, look, colors[theme], className)} />;
	}, displayName);

/**
 * Shared by the two largest headings. `H3` leaves it out and so keeps the default family from
 * `base`.
 */
const headline = { fontFamily: fontFamilies.serif, fontWeight: fontWeightValues.regular };

export const H1 = textElement('H1', 'h1', css({ ...headline, fontSize: 48, lineHeight: '64px' }), display);
export const H2 = textElement('H2', 'h2', css({ ...headline, fontSize: 32, lineHeight: '40px' }), display);
export const H3 = textElement(
	'H3',
	'h3',
	css({ fontWeight: fontWeightValues.medium, fontSize: 24, lineHeight: '32px' }),
);
/**
 * The default element is no more than a default: with `as="h4"` the level in the document changes
 * and the look stays.
 */
export const Subtitle = textElement(
	'Subtitle',
	'h6',
	css({ fontWeight: fontWeightValues.bold, fontSize: 18, lineHeight: '24px' }),
);
export const Overline = textElement(
	'Overline',
	'div',
	css({
		fontWeight: fontWeightValues.bold,
		fontSize: 12,
		lineHeight: '20px',
		letterSpacing: '0.4px',
		textTransform: 'uppercase',
	}),
);

/**
 * `small` is inline by default; as a block it takes a line of its own and its line height applies
 * to the whole text.
 */
const SmallPrint = textElement(
	'SmallPrint',
	'small',
	css({ display: 'block', fontSize: 11, lineHeight: '16px', letterSpacing: '0.2px' }),
	secondary,
);

/** Unlike the others it is always the same element. */
export function Disclaimer(props: Omit<PolymorphicProps<ThemedProps>, 'as'>) {
	return <SmallPrint {...props} />;
}
// Set by hand because this is a plain function that doesn't go through `definePolymorphic`, where
// the others pass their name.
Disclaimer.displayName = 'Disclaimer';
