/*
 * Draws an action as an icon button. The label is not visible text but the accessible name, and
 * whatever else the caller passes, such as a title, a click handler or "data-action", goes on to
 * the button.
 */
import { css, cx } from '@gannet/kit/page';
import type { ComponentProps } from 'react';
import { IconButton } from '../wrappers/links';
import { type ActionLooks, actionIcon, type ItemAction } from './actions';

const sizes = { default: '', small: css({ width: 24, height: 24 }), xsmall: css({ width: 20, height: 20 }) };
// Without a line of text the block is as high as its glyph.
const glyphStyle = css({ flex: 'none', fontSize: 0, lineHeight: 0 });

interface ActionButtonProps extends ActionLooks, Pick<ItemAction, 'icon' | 'label'> {}

export function ActionButton({
	icon,
	label,
	iconSize = 'default',
	iconClassName,
	iconStyle,
	children,
	...rest
}: ActionButtonProps & Omit<ComponentProps<typeof IconButton>, keyof ActionButtonProps>) {
	// The name, class and style come after the spread, so a `className` or `style` among the other
	// properties gives way to `iconClassName` and `iconStyle`.
	return (
		<IconButton {...rest} aria-label={label} className={cx(sizes[iconSize], iconClassName)} style={iconStyle}>
			<div role="presentation" className={glyphStyle}>
				{actionIcon(icon, iconSize)}
			</div>
			{children}
		</IconButton>
	);
}
