/*
 * Draws a thin line across the full width, in a grey that follows the dark mode.
 */
import { css, cx, palette } from '@gannet/kit/page';
import type { ComponentPropsWithRef } from 'react';
import { useDarkMode } from '../theme/dark-mode';

const ruleStyle = css({ width: '100%', height: 0, borderTop: '1px solid' });
const colors = {
	light: css({ borderColor: palette.gray.light2 }),
	dark: css({ borderColor: palette.gray.dark2 }),
};

export function HorizontalRule({ className, ...rest }: ComponentPropsWithRef<'div'>) {
	// className is kept out of the rest, so it adds to the line's own classes instead of replacing
	// them.
	return <div {...rest} className={cx(ruleStyle, colors[useDarkMode() ? 'dark' : 'light'], className)} />;
}
HorizontalRule.displayName = 'HorizontalRule';
