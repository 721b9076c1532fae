/*
 * Draws the card of a single toast from its record: glyph, title, description, an optional action,
 * a dismiss button and a progress bar. It keeps no state and starts no timer; `onClose` is wired
 * to the dismiss button only, and whoever renders the card handles time and removal. The theme of
 * the page picks one entry from each table of colours, and the card's contents are drawn for the
 * opposite theme. `index` and `isHovered` come from the stack and decide whether the content can
 * be seen.
 */
import clamp from 'lodash/clamp';
import type { ComponentPropsWithRef, ReactNode, SyntheticEvent } from 'react';
import { palette } from '../foundation/palette';
import { PalisadeProvider, type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx, keyframes } from '../foundation/style-instance';
import { glyphs } from '../icon/glyphs';
import { IconButton } from '../icon-button/icon-button';
import { fontFamilies, motionDurations, textScales } from '../tokens/tokens';
import { linksInside } from '../typography/link';
import { Body } from '../typography/typography';

const { black, blue, gray, green, red, white, yellow } = palette;

/**
 * The div's own `title` takes only a string and is left out to make room for any node. `ref` is
 * left out because a record is data; the card's props add it again.
 */
export interface ToastRecord extends Omit<ComponentPropsWithRef<'div'>, 'title' | 'ref'> {
	title?: ReactNode;
	description?: ReactNode;
	variant?: 'success' | 'note' | 'warning' | 'important' | 'progress';
	/** From 0 to 1, for the variant "progress". */
	progress?: number;
	/** Milliseconds after which the toast closes; without them it stays. */
	timeout?: number | null;
	dismissible?: boolean;
	/** Drawn after the text, for the variant "progress" only. */
	actionElement?: ReactNode;
	/** Told of the click on the dismiss button, or of an event "timeout". */
	onClose?: (event: SyntheticEvent<Element>) => void;
	/** The owner removes the toast; the stack only calls `onClose`. */
	isControlled?: boolean;
	darkMode?: boolean;
	/**
	 * JSX accepts such attributes by itself, but an object literal passed to a push needs this
	 * signature to type-check.
	 */
	[dataAttribute: `data-${string}`]: unknown;
}

/**
 * `satisfies` checks the values without widening them, so `timeout` stays a number here although a
 * record may also hold null. The card takes its other defaults from here but not the timeout.
 */
export const toastDefaults = {
	variant: 'note',
	progress: 1,
	timeout: 6000,
	dismissible: true,
} satisfies ToastRecord;

/** The card's ground, which the stack mixes for the cards behind. */
export const toastGround = { light: black, dark: gray.light2 };

/**
 * The keys `light` and `dark` are the names of the page's themes, since the card looks its glyph
 * colour up by theme.
 */
const variants = {
	success: { Glyph: glyphs.CheckmarkWithCircle, light: green.base, dark: green.dark1 },
	note: { Glyph: glyphs.InfoWithCircle, light: blue.light1, dark: blue.base },
	warning: { Glyph: glyphs.Warning, light: red.light1, dark: red.base },
	important: { Glyph: glyphs.ImportantWithCircle, light: yellow.base, dark: yellow.dark2 },
	progress: { Glyph: glyphs.Refresh, light: gray.light2, dark: gray.dark2 },
};

const transition = `${motionDurations.default}ms ease-in-out`;

/**
 * The width leaves 4px on both sides until the window reaches 408px, where the maximum of 400px
 * takes over. Hidden overflow also clips the progress bar to the round corners. As everything is
 * in transition, changes of inline styles are animated too.
 */
const cardStyle = css({
	position: 'fixed',
	left: 4,
	bottom: 4,
	boxSizing: 'border-box',
	width: 'calc(100vw - 8px)',
	maxWidth: 400,
	minHeight: 54,
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'space-between',
	gap: 16,
	padding: '7px 7px 7px 16px',
	border: '1px solid',
	borderRadius: 12,
	boxShadow: '0 18px 18px -15px rgb(6 22 30 / 20%)',
	overflow: 'hidden',
	fontFamily: fontFamilies.default,
	...textScales.body1,
	transformOrigin: 'bottom center',
	transition: `all ${transition}`,
});

/**
 * Named after the page's theme, not the card's look: `light` is the black card on a light page.
 * The link colours are chosen for that ground.
 */
const cardColors = {
	light: cx(
		css({ backgroundColor: toastGround.light, borderColor: gray.dark2 }),
		linksInside(gray.light3, gray.light2),
	),
	dark: cx(css({ backgroundColor: toastGround.dark, borderColor: gray.light1 }), linksInside(gray.dark3, gray.dark2)),
};

const contentStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: 16,
	width: '100%',
	minWidth: 0,
	transition: `opacity ${motionDurations.default}ms ease-out`,
});
/**
 * Fades the content but keeps its room, so a card behind doesn't change its height when the stack
 * fans out.
 */
const hiddenContentStyle = css({ opacity: 0 });

const glyphStyle = css({ flexShrink: 0, width: 24, height: 24 });
/**
 * A flex item doesn't shrink below its content by default; `minWidth: 0` lets long text give way
 * to the glyph and the buttons.
 */
