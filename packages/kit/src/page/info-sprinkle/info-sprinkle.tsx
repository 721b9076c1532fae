/*
 * Puts a round icon button into a Tooltip as its trigger. Dark mode is resolved once, and the
 * result goes both to the tooltip and to the choice of the button's class, so the two agree.
 * Whatever is not meant for the button is handed on to the tooltip.
 */
import type { ComponentPropsWithRef } from 'react';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { focusRingShadows, motionDurations } from '../tokens/tokens';
import { Tooltip, type TooltipProps } from '../tooltip/tooltip';

const { gray } = palette;

export interface InfoSprinkleProps extends Omit<TooltipProps, 'trigger'> {
	triggerProps?: ComponentPropsWithRef<'button'>;
}

/**
 * The reset has to stay first, since the declarations after it build the look up again.
 */
const triggerLook = (theme: Theme, color: string, hoverColor: string) =>
	css({
		all: 'unset',
		display: 'flex',
		borderRadius: '50%',
		cursor: 'pointer',
		color,
		transition: `all ${motionDurations.default}ms ease-in-out`,
		'&:hover': { color: hoverColor },
		'&:focus-visible': { outline: 'none', boxShadow: focusRingShadows[theme].default },
	});
const triggerLooks: Record<Theme, string> = {
	light: triggerLook('light', gray.dark1, gray.dark2),
	dark: triggerLook('dark', gray.light1, gray.light2),
};

/** A small mark beside a label, which explains it in a tooltip. */
export function InfoSprinkle({ triggerProps, darkMode: ownDarkMode, ...rest }: InfoSprinkleProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	// The caller's button props may replace the type and the label, but a class is added to the
	// look.
	return (
		<Tooltip
			{...rest}
			darkMode={darkMode}
			trigger={
				<button
					type="button"
					aria-label="more info"
					{...triggerProps}
					className={cx(triggerLooks[theme], triggerProps?.className)}
				>
					<Icon glyph="InfoWithCircle" role="presentation" />
				</button>
			}
		/>
	);
}
InfoSprinkle.displayName = 'InfoSprinkle';
