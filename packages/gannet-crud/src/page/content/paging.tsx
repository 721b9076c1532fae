/*
 * Draws the page size, the range of the shown documents with their count, and the buttons for
 * refreshing and turning pages. What it shows comes from the state of the tab, and each control
 * calls an action of the same store. While documents are fetched the page size can't be changed
 * and the refresh button is gone.
 */
import {
	css,
	cx,
	Icon,
	IconButton,
	Option,
	palette,
	Select,
	SpinLoader,
	spacing,
	useFocusInPlace,
} from '@gannet/gannet-components/page';
import { useCrudActions, useCrudState } from '../crud-context';

/**
 * Texts, as the options carry them: the state's number is turned into one of these by String(),
 * and the choice back by Number().
 */
const pageSizes = ['25', '50', '75', '100'];

const groupStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	fontVariantNumeric: 'tabular-nums',
});
const sizeStyle = css({ width: 88 });
/** A mark that moves nothing under the hands of somebody who types. */
const newerStyle = css({
	'&::after': {
		content: '""',
		position: 'absolute',
		top: 3,
		right: 3,
		width: 8,
		height: 8,
		borderRadius: 4,
		backgroundColor: palette.blue.base,
	},
});
/** The count keeps its room while it is loading, and the toolbar its lines. */
const countStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], minWidth: 170 });

/** Which of the documents are shown, and the ways to the others. */
export function Paging() {
	const { getPage, updateMaxDocumentsPerPage } = useCrudActions();
	// Pages count from 0. With 25 per page and a count of 100, page 3 is the last, since 25 * (3 +
	// 1) >= 100 turns "Next Page" off. A count of null sets no end, so the button then depends on
	// start alone.
	const { start, end, page, count, loadingCount, docsPerPage, status } = useCrudState(state => state);
	const isFetching = status === 'fetching';
	// A start above 0 stays on the screen during the next fetch. A start of 0 is shown once the
	// status is neither 'initial' nor 'fetching'.
	const isRangeKnown = start > 0 || !(isFetching || status === 'initial');
	return (
		<div className={groupStyle}>
			<Select
				className={sizeStyle}
				aria-label="Documents per page"
				size="xsmall"
				allowDeselect={false}
				disabled={isFetching}
				value={String(docsPerPage)}
				onChange={value => updateMaxDocumentsPerPage(Number(value))}
			>
				{pageSizes.map(size => (
					<Option key={size} value={size}>
						{size}
					</Option>
				))}
			</Select>
			<div className={countStyle}>
				<span data-testid="documents-count-display">
					{isRangeKnown && `${start} – ${end} ${loadingCount ? '' : `of ${count ?? 'N/A'}`}`}
				</span>
				{loadingCount && <SpinLoader size={12} title="Fetching document count…" />}
				<RefreshButton isShown={!loadingCount && !isFetching} />
			</div>
			<IconButton
				aria-label="Previous Page"
				title="Previous Page"
				disabled={page === 0}
				onClick={() => getPage(page - 1)}
			>
				<Icon glyph="ChevronLeft" />
			</IconButton>
			<IconButton
				aria-label="Next Page"
				title="Next Page"
				disabled={start === 0 || (count !== null && docsPerPage * (page + 1) >= count)}
				onClick={() => getPage(page + 1)}
			>
				<Icon glyph="ChevronRight" />
			</IconButton>
		</div>
	);
}

/** The button goes while documents load. */
function RefreshButton({ isShown }: { isShown: boolean }) {
	const { refreshByHand } = useCrudActions();
	const hasNewer = useCrudState(state => state.hasNewer);
	// The newer documents are told by a coloured dot, which has no text, so the label has to say
	// it too.
	const label = hasNewer ? 'Refresh documents: there are newer ones' : 'Refresh documents';
	const focusInPlace = useFocusInPlace();
	return (
		isShown && (
			<IconButton
				ref={focusInPlace}
				className={cx(hasNewer && newerStyle)}
				aria-label={label}
				title={label}
				onClick={refreshByHand}
			>
				<Icon glyph="Refresh" />
			</IconButton>
		)
	);
}
