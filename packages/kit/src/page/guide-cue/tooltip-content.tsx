/*
 * Draws the dialog of a cue inside a tooltip: an optional title, a body and a primary button, plus
 * a close button and a counter when the cue is a step of a tour. TooltipContent settles the theme,
 * styles the tooltip and passes the rest of its properties on to it, while Content builds the
 * inside and holds the focus trap. The trap stays inactive until a timer has found the container
 * visible.
 */
import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { Button } from '../button/button';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { useFocusTrap } from '../modal/focus-trap';
import { Tooltip, type TooltipProps } from '../tooltip/tooltip';
import { Body, Disclaimer } from '../typography/typography';

const { black, gray } = palette;

/**
 * TooltipContent takes these keys out of TooltipProps, so where both declare a property the type
 * here holds.
 */
interface ContentProps {
	/** Absent for a cue that stands alone. */
	step?: { current: number; of: number; dismiss: () => void };
	title?: ReactNode;
	buttonText: string;
	onButtonClick: () => void;
	children?: ReactNode;
}

const tooltipStyle = css({ cursor: 'auto' });
const stepStyle = css({ padding: '32px 16px 16px' });

/**
 * It has to win over the relative position in IconButton's root style, which is why it goes in
 * through className, the last entry there.
 */
const closeButtonStyle = css({ position: 'absolute', top: 10, right: 10 });
const darkCloseButtonStyle = css({
	color: gray.dark2,
	'&:hover::before, &:active::before': { backgroundColor: gray.light3 },
});
const textStyle = css({ marginBottom: 16 });
const titleStyle = css({ marginBottom: 4 });
const footerStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'flex-end', gap: 16 });

// The tooltip is drawn in the opposite theme, so these stand on a dark ground in the light one.
const bodyColors: Record<Theme, string> = { light: css({ color: gray.light1 }), dark: css({ color: black }) };
const counterColors: Record<Theme, string> = { light: css({ color: gray.base }), dark: css({ color: gray.dark2 }) };

/** Whether the element can be seen by now: an owner may hide a cue as long as what it points at is out of sight. */
function useIsVisible(element: RefObject<HTMLElement | null>): boolean {
	const [isVisible, setIsVisible] = useState(false);
	useEffect(() => {
		// Once the element has been seen no further timer starts, and nothing sets the state back
		// to false until the next mount.
		if (isVisible) return;
		// An element with zero opacity counts as hidden too, so a dialog that fades in isn't taken
		// for visible at its first frame. An empty ref gives false, and the next tick looks again.
		const look = () => setIsVisible(element.current?.checkVisibility({ opacityProperty: true }) ?? false);
		const timer = setInterval(look, 5);
		return () => clearInterval(timer);
	}, [element, isVisible]);
	return isVisible;
}

/** Mounted only while the dialog is open. */
function Content({ step, title, buttonText, onButtonClick, theme, children }: ContentProps & { theme: Theme }) {
	const container = useRef<HTMLDivElement>(null);
	// The primary button is drawn with or without a step, unlike the close button, so the trap can
	// rely on this id for its fallback.
	const buttonId = useGeneratedId({ prefix: 'guide-cue' });
	useFocusTrap(container, {
		active: useIsVisible(container),
		fallbackFocus: `#${buttonId}`,
		endsOnOutsideClick: () => true,
	});
	// With a step of { current: 2, of: 5 } the footer reads "2 of 5".
	return (
		<div ref={container}>
			{step && (
				<IconButton
					aria-label="Close Tooltip"
					className={cx(closeButtonStyle, theme === 'dark' && darkCloseButtonStyle)}
					onClick={step.dismiss}
				>
					<Icon glyph="X" role="presentation" />
				</IconButton>
			)}
			<div className={textStyle}>
				{title && (
					<Body as="h2" id="guide-cue-label" className={titleStyle}>
						<strong>{title}</strong>
					</Body>
				)}
				<Body as="div" id="guide-cue-desc" className={bodyColors[theme]}>
					{children}
				</Body>
			</div>
			<div className={footerStyle}>
				{step && (
					<Disclaimer className={counterColors[theme]}>
						{step.current} of {step.of}
					</Disclaimer>
				)}
				<Button id={buttonId} variant="primary" size="small" onClick={onButtonClick}>
					{buttonText}
				</Button>
			</div>
		</div>
	);
}

/** The dialog of a guide cue, in the form of a tooltip. */
export function TooltipContent({
	step,
	title,
	buttonText,
	onButtonClick,
	darkMode: ownDarkMode,
	className,
	children,
	...rest
}: ContentProps & Omit<TooltipProps, keyof ContentProps>) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	// The role, label and theme come after the rest so that a caller can't replace them. The label
	// is referenced only with a title, because its heading isn't drawn otherwise.
	return (
		<Tooltip
			{...rest}
			darkMode={darkMode}
			role="dialog"
			aria-labelledby={title ? 'guide-cue-label' : undefined}
			className={cx(step && stepStyle, tooltipStyle, className)}
		>
			<Content step={step} title={title} buttonText={buttonText} onButtonClick={onButtonClick} theme={theme}>
				{children}
			</Content>
		</Tooltip>
	);
}
