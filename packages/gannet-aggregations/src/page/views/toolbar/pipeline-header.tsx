/*
 * Sums up the pipeline as a row of operators and offers the actions on the whole of it.
 * `PipelineHeader` lays out the row and decides which parts appear, from preferences, services and
 * whether a view is being edited. `PipelineSummary` and `PipelineActions` read the store for
 * themselves and share `selectOperators`. Whether the options are expanded is owned by the parent;
 * this row shows the toggle and passes clicks on.
 */
import {
	Body,
	Button,
	css,
	Icon,
	Link,
	OptionsToggle,
	Pipeline,
	Stage,
	spacing,
	Tooltip,
} from '@gannet/gannet-components/page';
import { AiEntryButton, useIsGenerating } from '@gannet/gannet-generative-ai/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { usePipelineStorage } from '@gannet/my-queries-storage/page';
import { shallowEqual } from 'react-redux';
import { isOutputStage } from '../../pipeline/stage-table';
import { isStageItem } from '../../state/cards';
import { findError, stageOperatorsForMode } from '../../state/pipeline-mode';
import {
	editPipeline,
	explainAggregation,
	exportAggregation,
	findRunObstacle,
	runAggregation,
} from '../../state/results';
import { addStageAfter } from '../../state/stage-editor';
import { type AggregationsState, aggregationsStore } from '../../state/store';
import { updateView } from '../../state/update-view';
import { PipelineInsight } from '../insights';
import { runButtonId } from '../use-run-key';
import { SavedPipelinesButton } from './saved-pipelines-button';

const { useDispatch, useSelector, useServices } = aggregationsStore;

const rowStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200] });
const summaryStyle = css({ flex: '1 1 160px', minWidth: 0, display: 'flex', alignItems: 'center', gap: spacing[200] });
const stripStyle = css({ flex: '0 1 auto', minWidth: 0 });

/** Tells which options are set: hidden ones count, too. */
function describeOptions({ options: { collationString, maxTimeMS } }: AggregationsState): string | undefined {
	// Any collation text counts, valid or not, and so does any `maxTimeMS` other than null, even
	// 0. With both set the result is "Set: Collation, Max Time MS."; with neither it is undefined
	// and there is no notice.
	const names = [...(collationString.text ? ['Collation'] : []), ...(maxTimeMS !== null ? ['Max Time MS'] : [])];
	return names.length > 0 ? `Set: ${names.join(', ')}.` : undefined;
}

interface PipelineHeaderProps {
	isOptionsExpanded: boolean;
	onToggleOptions: () => void;
	/**
	 * Must be the id of the element that holds the options, as the toggle refers to it in
	 * `aria-controls`.
	 */
	optionsId: string;
}

/** What the pipeline consists of, and what can be done with the whole of it. */
export function PipelineHeader({ isOptionsExpanded, onToggleOptions, optionsId }: PipelineHeaderProps) {
	const hasOptions = usePreference('enableAggregationBuilderExtraOptions');
	const editViewName = useSelector(state => state.editViewName);
	// Without a storage there are no saved pipelines to open, so the button is left out. It is
	// also absent while a view is edited.
	const canSave = usePipelineStorage() !== undefined;
	const { aiPrompt } = useServices();
	const notice = useSelector(describeOptions);
	return (
		<div className={rowStyle}>
			{!editViewName && canSave && <SavedPipelinesButton />}
			<PipelineSummary />
			{aiPrompt && <AiEntryButton prompt={aiPrompt} type="aggregation" />}
			<PipelineActions />
			{hasOptions && (
				<OptionsToggle
					isExpanded={isOptionsExpanded}
					onToggleOptions={onToggleOptions}
					notice={notice}
					aria-controls={optionsId}
				/>
			)}
		</div>
	);
}

/**
 * Stages without a chosen operator are dropped, so ['a', '', 'b'] gives ['a', 'b']. A new array is
 * made on each call: a component that selects it directly needs `shallowEqual`, or it would render
 * after every change of the store.
 */
const selectOperators = (state: AggregationsState) => stageOperatorsForMode(state).filter(operator => operator !== '');

