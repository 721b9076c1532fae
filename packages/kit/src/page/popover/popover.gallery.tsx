/*
 * Shows every pair of `Align` and `Justify` around a box of its own, and one button for each
 * render mode that opens and closes a popover.
 */
import { useRef, useState } from 'react';
import { Button } from '../button/button';
import { css } from '../foundation/style-instance';
import { Align, Justify } from './placement';
import { Popover, type PopoverProps } from './popover';

const grid = css({ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)', gap: '56px 120px', padding: '40px 100px' });
const box = css({ padding: 8, border: '1px solid currentColor', borderRadius: 6, font: '12px sans-serif' });
const trigger = css({ padding: 12, border: '1px dashed currentColor', font: '12px sans-serif', textAlign: 'center' });

function Toggled(props: PopoverProps) {
	// Only the button changes this state; `manual` keeps the browser from closing the popover
	// behind its back.
	const [isOpen, setIsOpen] = useState(false);
	// The popover is a sibling of the button, so without this ref it would stand next to their
	// common parent.
	const button = useRef<HTMLElement>(null);
	return (
		<>
			<Button ref={button} onClick={() => setIsOpen(!isOpen)}>
				{props.renderMode}
			</Button>
			<Popover {...props} active={isOpen} refEl={button} dismissMode="manual">
				<div className={box}>Hello</div>
			</Popover>
		</>
	);
}

export default {
	// No `refEl` here: each popover takes the dashed box around it as its reference.
	placements: () => (
		<div className={grid}>
			{Object.values(Align).flatMap(align =>
				Object.values(Justify).map(justify => (
					<div key={align + justify} className={trigger}>
						&nbsp;
						<Popover active align={align} justify={justify} renderMode="inline">
							<div className={box}>
								{align} {justify}
							</div>
						</Popover>
					</div>
				)),
			)}
		</div>
	),
	'render modes': () => (
		<>
			<Toggled renderMode="inline" /> <Toggled renderMode="portal" /> <Toggled renderMode="top-layer" />
		</>
	),
};
