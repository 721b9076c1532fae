/*
 * Lays out a centred column for a view without content: picture, title, explanation, then an
 * action and a link. Only the two texts are required, and what is left out leaves no empty box
 * behind. The dark mode setting picks the colour of the title.
 */
import { Body, css, cx, palette, Subtitle, spacing } from '@gannet/kit/page';
import type { ComponentType, ReactNode } from 'react';
import { useDarkMode } from '../theme/dark-mode';

const { green } = palette;

interface EmptyContentProps {
	/**
	 * The component itself, not an element: it is drawn without props, in a box of at most 80 by
	 * 80 pixels.
	 */
	icon?: ComponentType;
	title: ReactNode;
	subTitle: ReactNode;
	/**
	 * A plain string is set as body text; anything else is drawn as it is.
	 */
	callToAction?: ReactNode;
	callToActionLink?: ReactNode;
	titleClassName?: string;
	subTitleClassName?: string;
}

const containerStyle = css({
	display: 'flex',
	flexDirection: 'column',
	alignItems: 'center',
	margin: '0 auto',
	padding: `88px ${spacing[400]}px ${spacing[400]}px`, // a margin would reach out of what holds this, and make it scroll
	textAlign: 'center',
});
const iconStyle = css({ flex: 'none', maxWidth: 80, maxHeight: 80 });
const titleStyle = css({ marginTop: spacing[200] });
/**
 * Both classes are made once on loading, so a change of theme only swaps one for the other.
 */
const titleColors = { light: css({ color: green.dark2 }), dark: css({ color: green.light1 }) };
const subTitleStyle = css({ marginTop: spacing[200], maxWidth: 384 });
const callToActionStyle = css({ marginTop: spacing[600], maxWidth: 600 });
/**
 * For a link that follows an action. A link alone takes the action's style, and with it the wider
 * gap to the text.
 */
const linkBelowActionStyle = css({ marginTop: spacing[400], maxWidth: 600 });

/** Stands where there is nothing to show yet, and tells what to do about it. */
export function EmptyContent({
	icon: Icon,
	title,
	subTitle,
	callToAction,
	callToActionLink,
	titleClassName,
	subTitleClassName,
}: EmptyContentProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	return (
		<div data-testid="empty-content" className={containerStyle}>
			{Icon && (
				<div className={iconStyle}>
					<Icon />
				</div>
			)}
			<Subtitle as="h2" className={cx(titleStyle, titleColors[theme], titleClassName)}>
				{title}
			</Subtitle>
			<Body className={cx(subTitleStyle, subTitleClassName)}>{subTitle}</Body>
			{callToAction && (
				<div className={callToActionStyle}>
					{typeof callToAction === 'string' ? <Body>{callToAction}</Body> : callToAction}
				</div>
			)}
			{callToActionLink && (
				<div className={callToAction ? linkBelowActionStyle : callToActionStyle}>{callToActionLink}</div>
			)}
		</div>
	);
}
