/*
 * Shows a text with a dotted underline and, in a tooltip, the definition that belongs to it. The
 * text is the tooltip's trigger and can take the focus. Its class name is exported because the
 * chip's styles address the text by it.
 */
import type { ReactNode } from 'react';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { Tooltip } from '../tooltip/tooltip';

const { black, blue, gray } = palette;

/**
 * `looks.ts` builds a selector from this name while it loads, so importing `looks.ts` here would
 * close a circle.
 */
export const inlineDefinitionClassName = uniqueClassName('chip-inline-definition');

const termStyle = css({
	borderRadius: 2,
	textDecoration: 'underline dotted 2px',
	textUnderlineOffset: '0.125em',
	'&:hover a': { textDecoration: 'none' },
	'&:focus, &:focus-visible': { outline: `2px solid ${blue.light1}`, outlineOffset: 3 },
});
const termColor = (theme: Theme) => css({ textDecorationColor: theme === 'light' ? black : gray.light2 });
/**
 * Both colours are made once at load; rendering just picks one by theme.
 */
const termColors = { light: termColor('light'), dark: termColor('dark') };

interface InlineDefinitionProps {
	definition: ReactNode;
	children: ReactNode;
	className?: string;
	tooltipClassName?: string;
	darkMode?: boolean;
}

/** An underlined text that explains itself in a tooltip. */
export function InlineDefinition({
	definition,
	children,
	className,
	tooltipClassName,
	darkMode: ownDarkMode,
}: InlineDefinitionProps) {
	// The resolved mode is handed on to the tooltip, so that text and tooltip agree.
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	return (
		<Tooltip
			justify="middle"
			darkMode={darkMode}
			className={tooltipClassName}
			trigger={
				// biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard reaches the definition, too
				<span tabIndex={0} className={cx(inlineDefinitionClassName, termStyle, termColors[theme], className)}>
					{children}
				</span>
			}
		>
			{definition}
		</Tooltip>
	);
}
InlineDefinition.displayName = 'InlineDefinition';
