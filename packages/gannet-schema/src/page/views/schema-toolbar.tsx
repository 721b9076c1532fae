/*
 * Puts the query bar above what is known of the last analysis. Applying or resetting the query
 * starts an analysis, whose state, query and error come back through the store. A complete result
 * gets either its summary or a warning that it is outdated, depending on whether the applied query
 * still equals the analysed one. An error is shown apart from that, until it is dismissed. The
 * export tooltip is steered by the parent, which hands its two props through to the summary.
 */
import {
	Body,
	Button,
	css,
	ErrorSummary,
	Icon,
	Link,
	spacing,
	Tooltip,
	WarningSummary,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { isQueryEqual, QueryBarComponent, useLastAppliedQuery } from '@gannet/gannet-query-bar/page';
import type { Ref } from 'react';
import type { AnalysisError } from '../analyze-schema';
import { startAnalysis } from '../state/analysis';
import { openExport } from '../state/export';
import { schemaStore } from '../state/store';
import { FieldLimitBanner } from './field-limit-banner';
import { schemaDocs } from './schema-docs';

interface ResultLineProps {
	/** Whether somebody has just exported the older way. */
	isTooltipWanted: boolean;
	onTooltipClosed: () => void;
}

interface SchemaToolbarProps extends ResultLineProps {
	queryBarRef: Ref<HTMLDivElement>;
	queryBarId: string;
}

const toolbarStyle = css({ display: 'grid', gap: spacing[400], padding: spacing[400] });
const resultStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200] });

/** The query bar, and what there is to say about the result. */
export function SchemaToolbar({ queryBarRef, queryBarId, ...tooltip }: SchemaToolbarProps) {
	const dispatch = schemaStore.useDispatch();
	const { analysisState, resultId, query, error } = schemaStore.useSelector(state => state.schemaAnalysis);
	const applied = useLastAppliedQuery();
	// Without a stored query there is nothing to compare, so the result does not count as
	// outdated. If the analysis ran with one filter and another has been applied since, this is
	// true and the warning replaces the summary.
	const isOutdated = query !== undefined && !isQueryEqual(applied, query);
	// Takes no argument from the query bar.
	const analyze = () => void dispatch(startAnalysis());
	return (
		<div className={toolbarStyle}>
			<div ref={queryBarRef}>
				<QueryBarComponent
					id={queryBarId}
					source="schema"
					buttonLabel="Analyze"
					resultId={resultId}
					onApply={analyze}
					onReset={analyze}
				/>
			</div>
			{analysisState === 'complete' && !isOutdated && <ResultLine {...tooltip} />}
			{error && (
				<AnalysisErrorBanner
					{...error}
					onClose={() => dispatch({ type: 'schema-service/schema-analysis/analysisErrorDismissed' })}
				/>
			)}
			{analysisState === 'complete' && isOutdated && (
				<WarningSummary warnings='The schema content is outdated and no longer in sync with the documents view. Press "Analyze" again to see the schema for the current query.' />
			)}
		</div>
	);
}

function ResultLine({ isTooltipWanted, onTooltipClosed }: ResultLineProps) {
	const dispatch = schemaStore.useDispatch();
	const canExport = usePreference('enableExportSchema');
	// Holds the tooltip back while the export dialog is open: a wanted tooltip appears once this
	// turns false.
	const isOpen = schemaStore.useSelector(state => state.schemaExport.isOpen);
	// Falls back to 0 without a schema. The text below takes the singular for 1 only, so 0 gives
	// "0 documents".
	const count = schemaStore.useSelector(({ schemaAnalysis }) => schemaAnalysis.schema?.count ?? 0);
	return (
		<div className={resultStyle}>
			{canExport && (
				<Tooltip
					id="export-schema-tooltip"
					open={isTooltipWanted && !isOpen}
					setOpen={open => !open && onTooltipClosed()}
					triggerEvent="click"
					align="bottom"
					trigger={
						<Button
							size="xsmall"
							leftGlyph={<Icon glyph="Export" />}
							data-testid="open-schema-export-button"
							onClick={() => dispatch(openExport())}
						>
							Export Schema
						</Button>
					}
				>
					Next time, export the schema directly from Gannet' Schema tab.
				</Tooltip>
			)}
			<Body data-testid="schema-analysis-message">
				This report is based on a sample of&nbsp;<b>{count}</b>&nbsp;{count === 1 ? 'document' : 'documents'}.
			</Body>
			<Link href={schemaDocs.sampling} target="_blank" aria-label="Learn more: Schema sampling documentation">
				Learn more
			</Link>
		</div>
	);
}

function AnalysisErrorBanner({ errorType, errorMessage, onClose }: AnalysisError & { onClose: () => void }) {
	// Spread into each of the three banners, so that all can be dismissed in the same way.
	const banner = { dismissible: true, onClose };
	switch (errorType) {
		case 'timeout':
			return (
				<WarningSummary
					{...banner}
					data-testid="schema-toolbar-timeout-message"
					warnings="Operation exceeded time limit. Please try increasing the maxTimeMS for the query in the filter options."
				/>
			);
		// Like the timeout, this has a fixed text and leaves errorMessage out.
		case 'highComplexity':
			return <FieldLimitBanner {...banner} subject="analysis" data-testid="schema-toolbar-complexity-abort-message" />;
		// Takes each error type not named above, and is the one case that shows errorMessage.
		default:
			return (
				<ErrorSummary
					{...banner}
					data-testid="schema-toolbar-error-message"
					errors={`An error occurred during schema analysis: ${errorMessage}`}
				/>
			);
	}
}
