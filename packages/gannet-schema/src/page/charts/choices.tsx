import type { ChangeQuery } from '@gannet/collection-tab-contracts';
import { css, palette, rgba } from '@gannet/gannet-components/page';
import debounce from 'lodash/debounce';
import {
	type KeyboardEvent,
	type PointerEvent,
	type ReactNode,
	type SVGProps,
	useEffect,
	useId,
	useMemo,
	useRef,
	useState,
} from 'react';
import { type Bar, type Coverage, getCoverage } from './bars';
import { useChart } from './chart';
import { type FilterEdit, getClickEdit, getDragEdit } from './edits';

/** What every chart of a field gets. */
export interface FieldCondition {
	/** The dotted path. */
	field: string;
	/** What the filter asks for in the field. */
	condition?: unknown;
	/** Missing where the filter can't name the field. */
	changeQuery?: ChangeQuery;
}

/** Where a bar begins and ends, in pixels from the left. */
interface Span {
	start: number;
	end: number;
}

interface ChoicesProps extends FieldCondition {
	bars: readonly Bar[];
	/** In the order of the bars, from left to right. */
	spans: readonly Span[];
	isRange?: boolean;
	width: number;
	top?: number;
	height: number;
	children: (props: ChoiceProps) => ReactNode;
}

/** Gives what belongs on the element of a bar, and how much of it is selected. */
type ChoiceProps = (index: number) => { coverage?: Coverage; option: SVGProps<SVGElement> };

/** Pixels that the pointer moves before a click becomes a drag, and by which it may miss a line. */
const tolerance = 3;

const areaStyle = css({
	outline: 'none',
	'&:focus-visible [data-active]': { stroke: palette.blue.base, strokeWidth: 3, paintOrder: 'stroke' },
});
const choosableStyle = css({ cursor: 'crosshair' });
const bandStyle = css({ fill: rgba(palette.blue.base, 0.2), pointerEvents: 'none' });

/**
 * Lets the user put bars into the filter: with a click, with Shift, by drawing over several, or with the arrow keys and
 * Enter.
 */
export function Choices({
	bars,
	spans,
	field,
	condition,
	changeQuery,
	isRange = false,
	width,
	top = 0,
	height,
	children,
}: ChoicesProps) {
	const { explain } = useChart();
	const area = useRef<SVGRectElement>(null);
	const [active, setActive] = useState(0);
	const [band, setBand] = useState<Span>();
	const drag = useRef<{ from: number; isMoved: boolean; chosen?: string }>(undefined);
	const anchor = useRef<number>(undefined);
	const id = useId();
	useEffect(() => {
		if (condition === undefined) anchor.current = undefined;
	}, [condition]);
	const coverages = useMemo(
		() => (condition === undefined ? undefined : bars.map(bar => getCoverage(condition, bar))),
		[bars, condition],
	);

	// Each change is written into the query bar and read there again: too much for each movement of the pointer.
	const [runLater] = useState(() => debounce((run: () => void) => run(), 100));
	useEffect(() => runLater.cancel, [runLater]);
	const apply = (edit: FilterEdit | undefined) => edit && (changeQuery as (...edit: FilterEdit) => void)?.(...edit);
	const click = (index: number, shiftKey: boolean) => {
		apply(getClickEdit({ field, isRange }, bars, index, { shiftKey, anchor: anchor.current }));
		if (!shiftKey || anchor.current === undefined) anchor.current = index;
	};
	const xOf = ({ clientX }: PointerEvent) => clientX - (area.current?.getBoundingClientRect().left ?? 0);

	const press = (event: PointerEvent<SVGElement>) => {
		if (event.button !== 0) return;
		const from = xOf(event);
		drag.current = { from, isMoved: false };
		event.currentTarget.setPointerCapture(event.pointerId);
		const index = findNearest(spans, from);
		if (index < 0) return;
		setActive(index);
		click(index, event.shiftKey);
	};
	const move = (event: PointerEvent) => {
		const current = drag.current;
		if (!current || event.shiftKey) return;
		const x = xOf(event);
		if (!current.isMoved && Math.abs(x - current.from) <= tolerance) return;
		current.isMoved = true;
		const covered = { start: Math.max(0, Math.min(x, current.from)), end: Math.min(width, Math.max(x, current.from)) };
		setBand(covered);
		const chosen = bars.filter((_, index) => spans[index].end >= covered.start && spans[index].start <= covered.end);
		const key = chosen.length ? `${bars.indexOf(chosen[0])} ${chosen.length}` : '';
		if (key === current.chosen) return;
		current.chosen = key;
		runLater(() => apply(getDragEdit({ field, isRange }, chosen)));
	};
	const release = () => {
		runLater.flush();
		drag.current = undefined;
		setBand(undefined);
	};

	const moveTo = (index: number) => {
		const next = Math.min(Math.max(index, 0), bars.length - 1);
		setActive(next);
		explain(document.getElementById(`${id}${next}`));
	};
	const handleKey = (event: KeyboardEvent) => {
		const targets: Record<string, number> = {
			ArrowLeft: active - 1,
			ArrowRight: active + 1,
			Home: 0,
			End: bars.length - 1,
		};
		if (event.key in targets) moveTo(targets[event.key]);
		else if (event.key === 'Enter' || event.key === ' ') click(active, event.shiftKey);
		else return;
		event.preventDefault();
	};

	const getProps: ChoiceProps = index => ({
		coverage: coverages?.[index],
		option: {
			id: `${id}${index}`,
			role: 'option',
			'aria-label': bars[index].label,
			'aria-selected': coverages?.[index] === 'yes',
			'data-active': index === active || undefined,
		} as SVGProps<SVGElement>,
	});
	const canChoose = changeQuery && bars.length > 0;
	return (
		<g
			role="listbox"
			aria-label={`Values of ${field}`}
			aria-multiselectable
			aria-disabled={!canChoose}
			aria-activedescendant={bars.length ? `${id}${Math.min(active, bars.length - 1)}` : undefined}
			tabIndex={0}
			className={areaStyle}
			onFocus={event => event.currentTarget.matches(':focus-visible') && moveTo(active)}
			onKeyDown={handleKey}
			onPointerDown={press}
			onPointerMove={move}
			onPointerUp={release}
			onPointerCancel={release}
		>
			<rect
				ref={area}
				y={top}
				width={width}
				height={height}
				fill="transparent"
				className={canChoose ? choosableStyle : undefined}
			/>
			{children(getProps)}
			{band && <rect className={bandStyle} x={band.start} y={top} width={band.end - band.start} height={height} />}
		</g>
	);
}

/** The place of the span at a position or, within the tolerance, next to it. */
function findNearest(spans: readonly Span[], x: number): number {
	let nearest = -1;
	let distance = tolerance;
	for (const [index, { start, end }] of spans.entries()) {
		const gap = Math.max(start - x, x - end, 0);
		if (gap > distance || (gap === distance && nearest >= 0)) continue;
		nearest = index;
		distance = gap;
	}
	return nearest;
}