const textStyle = css({ flexGrow: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis' });
const lineStyle = css({ overflow: 'hidden' });
const titleColors = { light: css({ color: white }), dark: css({ color: black }) };
const descriptionColors = { light: css({ color: gray.light2 }), dark: css({ color: gray.dark2 }) };

/**
 * With the negative margin the 24px button takes only 16px of the layout, which keeps it from
 * pushing the text away.
 */
const dismissButtonStyle = css({
	width: 24,
	height: 24,
	margin: -4,
	alignSelf: 'flex-start',
	transition: `color ${transition}`,
	'&:focus': { outline: 'none' },
});
const dismissButtonColors = {
	light: css({ color: gray.base }),
	dark: css({
		color: gray.dark2,
		'&:hover, &:active, &:focus-visible': { '&::before': { backgroundColor: gray.light1 } },
	}),
};

/**
 * `ref` isn't picked out by the component, so it reaches the outer div with the remaining props.
 */
interface InternalToastProps extends ToastRecord {
	ref?: ComponentPropsWithRef<'div'>['ref'];
	/** Position among the drawn toasts, 0 for the newest. */
	index?: number;
	/** The stack is fanned out. */
	isHovered?: boolean;
}

/** The card of one toast. Its colours are the opposite of the page's. */
export function InternalToast({
	id,
	title,
	description,
	variant = toastDefaults.variant,
	progress = toastDefaults.progress,
	timeout,
	dismissible = toastDefaults.dismissible,
	actionElement,
	onClose,
	isControlled: _,
	darkMode,
	className,
	index = 0,
	isHovered = false,
	...rest
}: InternalToastProps) {
	const { darkMode: isDark, theme } = useDarkModeTheme(darkMode);
	// The front card can always be read; those behind show only their ground until the stack fans
	// out. The same value hides the content from screen readers and leaves out the progress bar.
	const isVisible = index === 0 || isHovered;
	const isProgress = variant === 'progress';
	const { Glyph, [theme]: glyphColor } = variants[variant];
	// A timeout of 0, null or undefined counts as none. A progress toast is exempt, as it is
	// expected to stay until its work is done.
	if (!dismissible && !timeout && !isProgress) {
		console.warn(`Toast ${id} may never close. Toast must be \`dismissible\` or have a \`timeout\` value.`);
	}
	// The provider hands the opposite theme to what is nested, such as an action button, because
	// it stands on the inverted ground. Remaining props are spread after the test id and
	// aria-atomic, so a caller can replace those, whereas `className` is merged with the card's
	// own.
	return (
		<PalisadeProvider darkMode={!isDark}>
			<div
				id={id}
				aria-atomic="true"
				data-testid="pal-toast"
				{...rest}
				className={cx(cardStyle, cardColors[theme], className)}
			>
				<div
					data-testid="pal-toast-content"
					aria-hidden={!isVisible}
					className={cx(contentStyle, !isVisible && hiddenContentStyle)}
				>
					<Glyph aria-hidden size={32} fill={glyphColor} className={glyphStyle} />
					<div className={textStyle}>
						<Body data-testid="toast-title" weight="bold" as="div" className={cx(lineStyle, titleColors[theme])}>
							{title}
						</Body>
						{description && (
							<Body
								as="div"
								// Only the title of a progress is read: numbers that grow would never let the reader
								// finish.
								aria-live={isProgress ? 'off' : undefined}
								className={cx(lineStyle, descriptionColors[theme])}
							>
								{description}
							</Body>
						)}
					</div>
					{isProgress && actionElement}
				</div>
				{dismissible && (
					<IconButton
						aria-label="Close Message"
						onClick={onClose}
						darkMode={!isDark}
						data-testid="pal-toast-dismiss-button"
						className={cx(dismissButtonStyle, dismissButtonColors[theme])}
					>
						<glyphs.X aria-hidden role="presentation" />
					</IconButton>
				)}
				{isProgress && isVisible && <ToastProgressBar progress={progress} theme={theme} />}
			</div>
		</PalisadeProvider>
	);
}
InternalToast.displayName = 'InternalToast';

/**
 * The light band covers the first 400px of an 800px tile, so it begins just left of the bar and
 * moves in from there.
 */
const shimmer = keyframes({ from: { backgroundPosition: '-400px 0' }, to: { backgroundPosition: '800px 0' } });

/**
 * Placed against the card, which is itself positioned, so the bar lies along its bottom edge and
 * takes no part in the flex layout.
 */
const trackStyle = css({ position: 'absolute', left: 0, bottom: 0, width: '100%', height: 4 });
const trackColors = {
	light: css({ backgroundColor: gray.dark2 }),
	dark: css({ backgroundColor: gray.light1 }),
};

const fillStyle = css({
	height: 4,
	backgroundSize: '800px 4px',
	transition: `width ${motionDurations.slower}ms ease-in-out`,
	animation: `${shimmer} 4s linear infinite`,
});
/**
 * The colour brightens up to 200px and is plain again from 400px on, so the rest of the tile shows
 * no shine.
 */
const fill = (color: string) =>
	css({
		backgroundColor: color,
		backgroundImage: `linear-gradient(90deg, ${color} 0, #c3e7fe 200px, ${color} 400px)`,
	});
const fillColors = { light: fill('#083c90'), dark: fill('#0498ec') };

export function ToastProgressBar({ progress, theme }: { progress: number; theme: Theme }) {
	// The clamped value feeds both the width and the value that is read out, so they can't
	// disagree: 0.4 gives 40, and 1.7 is cut to 1 and gives 100.
	const percent = 100 * clamp(progress, 0, 1);
	return (
		<div
			role="progressbar"
			aria-label="Progress"
			aria-valuenow={percent}
			aria-valuemin={0}
			aria-valuemax={100}
			className={cx(trackStyle, trackColors[theme])}
		>
			<div className={cx(fillStyle, fillColors[theme])} style={{ width: `${percent}%` }} />
		</div>
	);
}
