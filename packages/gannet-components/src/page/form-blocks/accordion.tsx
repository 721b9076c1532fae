/*
 * Renders a heading button and, only while it is open, the section under it. The open state comes
 * from the owner if `open` is given and from the component otherwise; a click tells both. The ids
 * tie the two elements together for assistive technology: the button names the region it controls,
 * and the region takes its name from the button.
 */
import { css, cx, Description, palette, spacing, useDarkModeTheme } from '@gannet/kit/page';
import { type ComponentPropsWithRef, type ReactNode, useId, useState } from 'react';
import { Icon } from '../wrappers/icon';
import { useReveal } from './use-reveal';

const { blue, gray, white } = palette;

const headingStyle = css({
	display: 'flex',
	alignItems: 'center',
	padding: `${spacing[100]}px 0`,
	border: 'none',
	borderRadius: 6,
	background: 'none',
	fontSize: 14,
	fontWeight: 'bold',
	cursor: 'pointer',
	boxShadow: '0 0 0 0 transparent',
	transition: 'box-shadow 150ms ease-in-out',
	'&:focus-visible': { outline: 'none', boxShadow: `0 0 0 3px ${blue.light1}` },
});
const headingColors = { light: css({ color: gray.dark2 }), dark: css({ color: white }) };
const glyphStyle = css({ boxSizing: 'content-box', padding: '2px 2px 2px 0' });
const hintStyle = css({ marginLeft: spacing[100] });

/** A section that its heading opens and closes. */
export function Accordion({
	text,
	hintText,
	textClassName,
	open,
	setOpen,
	defaultOpen = false,
	children,
	...rest
}: Omit<ComponentPropsWithRef<'button'>, 'children'> & {
	text: ReactNode;
	hintText?: ReactNode;
	textClassName?: string;
	/** Leaves it to the owner whether the section is open. */
	open?: boolean;
	setOpen?: (open: boolean) => void;
	/**
	 * Read on the first render only; later changes have no effect.
	 */
	defaultOpen?: boolean;
	children?: ReactNode;
}) {
	const id = useId();
	const regionId = `${id}-region`;
	const { theme } = useDarkModeTheme();
	const [ownOpen, setOwnOpen] = useState(defaultOpen);
	// Only a missing `open` falls back to the own state: `false` is an answer of the owner and
	// keeps the section closed.
	const isOpen = open ?? ownOpen;
	const section = useReveal(isOpen);
	return (
		<>
			<button
				{...rest}
				type="button"
				id={id}
				aria-expanded={isOpen}
				aria-controls={regionId}
				className={cx(headingStyle, headingColors[theme], textClassName)}
				onClick={() => {
					// Follows the click even when the owner decides, but stays without effect
					// while `open` is given.
					setOwnOpen(!isOpen);
					setOpen?.(!isOpen);
				}}
			>
				<Icon glyph={isOpen ? 'ChevronDown' : 'ChevronRight'} role="presentation" className={glyphStyle} />
				{text}
				{hintText && (
					<Description as="span" className={hintStyle}>
						{hintText}
					</Description>
				)}
			</button>
			{isOpen && (
				<section ref={section} id={regionId} aria-labelledby={id}>
					{children}
				</section>
			)}
		</>
	);
}
