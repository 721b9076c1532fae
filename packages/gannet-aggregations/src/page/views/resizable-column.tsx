import { css, cx, ResizeDirection, ResizeHandle, useDOMRect } from '@gannet/gannet-components/page';
import { type ReactNode, useState } from 'react';

/** Pixels, or with a percent sign a share of the row. */
type Width = number | `${number}%`;

interface ResizableColumnProps {
	initialWidth: Width;
	minWidth: Width;
	maxWidth: Width;
	/** Names the handle. */
	title: string;
	/** The edge with the handle. */
	edge?: typeof ResizeDirection.LEFT | typeof ResizeDirection.RIGHT;
	className?: string;
	children: ReactNode;
}

const columnStyle = css({ position: 'relative', flex: 'none', boxSizing: 'border-box', minWidth: 0 });
const measureStyle = css({ position: 'absolute', inset: 0, visibility: 'hidden', pointerEvents: 'none' });

/** A column of a row whose width the user settles. The row has to be positioned. */
export function ResizableColumn({
	initialWidth,
	minWidth,
	maxWidth,
	title,
	edge = ResizeDirection.RIGHT,
	className,
	children,
}: ResizableColumnProps) {
	const [width, setWidth] = useState(initialWidth);
	const [row, { width: rowWidth }] = useDOMRect();
	const toPixels = (width: Width) =>
		Math.round(typeof width === 'number' ? width : (Number.parseFloat(width) / 100) * rowWidth);
	return (
		<>
			<div {...row} className={measureStyle} />
			<div className={cx(columnStyle, className)} style={{ width, minWidth, maxWidth }}>
				{children}
				<ResizeHandle
					direction={edge}
					title={title}
					value={toPixels(width)}
					minValue={toPixels(minWidth)}
					maxValue={toPixels(maxWidth)}
					onChange={setWidth}
				/>
			</div>
		</>
	);
}
