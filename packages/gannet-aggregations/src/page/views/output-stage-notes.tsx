/*
 * Explains what an output stage does and, where allowed, lets the user run it from here. The stage
 * builder's card and the text builder's banner each have a component, and both follow the same
 * course: explanation and button first, then a sign of progress, then a link to the collection
 * written. The card reads this course from its own fields, the banner from the store's shared
 * output state. Without the right to write here, both show only the explanation.
 */
import {
	Banner,
	Body,
	Button,
	css,
	Link,
	SpinLoader,
	SpinLoaderWithLabel,
	spacing,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { getDestinationNamespace, isOutputStage } from '../pipeline/stage-table';
import type { StageItem } from '../state/cards';
import { openOutputCollection, readStageItem, runOutputStage, saveCollection } from '../state/output-stage';
import { aggregationsStore } from '../state/store';

const { useDispatch, useSelector } = aggregationsStore;

/**
 * Each operator that counts as an output stage needs an entry, or its note appears without a text.
 */
const explanations: Record<string, string> = {
	$out: 'The $out operator will cause the pipeline to persist the results to the specified location (collection, S3, or Skyloft). If the collection exists it will be replaced.',
	$merge: 'The $merge operator will cause the pipeline to persist the results to the specified location.',
};

const noteStyle = css({
	display: 'grid',
	justifyItems: 'center',
	gap: spacing[300],
	padding: spacing[400],
	textAlign: 'center',
});
const rowStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: spacing[300] });

/** Whether runs that write begin at their output stage, since there is no button for the whole pipeline. */
function useCanWriteHere() {
	// All preferences are read before they are combined, since hooks have to run in the same order
	// at each render.
	const hasRunButton = usePreference('enableAggregationBuilderRunPipeline');
	const isReadOnly = usePreference('readOnly');
	return !hasRunButton && !isReadOnly;
}

/** Stands in a stage's card where others show documents. */
export function OutputStagePreview({ card }: { card: StageItem }) {
	const dispatch = useDispatch();
	const namespace = useSelector(state => state.namespace);
	const canWrite = useCanWriteHere();
	const isCollationValid = useSelector(state => state.options.collationString.isValid);
	const { id, stageOperator, serverError, loading, previewDocs } = card;
	if (!isOutputStage(stageOperator)) return null;
	const stage = readStageItem(card);
	// The destination may be missing, so each text below has a wording that does without a name.
	const destination = getDestinationNamespace(namespace, stage);
	// These checks go from error to loading to done, and the order decides when several hold: a
	// failed run shows no success even if documents from before remain.
	if (canWrite && serverError) return null;
	if (canWrite && loading) {
		return <SpinLoaderWithLabel progressText={`Persisting Documents ${destination ? `to ${destination}` : '...'}`} />;
	}
	// For a stage that writes, documents in the card mean that the run is over. An empty array
	// counts as well, so a run that returned none still reads as persisted.
	if (canWrite && previewDocs) {
		return (
			<Body className={noteStyle}>
				Documents persisted to {destination ? `collection: ${destination}` : 'specified collection'}
				<Link as="button" type="button" hideExternalIcon onClick={() => dispatch(openOutputCollection(stage))}>
					Go to collection.
				</Link>
			</Body>
		);
	}
	// Reached before a first run, or at any time when writing isn't possible here; then the button
	// is missing and the explanation stands alone.
	return (
		<Body as="div" className={noteStyle}>
			{explanations[stageOperator]}
			{canWrite && (
				<Button
					size="small"
					variant="primary"
					disabled={!isCollationValid}
					onClick={() => void dispatch(runOutputStage(id))}
				>
					{stageOperator === '$merge' ? 'Merge Documents' : 'Save Documents'}
				</Button>
			)}
		</Body>
	);
}

/** Stands below the results of the text editor, which leave the output stage out. */
export function OutputStageBanner({ operator }: { operator: string }) {
	const dispatch = useDispatch();
	const { isLoading, isComplete } = useSelector(state => state.outputStage);
	const canWrite = useCanWriteHere();
	const isCollationValid = useSelector(state => state.options.collationString.isValid);
	// The stage comes from the text's parsed pipeline, where an output stage is the last one. It
	// is needed only to open the collection.
	const stage = useSelector(state => state.textEditor.pipeline.at(-1));
	if (!isOutputStage(operator)) return null;
	// A completed run counts only where this banner could have started it. While one is under way
	// the explanation stays, and the disabled button with its spinner keeps a second click from
	// starting another.
	const isSaved = canWrite && isComplete;
	return (
		<Banner variant="info">
			<div className={rowStyle}>
				{isSaved ? `Documents persisted to collection specified by ${operator}.` : explanations[operator]}
				{isSaved && (
					<Button size="xsmall" onClick={() => dispatch(openOutputCollection(stage))}>
						Go to collection
					</Button>
				)}
				{canWrite && !isComplete && (
					<Button
						size="xsmall"
						disabled={isLoading || !isCollationValid}
						leftGlyph={isLoading ? <SpinLoader title="Loading" /> : undefined}
						onClick={() => void dispatch(saveCollection())}
					>
						Save documents
					</Button>
				)}
			</div>
		</Banner>
	);
}
