/*
 * Draws the header, body and footer buttons from which the dialogs are composed. The parts share
 * no state: a dialog has to give the same `variant` to its header and its body, so that their
 * texts line up beside the warning sign. Colours and some distances follow the theme, which each
 * part reads by itself.
 */
import {
	Body,
	css,
	cx,
	fontFamilies,
	fontWeightValues,
	palette,
	spacing,
	textScales,
	useDarkModeTheme,
} from '@gannet/kit/page';
import type { ComponentProps, ReactNode, Ref } from 'react';
import { Icon } from '../wrappers/icon';
import { Button } from '../wrappers/links';

const { black, gray, red } = palette;

export type ModalVariant = 'primary' | 'danger';

/** The texts of a dangerous dialog stand beside the warning sign. */
const besideBadgeStyle = css({ paddingLeft: 78 });

// Names of connections and collections can be longer than a line.
const headerStyle = css({ padding: `${spacing[800]}px ${spacing[800]}px 0`, overflowWrap: 'anywhere' });
const titleStyle = css({ margin: '0 0 10px', fontSize: 24, lineHeight: '32px', fontWeight: fontWeightValues.bold });
const titleColors = { light: css({ color: black }), dark: css({ color: gray.light2 }) };

/**
 * Taken out of the flow, so it needs room kept free for it: it ends at 36 + 32 = 68 pixels, 10
 * before the texts, which begin at 78.
 */
const badgeStyle = css({
	position: 'absolute',
	left: 36,
	top: 32,
	width: 32,
	height: 32,
	borderRadius: '50%',
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
});
const badgeColors = { light: css({ backgroundColor: red.light3 }), dark: css({ backgroundColor: red.dark2 }) };
const badgeGlyphStyle = css({ marginTop: -3 });

export function ModalHeader({
	title,
	subtitle,
	variant = 'primary',
}: {
	title?: ReactNode;
	subtitle?: ReactNode;
	variant?: ModalVariant;
}) {
	const { theme } = useDarkModeTheme();
	const isDanger = variant === 'danger';
	// `besideBadgeStyle` comes after `headerStyle` because it replaces the left part of its
	// padding.
	return (
		<div className={cx(headerStyle, isDanger && besideBadgeStyle)}>
			{isDanger && (
				<div className={cx(badgeStyle, badgeColors[theme])}>
					<Icon
						glyph="Warning"
						role="presentation"
						fill={theme === 'dark' ? red.light3 : red.base}
						className={badgeGlyphStyle}
					/>
				</div>
			)}
			<h1 id="modal-title" data-testid="modal-title" className={cx(titleStyle, titleColors[theme])}>
				{title}
			</h1>
			{subtitle && <Body>{subtitle}</Body>}
		</div>
	);
}

/**
 * The height limit leaves 320 pixels of the window for the rest of the dialog: a window of 800
 * gives the body at most 480. At 480 only 160 would be left, so there the limit is lifted. The
 * header is a `div` as well, so `:first-of-type` gives the top padding only to a body without a
 * header before it.
 */
const bodyStyle = css({
	padding: `0 ${spacing[800]}px ${spacing[100]}px`,
	fontFamily: fontFamilies.default,
	...textScales.body1,
	maxHeight: 'calc(100vh - 320px)',
	overflow: 'auto',
	// too low for an area that scrolls by itself: the whole dialog does
	'@media (max-height: 480px)': { maxHeight: 'none' },
	'&:first-of-type': { paddingTop: spacing[800] },
});
const darkBodyStyle = css({ paddingBottom: spacing[400] });
/**
 * Lifts the clipping but not the height limit, so content that is too tall is drawn beyond the
 * body's edge.
 */
const unclippedStyle = css({ overflow: 'visible' });

export function ModalBody({
	variant = 'primary',
	className,
	scroll = true,
	minHeight,
	children,
	ref,
}: {
	variant?: ModalVariant;
	className?: string;
	/** False lets tall content stand out of the dialog. */
	scroll?: boolean;
	/** Pixels */
	minHeight?: number;
	children?: ReactNode;
	ref?: Ref<HTMLDivElement>;
}) {
	// The order of the classes matters: each later one overrides `bodyStyle`, and the caller's
	// `className` comes last. A `minHeight` of 0 counts as none.
	return (
		<div
			ref={ref}
			style={minHeight ? { minHeight } : undefined}
			className={cx(
				bodyStyle,
				variant === 'danger' && besideBadgeStyle,
				useDarkModeTheme().darkMode && darkBodyStyle,
				!scroll && unclippedStyle,
				className,
			)}
		>
			{children}
		</div>
	);
}

/**
 * The outer margin goes to the left of the first button and to the right of the last. A button
 * that stands alone matches both rules, and the later one wins.
 */
const buttonStyle = (outerMargin: number) =>
	css({
		margin: '0 2px',
		'&:first-of-type': { margin: `0 0 0 ${outerMargin}px` },
		'&:last-of-type': { margin: `0 ${outerMargin}px 0 0` },
	});
/**
 * Made once for both themes. `FooterButton` sets its class after the props, so a `className`
 * passed to it has no effect.
 */
const buttonStyles = { light: buttonStyle(5), dark: buttonStyle(4) };

/** A button at the distance that those of a dialog keep. */
export const FooterButton = (props: ComponentProps<typeof Button>) => (
	<Button {...props} className={buttonStyles[useDarkModeTheme().theme]} />
);
