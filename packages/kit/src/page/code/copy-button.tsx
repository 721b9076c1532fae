/*
 * Puts a text on the clipboard at a click and shows for a moment how that went. A click runs
 * copy(), which stores an outcome; the render derives the tooltip, the glyph, the colours and a
 * hidden alert from it, and the effect clears it again. No outcome means the resting look.
 */
import { useEffect, useState } from 'react';
import { palette } from '../foundation/palette';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { VisuallyHidden } from '../foundation/visually-hidden';
import { glyphs } from '../icon/glyphs';
import { IconButton } from '../icon-button/icon-button';
import { Tooltip } from '../tooltip/tooltip';

const { gray, green, white } = palette;

const restStyles = { light: css({ color: gray.base }), dark: css({ color: gray.light1 }) };

const copied = (color: string, backgroundColor: string) =>
	css({
		'&, &:hover, &:active, &:focus, &:focus-visible': {
			color,
			backgroundColor,
			'&::before': { backgroundColor },
		},
	});
const copiedStyles = { light: copied(white, green.dark1), dark: copied(gray.dark3, green.base) };

const outcomes = { copied: 'Copied!', failed: "Couldn't copy" };
/** Milliseconds that the outcome is shown. */
const outcomeDuration = 1500;

/** Copies a text and says so only once it is on the clipboard. */
export function CopyButton({ contents, onCopy }: { contents: string; onCopy?: () => void }) {
	const { theme } = useDarkModeTheme();
	const [outcome, setOutcome] = useState<keyof typeof outcomes>();
	// The timer starts when an outcome appears and is dropped on unmount. New contents start the
	// full time again; a second click with the same outcome doesn't, since the state stays equal.
	useEffect(() => {
		if (!outcome) return;
		const timer = setTimeout(() => setOutcome(undefined), outcomeDuration);
		return () => clearTimeout(timer);
	}, [outcome, contents]);

	async function copy() {
		// The caller hears of the click before the write, so also when that fails.
		onCopy?.();
		try {
			// Where the browser offers no clipboard, this line throws inside the block, so that
			// too ends as a failure.
			await navigator.clipboard.writeText(contents);
			setOutcome('copied');
		} catch {
			setOutcome('failed');
		}
	}

	const isCopied = outcome === 'copied';
	const Glyph = isCopied ? glyphs.Checkmark : glyphs.Copy;
	return (
		<Tooltip
			data-testid="code_copy-button_tooltip"
			justify="middle"
			trigger={
				<IconButton
					data-testid="code_copy-button"
					aria-label="Copy"
					onClick={() => void copy()}
					className={cx(restStyles[theme], isCopied && copiedStyles[theme])}
				>
					<Glyph role="presentation" />
					{outcome && <VisuallyHidden role="alert">{outcomes[outcome]}</VisuallyHidden>}
				</IconButton>
			}
		>
			{outcome ? outcomes[outcome] : 'Copy'}
		</Tooltip>
	);
}
CopyButton.displayName = 'CopyButton';
