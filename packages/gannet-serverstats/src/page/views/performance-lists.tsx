/*
 * Shows the column beside the charts: two polled lists, or one operation in detail. The lists read
 * their stores and share one frame for the loading, failed and empty states. A click on an
 * operation goes out as an action, which the column itself listens to and answers by swapping the
 * lists for the details; closing goes the same way back. Killing is left to the action too, so its
 * result doesn't come back to this column.
 */
import { EJSON } from '@gannet/bson';
import { useStoreState } from '@gannet/gannet-app-registry/page';
import {
	Button,
	css,
	cx,
	focusRing,
	Icon,
	openToast,
	palette,
	spacing,
	useKeptFocus,
} from '@gannet/gannet-components/page';
import { useConnectionTelemetry } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { type ReactNode, useEffect, useState } from 'react';
import type { SlowOperation } from '../core/current-op-store';
import type { HotCollection } from '../core/top-store';
import { usePerformance } from './performance-context';

const { gray, green, blue } = palette;

/**
 * Grows and shrinks from 320 pixels; minWidth 0 lets long names be cut instead of widening the
 * column.
 */
const columnStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[600],
	flex: '1 1 320px',
	minWidth: 0,
});

/** The hottest collections and slowest operations, or the details of an operation that the user has chosen. */
export function PerformanceListsView() {
	const { performanceActions } = usePerformance();
	// Holds the operation itself, not its id, so later polls neither change nor close the details.
	const [details, setDetails] = useState<SlowOperation | null>(null);
	useEffect(() => {
		// Collects the functions that end the listening, to be called when the view goes.
		const ignore = [
			performanceActions.showOperationDetails.listen(setDetails),
			performanceActions.hideOperationDetails.listen(() => setDetails(null)),
		];
		return () => {
			for (const end of ignore) end();
		};
	}, [performanceActions]);
	// Choosing or closing an operation removes the button that had the focus, so the section,
	// which stays, looks after it.
	const { style, ...keptFocus } = useKeptFocus<HTMLElement>();
	return (
		<section aria-label="Collections and operations" {...keptFocus} style={style} className={columnStyle}>
			{details ? (
				<DetailViewComponent operation={details} />
			) : (
				<>
					<TopComponent />
					<CurrentOpComponent />
				</>
			)}
		</section>
	);
}

const headerStyle = css({ margin: `0 0 ${spacing[200]}px`, fontSize: 14, textTransform: 'uppercase' });
/** Nothing moves under the pointer when the longest list comes or goes. */
const boxStyle = css({ minHeight: 270 });
/**
 * Scrolls within itself, which together with the title has to fit into the height of the box.
 */
const listStyle = css({ maxHeight: 240, margin: 0, padding: 0, overflowY: 'auto', listStyle: 'none' });

interface ListProps {
	title: string;
	isLoading: boolean;
	error: Error | null;
	/** Stands in place of an empty list. */
	emptyText: ReactNode;
	/**
	 * Must be the array itself, because its length decides between list and empty text. A second
	 * child beside the mapped items would nest them, and the length would be 2 even with no items.
	 */
	children: ReactNode[];
}

/**
 * An error hides the items, while loading does not. The empty text needs an answer: it appears
 * only when nothing is loading, nothing failed and there are no items, so "no slow operations" is
 * never claimed by mistake while waiting.
 */
const List = ({ title, isLoading, error, emptyText, children }: ListProps) => (
	<div className={boxStyle}>
		<h2 className={headerStyle}>{title}</h2>
		{error && <div>⚠ DATA UNAVAILABLE</div>}
		{isLoading && <div role="status">Waiting for the server…</div>}
		{!isLoading && !error && children.length === 0 && emptyText}
		{!error && children.length > 0 && (
			<ul id="div-scroll" className={listStyle}>
				{children}
			</ul>
		)}
	</div>
);

const itemStyle = css({ padding: `${spacing[200]}px 0`, borderBottom: `1px solid ${gray.dark2}` });
const rowStyle = css({ display: 'flex', alignItems: 'baseline', gap: spacing[200] });
/**
 * A flex item isn't made narrower than its text unless minWidth is 0; without it the ellipsis
 * would never show. The title attribute of the element gives the full name.
 */
