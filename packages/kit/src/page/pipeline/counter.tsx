/*
 * Draws the number of hidden stages, such as "+3", in the theme and size of the pipeline around
 * it, and lists their texts in a tooltip.
 */
import { Fragment, useContext, useState } from 'react';
import { palette } from '../foundation/palette';
import { css, cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { Tooltip } from '../tooltip/tooltip';
import { counterLook, counterStyle } from './looks';
import { PipelineContext } from './pipeline-context';

const tooltipStyle = css({ maxWidth: 400 });
const rowStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 2 });

/**
 * Chevrons stand only between the texts: three stages get two. The index serves as key because two
 * stages may have the same text, and the entries hold no state that could end up at the wrong one.
 */
function TooltipText({ hiddenStages }: { hiddenStages: string[] }) {
	return (
		<div className={rowStyle}>
			{hiddenStages.map((text, index) => (
				<Fragment key={index}>
					{index > 0 && <Icon glyph="ChevronRight" role="presentation" size={12} fill={palette.gray.base} />}
					<span>{text}</span>
				</Fragment>
			))}
		</div>
	);
}

/** How many stages don't fit; which ones, its tooltip tells. */
export function Counter({ hiddenStages }: { hiddenStages: string[] }) {
	const { theme, size } = useContext(PipelineContext);
	// Set by the pointer entering the counter, and handed to the tooltip with its setter for
	// changes from there.
	const [isOpen, setIsOpen] = useState(false);
	return (
		<Tooltip
			justify="middle"
			darkMode={theme === 'dark'}
			className={tooltipStyle}
			open={isOpen}
			setOpen={setIsOpen}
			trigger={
				// biome-ignore lint/a11y: the keyboard reaches the tooltip, too
				<div tabIndex={0} className={cx(counterStyle, counterLook(theme, size))} onMouseEnter={() => setIsOpen(true)}>
					+{hiddenStages.length}
				</div>
			}
		>
			<TooltipText hiddenStages={hiddenStages} />
		</Tooltip>
	);
}