function PipelineSummary() {
	const dispatch = useDispatch();
	// The Run button may be absent, for example while a view is edited. The optional call then
	// leaves the focus where it is.
	const edit = () => {
		dispatch(editPipeline());
		// The focus moves on: this button goes.
		document.getElementById(runButtonId)?.focus();
	};
	const operators = useSelector(selectOperators, shallowEqual);
	const isInResults = useSelector(state => state.workspace === 'results');
	// True only in the stage builder, when no stage card is enabled. Disabled stages and cards of
	// other kinds do not count, so a pipeline whose stages are all switched off still gets the
	// offer to add one.
	const lacksStages = useSelector(
		({ pipelineMode, cards }) =>
			pipelineMode === 'builder-ui' && !cards.some(card => isStageItem(card) && !card.disabled),
	);
	// The index is used as key because the same operator can occur several times. The link for a
	// first stage is held back in the results, where there is no builder to show it in.
	return (
		<div className={summaryStyle} data-testid="pipeline-summary">
			{operators.length > 0 ? (
				<Pipeline size="small" className={stripStyle}>
					{operators.map((operator, index) => (
						<Stage key={index}>{operator}</Stage>
					))}
				</Pipeline>
			) : (
				<Body>
					Your pipeline is currently empty.
					{lacksStages && !isInResults && (
						<>
							&nbsp;To get started add the&nbsp;
							<Link as="button" type="button" hideExternalIcon onClick={() => dispatch(addStageAfter())}>
								first stage.
							</Link>
						</>
					)}
				</Body>
			)}
			{isInResults && (
				<Button size="small" variant="primaryOutline" leftGlyph={<Icon glyph="Edit" />} onClick={edit}>
					Edit
				</Button>
			)}
		</div>
	);
}

function PipelineActions() {
	const dispatch = useDispatch();
	const editViewName = useSelector(state => state.editViewName);
	const isModified = useSelector(state => state.saved.isModified);
	// Looks at the last operator that is not empty, so an unfinished stage at the end does not
	// hide an output stage before it. Selecting the boolean rather than the list avoids needless
	// renders. It disables Export.
	const writes = useSelector(state => isOutputStage(selectOperators(state).at(-1) ?? ''));
	const canRun = usePreference('enableAggregationBuilderRunPipeline');
	const canExplain = usePreference('enableExplainPlan');
	const canExport = usePreference('enableImportExport');
	const isReadOnly = usePreference('readOnly');
	const isGenerating = useIsGenerating(useServices().aiPrompt);
	// The reason why the pipeline cannot run, or undefined. The same value disables the Run button
	// and fills its tooltip, so the user can see why it is off.
	const obstacle = useSelector(state => findRunObstacle(state, isReadOnly));
	// Applies to updating a view, explaining and exporting. Run does not use it: it relies on
	// `obstacle` and tests `isGenerating` separately, so while a pipeline is being generated it
	// can be disabled without a tooltip.
	const isBlocked = useSelector(findError) !== undefined || isGenerating;
	// Update view replaces Export and Run while a view is edited, and it also needs a modification
	// to save. Explain is available in both situations.
	return (
		<>
			<PipelineInsight />
			{editViewName && !isReadOnly && (
				<Button
					size="small"
					variant="primary"
					aria-label="Update view"
					disabled={!isModified || isBlocked}
					onClick={() => void dispatch(updateView())}
				>
					Update view
				</Button>
			)}
			{canExplain && (
				<Button
					size="small"
					aria-label="Explain aggregation"
					disabled={isBlocked}
					onClick={() => dispatch(explainAggregation())}
				>
					Explain
				</Button>
			)}
			{!editViewName && canExport && (
				<Button
					size="small"
					aria-label="Export aggregation"
					disabled={isBlocked || writes}
					onClick={() => dispatch(exportAggregation())}
				>
					Export
				</Button>
			)}
			{!editViewName && canRun && (
				<Tooltip
					enabled={obstacle !== undefined}
					trigger={
						<Button
							id={runButtonId}
							size="small"
							variant="primary"
							aria-label="Run aggregation"
							disabled={isGenerating || obstacle !== undefined}
							onClick={() => void dispatch(runAggregation())}
						>
							Run
						</Button>
					}
				>
					{obstacle}
				</Tooltip>
			)}
		</>
	);
}