const nameStyle = css({ flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' });
const barStyle = css({ display: 'flex', height: 14, marginTop: spacing[100], fontSize: 10, lineHeight: '14px' });
/**
 * Cuts the letter off when the share is too small for it, as with 0%.
 */
const partStyle = css({ overflow: 'hidden', textAlign: 'center' });
const readStyle = css({ backgroundColor: green.dark2 });
const writeStyle = css({ backgroundColor: blue.dark2 });

function TopComponent() {
	// What remains beside the list, such as isLoading and error, goes to the frame as it is.
	const { list, ...state } = useStoreState(usePerformance().topStore);
	return (
		<List title="Hottest Collections" {...state} emptyText={<div>✔ No Hot Collections</div>}>
			{list.map(collection => (
				<HotCollectionItem key={collection.collectionName} {...collection} />
			))}
		</List>
	);
}

/**
 * The bar's width is the load, and its parts are shares of that bar: a load of 40 with 75 for
 * reading gives a green part 30% of the row wide. Only the bar is capped at 100, not the printed
 * figure. An unknown load reads "n/a" and has a bar of no width.
 */
const HotCollectionItem = ({ collectionName, loadPercent, loadPercentRead, loadPercentWrite }: HotCollection) => (
	<li className={itemStyle}>
		<div className={rowStyle}>
			<span title={collectionName} className={nameStyle}>
				{collectionName}
			</span>
			<span>{loadPercent === null ? 'n/a' : `${loadPercent}%`}</span>
		</div>
		<div className={barStyle} style={{ width: `${Math.min(loadPercent ?? 0, 100)}%` }}>
			<div className={cx(partStyle, readStyle)} style={{ width: `${loadPercentRead}%` }}>
				R
			</div>
			<div className={cx(partStyle, writeStyle)} style={{ width: `${loadPercentWrite}%` }}>
				W
			</div>
		</div>
	</li>
);

/**
 * Takes away the look of a button, so that the row reads like those of the other list but can
 * still be reached by keyboard.
 */
const operationStyle = css({
	width: '100%',
	border: 'none',
	color: 'inherit',
	background: 'none',
	font: 'inherit',
	textAlign: 'left',
	cursor: 'pointer',
	'&:hover': { backgroundColor: gray.dark3 },
});
const typeStyle = css({ fontWeight: 'bold', textTransform: 'uppercase' });

/**
 * Operations without an opid get a key from their place in the list, so such a row may stand for
 * another operation after the next answer.
 */
function CurrentOpComponent() {
	const { performanceActions, currentOpStore } = usePerformance();
	const { list, ...state } = useStoreState(currentOpStore);
	const track = useConnectionTelemetry();
	// Doesn't open the details itself: PerformanceListsView listens to the action.
	const show = (operation: SlowOperation) => {
		track('CurrentOp showOperationDetails', {});
		performanceActions.showOperationDetails(operation);
	};
	const noOperations = <div data-testid="no-slow-operations">✔ No Slow Operations</div>;
	return (
		<List title="Slowest Operations" {...state} emptyText={noOperations}>
			{list.map((operation, place) => (
				<li key={operation.opid ?? `without id ${place}`}>
					<button
						type="button"
						className={cx(focusRing, itemStyle, rowStyle, operationStyle)}
						onClick={() => show(operation)}
					>
						<span className={typeStyle}>{operation.op}</span>
						<span title={operation.ns} className={nameStyle}>
							{operation.ns}
						</span>
						<span>{operation.ms_running} ms</span>
					</button>
				</li>
			))}
		</List>
	);
}

const detailHeaderStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'space-between' });
/**
 * The pairs are wrapped in elements with display "contents", so the labels and values themselves
 * fill the two columns of the grid.
 */
const factsStyle = css({
	display: 'grid',
	gridTemplateColumns: 'max-content 1fr',
	gap: `${spacing[100]}px ${spacing[400]}px`,
	margin: `${spacing[400]}px 0`,
	'& dt': { color: gray.light1, textTransform: 'uppercase' },
	'& dd': { margin: 0, overflowWrap: 'anywhere' },
});
/**
 * Keeps the indentation of the JSON but breaks long values instead of widening the column.
 */
const jsonStyle = css({ whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' });

/** What the server says of an operation, as it was when the user chose it. */
function DetailViewComponent({ operation }: { operation: SlowOperation }) {
	const { performanceActions, currentOpStore } = usePerformance();
	const track = useConnectionTelemetry();
	const isReadOnly = usePreference('readOnly');
	// The action makes the parent forget the operation, which unmounts this view.
	const close = () => {
		track('DetailView hideOperationDetails', {});
		performanceActions.hideOperationDetails();
	};
	// The details may be older than the latest answer, so the store is asked whether the operation
	// still runs before its id is sent.
	const kill = () => {
		track('DetailView killOp', {});
		// Compared with undefined, because an opid of 0 is an id as well.
		if (operation.opid !== undefined && currentOpStore.isRunning(operation)) performanceActions.killOp(operation.opid);
		else
			openToast('operation-has-ended', { variant: 'note', title: 'The operation has ended already.', timeout: 6000 });
		// Closes in both cases and without waiting for the server; a failure shows up in the
		// page's error summary.
		close();
	};
	// The running time already stands in the heading row, so the JSON leaves it out.
	const { ms_running, ...described } = operation;
	const { op, ns, opid, client, active, waitingForLock } = operation;
	// The keys are the labels shown, in this order.
	const facts = { opid, 'client s': client, active, 'wait lock': waitingForLock };
	return (
		<div>
			<div className={detailHeaderStyle}>
				<h2 className={headerStyle}>operation details</h2>
				<Button size="xsmall" leftGlyph={<Icon glyph="X" />} onClick={close}>
					Close
				</Button>
			</div>
			<div className={rowStyle}>
				<span className={typeStyle}>{op}</span>
				<span title={ns} className={nameStyle}>
					{ns}
				</span>
				<span>{ms_running} ms</span>
			</div>
			<dl className={factsStyle}>
				{Object.entries(facts).map(([label, value]) => (
					<div key={label} style={{ display: 'contents' }}>
						<dt>{label}</dt>
						<dd>{value}</dd>
					</div>
				))}
			</dl>
			{!isReadOnly && (
				<Button size="xsmall" variant="danger" onClick={kill}>
					Kill Op
				</Button>
			)}
			<pre className={jsonStyle}>{EJSON.stringify(described, null, 4)}</pre>
		</div>
	);
}
