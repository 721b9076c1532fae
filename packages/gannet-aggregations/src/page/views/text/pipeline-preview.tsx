/*
 * Shows the sample that the whole text pipeline gives, with its size and output options above it
 * and a banner below when the last stage writes. Its data comes from the `textEditor` part of the
 * store. The outer component draws the frame, while `PreviewContent` picks one of several states:
 * loading, missing Skyloft support, not run yet, empty, or a list of documents.
 */
import { Body, css, DocumentIcon, Overline, SpinLoader, spacing } from '@gannet/gannet-components/page';
import { DocumentListView } from '@gannet/gannet-crud/views';
import type { ReactNode } from 'react';
import { isOutputStage, isSkyloftOnlyStage, stageOperatorOf } from '../../pipeline/stage-table';
import { aggregationsStore } from '../../state/store';
import { GroupNote } from '../group-note';
import { copyDocument, OutputOptionsMenu } from '../output-options-menu';
import { OutputStageBanner } from '../output-stage-notes';
import { EmptySearch, isMissingSkyloftStageSupport, SkyloftOnlyStage } from '../skyloft-only-stage';

/**
 * The rows are header, content and banner. The content takes the free height, which keeps the
 * banner at the bottom.
 */
const paneStyle = css({
	flex: 1,
	minWidth: 0,
	display: 'grid',
	gridTemplateRows: 'auto 1fr auto',
	gap: spacing[300],
	padding: spacing[300],
});
const headerStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[300] });
const sampleStyle = css({ flex: 'auto' });
const messageStyle = css({
	display: 'grid',
	placeContent: 'center',
	justifyItems: 'center',
	gap: spacing[300],
	textAlign: 'center',
});
const contentStyle = css({ display: 'grid', alignContent: 'start', gap: spacing[200] });

/** The first documents that the text's pipeline gives. An output stage at its end is left out. */
export function PipelinePreview() {
	// The fallback stands outside the selector on purpose. Inside it, a new empty array would be
	// returned on each call, and the component would render again after every change of the store.
	const docs = aggregationsStore.useSelector(state => state.textEditor.previewDocs) ?? [];
	const isLoading = aggregationsStore.useSelector(state => state.textEditor.isLoading);
	// For an empty pipeline `at(-1)` is undefined, and that is what `stageOperatorOf` receives.
	const lastOperator = aggregationsStore.useSelector(state => stageOperatorOf(state.textEditor.pipeline.at(-1)));
	return (
		<div className={paneStyle} data-testid="pipeline-preview">
			<div className={headerStyle}>
				<Overline>Pipeline Output</Overline>
				<Body className={sampleStyle}>
					{!isLoading && docs.length > 0 && `Sample of ${docs.length} ${docs.length === 1 ? 'document' : 'documents'}`}
				</Body>
				<OutputOptionsMenu docs={docs} buttonText="Output Options" />
				<GroupNote />
			</div>
			<PreviewContent />
			{isOutputStage(lastOperator) && <OutputStageBanner operator={lastOperator} />}
		</div>
	);
}

const Message = ({ children }: { children: ReactNode }) => (
	<div className={messageStyle}>
		<DocumentIcon />
		<Body>{children}</Body>
	</div>
);

/**
 * The checks run from the most to the least urgent state. Loading comes first here, so an earlier
 * server error is not shown as missing support while a new request is under way.
 */
function PreviewContent() {
	const env = aggregationsStore.useSelector(state => state.env);
	const { pipeline, isLoading, previewDocs, serverError, isPreviewStale } = aggregationsStore.useSelector(
		state => state.textEditor,
	);
	// Takes the first Skyloft-only operator anywhere in the pipeline, not just at its end. The
	// empty string stands for none, which is also falsy in the test for an empty result below.
	const skyloftOperator = pipeline.map(stageOperatorOf).find(isSkyloftOnlyStage) ?? '';
	if (isLoading) {
		return (
			<div className={messageStyle}>
				<SpinLoader size={24} title="Loading" />
			</div>
		);
	}
	if (isMissingSkyloftStageSupport(env, skyloftOperator, serverError)) {
		return <SkyloftOnlyStage operator={skyloftOperator} />;
	}
	// No list at all means that there is no result yet, so the user is asked to run a preview. An
	// empty list is a result and is handled next.
	if (!previewDocs)
		return <Message>Preview results to see a sample of the aggregated results from this pipeline.</Message>;
	// With a Skyloft-only stage in the pipeline, an empty result gets the search hint instead of
	// the plain message.
	if (previewDocs.length === 0) return skyloftOperator ? <EmptySearch /> : <Message>No preview documents</Message>;
	// Outdated documents stay visible under a note, so the pane does not go blank when the text
	// has moved on.
	return (
		<div className={contentStyle}>
			{isPreviewStale && <Body weight="medium">Output outdated and no longer in sync.</Body>}
			<DocumentListView docs={previewDocs} copyToClipboard={copyDocument} />
		</div>
	);
}
