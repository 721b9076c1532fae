/*
 * Draws code as a table with one row per line and, if asked, a column of line numbers. The text is
 * split by tokenizeLines; a token with classes becomes a span, and a theme class on the
 * surrounding code element gives those classes their colours. Line numbers are worked out even
 * while they are hidden, since highlightLines refers to them.
 */
import { type ComponentPropsWithRef, useMemo } from 'react';
import { useBaseFontSize, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { fontFamilies, textScales } from '../tokens/tokens';
import { tokenizeLines } from './highlight';
import type { Language } from './language';
import { cellStyle, highlightedRowStyles, numberCellStyle, numberColors, tokenColors } from './syntax-styles';

export interface LineOptions {
	showLineNumbers?: boolean;
	/** Number of the first line. */
	lineNumberStart?: number;
	/** Line numbers, or ranges by their first and last number. */
	highlightLines?: (number | [number, number])[];
}

export interface SyntaxProps extends LineOptions, Omit<ComponentPropsWithRef<'code'>, 'children'> {
	children: string;
	language: Language;
}

const codeStyle = css({ color: 'inherit', fontFamily: fontFamilies.code });
const sizes = { normal: css(textScales.code1), large: css(textScales.code2) };
/**
 * The table takes its font and colour from the code element around it, which holds the size and
 * the caller's classes.
 */
const tableStyle = css({ borderSpacing: 0, font: 'inherit', color: 'inherit' });
/** Gives an empty line its height. */
const emptyLineStyle = css({ display: 'inline-block' });

/**
 * Both ends count and may come in either order: [6, 5] covers 5 and 6.
 */
const isWithin = (line: number, [one, other]: [number, number]) =>
	line >= Math.min(one, other) && line <= Math.max(one, other);

/** Code as a table of its lines, coloured by what its parts mean in the language. */
export function Syntax({
	children,
	language,
	showLineNumbers = false,
	lineNumberStart = 1,
	highlightLines = [],
	className,
	...rest
}: SyntaxProps) {
	const { theme } = useDarkModeTheme();
	// Any base size other than 14 gets the large text.
	const size = useBaseFontSize() === 14 ? sizes.normal : sizes.large;
	// Tokens depend on the text and the language alone, so a change of theme or of highlighted
	// lines doesn't run the highlighter again.
	const lines = useMemo(() => tokenizeLines(children, language), [children, language]);
	return (
		<code {...rest} className={cx(tokenColors[theme], codeStyle, size, language, className)}>
			<table role="presentation" className={tableStyle}>
				<tbody>
					{lines.map((tokens, position) => {
						// Empty lines at the start are already gone and aren't counted. With
						// lineNumberStart 3, the line at position 2 has number 5.
						const number = position + lineNumberStart;
						const isHighlighted = highlightLines.some(entry =>
							Array.isArray(entry) ? isWithin(number, entry) : entry === number,
						);
						return (
							<tr key={number} className={isHighlighted ? highlightedRowStyles[theme] : undefined}>
								{showLineNumbers && (
									<td
										className={cx(
											cellStyle,
											numberCellStyle,
											numberColors[theme][isHighlighted ? 'highlighted' : 'normal'],
										)}
									>
										{number}
									</td>
								)}
								<td className={cellStyle}>
									{tokens.map(({ text, className: tokenClass }, index) =>
										tokenClass ? (
											<span key={index} className={tokenClass}>
												{text}
											</span>
										) : (
											text
										),
									)}
									{tokens.length === 0 && <span className={emptyLineStyle} />}
								</td>
							</tr>
						);
					})}
				</tbody>
			</table>
		</code>
	);
}
Syntax.displayName = 'Syntax';
