/*
 * Draws the kit's refresh glyph and lets a CSS class turn it while `isRefreshing` is set. A `role`
 * from the caller replaces `presentation`, since the other properties are spread after it.
 */
import { css, keyframes } from '@gannet/kit/page';
import type { ComponentProps } from 'react';
import { Icon } from '../wrappers/icon';

const turningStyle = css({ animation: `${keyframes({ to: { transform: 'rotate(360deg)' } })} 1s linear infinite` });

interface RefreshIconProps extends Omit<ComponentProps<typeof Icon>, 'glyph'> {
	isRefreshing: boolean;
}

/** Turns while what it stands for is being loaded again. */
export const RefreshIcon = ({ isRefreshing, ...icon }: RefreshIconProps) => (
	<Icon role="presentation" {...icon} glyph="Refresh" className={isRefreshing ? turningStyle : undefined} />
);
