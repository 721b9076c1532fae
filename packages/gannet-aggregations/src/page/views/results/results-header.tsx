/*
 * Draws the bar above the results of an aggregation, and a hidden status line that puts the state
 * of the run into words. Both read the page and its documents from one part of the store and the
 * total count from another, so results can be shown while the count is undefined or still loading.
 * Buttons dispatch page turns and counting, and what comes of them returns through the selectors.
 * A pipeline that writes gets no bar, but the status line still speaks of it.
 */
import {
	css,
	Icon,
	IconButton,
	Link,
	Overline,
	SegmentedControl,
	SegmentedControlOption,
	SpinLoader,
	spacing,
	Tooltip,
	useFocusInPlace,
	VisuallyHidden,
} from '@gannet/gannet-components/page';
import { isWriting } from '../../pipeline/stage-table';
import {
	type Aggregation,
	countAggregationDocuments,
	type ResultsViewType,
	resultsPerPage,
	turnPage,
} from '../../state/results';
import { aggregationsStore } from '../../state/store';
import { OutputOptionsMenu } from '../output-options-menu';
import { workspaceId } from '../workspace-id';

const { useDispatch, useSelector } = aggregationsStore;

const rowStyle = css({ display: 'flex', flexWrap: 'wrap', justifyContent: 'space-between', gap: spacing[200] });
const groupStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	fontVariantNumeric: 'tabular-nums',
});

function getShownRange({ page, documents }: Pick<Aggregation, 'page' | 'documents'>): [first: number, last: number] {
	// Pages are numbered from 1. If a page held 20 results, page 3 with 7 documents would give
	// before = 40 and the range 41 to 47. An empty page gives a last number below the first, so
	// both callers check for documents before they show the range.
	const before = (page - 1) * resultsPerPage;
	return [before + 1, before + documents.length];
}

/** Tells whoever can't see it what has come of a run. Errors are told where they are shown. */
export function ResultsStatus() {
	const text = useSelector(({ workspace, aggregation, countDocuments }) => {
		const { pipeline, documents, loading, error } = aggregation;
		// The order of these checks decides what is said when several hold at once: an error
		// silences the line even during loading, and loading hides what the previous run left
		// behind.
		if (workspace === 'builder' || error) return '';
		if (loading) return 'Running aggregation';
		// This has to come before the check for documents, or a pipeline that writes and leaves
		// the list empty would be announced as having no results.
		if (isWriting(pipeline)) return 'Results persisted';
		if (documents.length === 0) return 'No results';
		if (countDocuments.loading) return 'Counting documents';
		const { count } = countDocuments;
		// The range 21 to 35 with a count of 35 reads "Showing 21 – 35 of 35". Without a count the
		// ending is left out. The comparison is with undefined, so a count of 0 isn't taken for a
		// missing one.
		return `Showing ${getShownRange(aggregation).join(' – ')}${count === undefined ? '' : ` of ${count}`}`;
	});
	return (
		<VisuallyHidden role="status" data-testid="aggregation-status">
			{text}
		</VisuallyHidden>
	);
}

/** Which results are shown, and how. A pipeline that writes has none. */
export function ResultsHeader() {
	const dispatch = useDispatch();
	const { pipeline, documents, resultsViewType } = useSelector(state => state.aggregation);
	if (isWriting(pipeline)) return null;
	return (
		<div className={rowStyle}>
			<div className={groupStyle}>
				<Overline>All Results</Overline>
			</div>
			<div className={groupStyle}>
				<Pagination />
				<OutputOptionsMenu docs={documents} />
				<SegmentedControl
					aria-label="View"
					aria-controls={workspaceId}
					size="xsmall"
					value={resultsViewType}
					onChange={value =>
						dispatch({ type: 'gannet-aggregations/resultViewTypeChanged', viewType: value as ResultsViewType })
					}
				>
					<SegmentedControlOption value="document" aria-label="Document list" glyph={<Icon glyph="Menu" />} />
					<SegmentedControlOption value="json" aria-label="JSON list" glyph={<Icon glyph="CurlyBraces" />} />
				</SegmentedControl>
			</div>
		</div>
	);
}

function Pagination() {
	const dispatch = useDispatch();
	const { page, documents, isLast, loading, error } = useSelector(state => state.aggregation);
	const count = useSelector(state => state.countDocuments.count);
	// The last number is more than a label: when the count equals it, the page ends with the final
	// document and the next button is disabled, even if isLast isn't set. An undefined count never
	// equals it, so then isLast alone decides.
	const [first, last] = getShownRange({ page, documents });
	// An error blocks paging in both directions, as loading does. The way on from there is the
	// retry button in the error banner.
	const isBusy = loading || error !== null;
	return (
		<>
			{!error && (
				<>
					{documents.length > 0 && (
						<span data-testid="aggregation-results-range">
							Showing {first} – {last}
						</span>
					)}
					{(documents.length > 0 || count === undefined) && <ResultsCount />}
				</>
			)}
			<IconButton
				aria-label="Previous page"
				title="Previous page"
				disabled={isBusy || page <= 1}
				onClick={() => dispatch(turnPage(-1))}
			>
				<Icon glyph="ChevronLeft" />
			</IconButton>
			<IconButton
				aria-label="Next page"
				title="Next page"
				disabled={isBusy || isLast || count === last}
				onClick={() => dispatch(turnPage(1))}
			>
				<Icon glyph="ChevronRight" />
			</IconButton>
		</>
	);
}

function ResultsCount() {
	const dispatch = useDispatch();
	const { loading, count } = useSelector(state => state.countDocuments);
	// The link and the refresh button share this ref, because one takes the place of the other
	// once the count is known.
	const focusInPlace = useFocusInPlace();
	const countResults = () => void dispatch(countAggregationDocuments());
	// Only a count without an earlier number is replaced by the spinner. During a refresh the old
	// number stays, and the spinner further down stands in for the refresh button, so a second
	// count can't be started from here.
	if (count === undefined && loading) return <SpinLoader title="Counting documents" />;
	if (count === undefined) {
		return (
			<Tooltip
				trigger={
					<Link
						ref={focusInPlace}
						as="button"
						type="button"
						aria-label="count results"
						hideExternalIcon
						onClick={countResults}
					>
						count results
					</Link>
				}
			>
				In order to have the final count of documents we need to run the aggregation again. This will be the equivalent
				of adding a $count as the last stage of the pipeline.
			</Tooltip>
		);
	}
	return (
		<>
			<span>of {count}</span>
			{loading ? (
				<SpinLoader title="Refreshing document count" />
			) : (
				<IconButton
					ref={focusInPlace}
					aria-label="Refresh document count"
					title="Refresh document count"
					onClick={countResults}
				>
					<Icon glyph="Refresh" />
				</IconButton>
			)}
		</>
	);
}
