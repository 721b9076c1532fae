/*
 * Shows the sample of documents that one stage gives, below a line that says what is shown. A
 * disabled stage gets a fixed message; otherwise the header and the content read the same card
 * separately, each with its own order of checks. For output stages the header names the
 * destination and the content gives way to notes, since the interest lies in where documents go.
 */
import { Body, css, Link, SpinLoaderWithLabel, spacing, Tooltip } from '@gannet/gannet-components/page';
import { STAGE_OPERATORS } from '@gannet/query-vocabulary';
import { getStageDocsLink } from '../../pipeline/stage-docs';
import { getDestinationNamespace, isOutputStage, isSearchStage, stageOperatorOf } from '../../pipeline/stage-table';
import type { StageItem } from '../../state/cards';
import { readStageItem } from '../../state/output-stage';
import { aggregationsStore } from '../../state/store';
import { DocumentStrip } from '../document-strip';
import { GroupNote } from '../group-note';
import { OutputStagePreview } from '../output-stage-notes';
import { EmptySearch, isMissingSkyloftStageSupport, SkyloftOnlyStage } from '../skyloft-only-stage';

const previewStyle = css({
	display: 'grid',
	// Below the header there is always room for a row of documents, so that nothing moves when they appear.
	gridTemplateRows: 'auto minmax(188px, 1fr)',
	height: '100%',
	paddingLeft: spacing[200],
});
const headerStyle = css({ padding: `${spacing[200]}px ${spacing[100]}px 0` });
const messageStyle = css({ display: 'grid', placeContent: 'center', padding: spacing[400], textAlign: 'center' });

const NoDocuments = () => <Body className={messageStyle}>No Preview Documents</Body>;

/** What the pipeline gives after this stage. */
export function StagePreview({ card }: { card: StageItem }) {
	// The grid has two rows, so the empty span stands in for the header. Without it the message
	// would move up into the header's row.
	return (
		<div className={previewStyle} data-testid="stage-preview">
			{card.disabled ? (
				<>
					<span />
					<NoDocuments />
				</>
			) : (
				<>
					<PreviewHeader card={card} />
					<PreviewContent card={card} />
				</>
			)}
		</div>
	);
}

function PreviewHeader({ card }: { card: StageItem }) {
	const namespace = aggregationsStore.useSelector(state => state.namespace);
	const { stageOperator, previewDocs, loading } = card;
	// A card without an operator still needs an element here, to keep the content in the second
	// grid row.
	if (!stageOperator) return <span />;
	// This is false for other stages and null or empty when no destination can be told. In those
	// cases the usual "Output after" header follows.
	const destination = isOutputStage(stageOperator) && describeDestination(namespace, card);
	if (destination) return <Body className={headerStyle}>Documents will be saved to {destination}.</Body>;
	// Missing documents count as 0. The count is left out while loading, and a single document
	// gives "Sample of 1 document".
	const size = previewDocs?.length ?? 0;
	// Where the vocabulary lists an operator more than once, the last entry supplies the
	// description. An operator without one keeps its link, but the tooltip is off.
	const description = STAGE_OPERATORS.findLast(({ value }) => value === stageOperator)?.description;
	return (
		<div className={headerStyle}>
			<Body>
				Output after{' '}
				<Tooltip
					enabled={Boolean(description)}
					trigger={
						<Link href={getStageDocsLink(stageOperator)} target="_blank" hideExternalIcon>
							{stageOperator}
						</Link>
					}
				>
					{description}
				</Tooltip>{' '}
				stage{!loading && ` (Sample of ${size} ${size === 1 ? 'document' : 'documents'})`}
			</Body>
			<GroupNote card={card} />
		</div>
	);
}

/**
 * Looks into the stage's body for the kind of destination. A body with `s3` gives "S3 bucket"; one
 * with `skyloft`, at the top or inside `into`, gives "Skyloft cluster". A plain string has none of
 * these fields and falls through to `getDestinationNamespace`, as does a stage that could not be
 * read.
 */
function describeDestination(namespace: string, card: StageItem): string | null {
	const stage = readStageItem(card);
	const value = stage?.[stageOperatorOf(stage)];
	if (value?.s3) return 'S3 bucket';
	if (value?.skyloft || value?.into?.skyloft) return 'Skyloft cluster';
	return getDestinationNamespace(namespace, stage);
}

/**
 * The order of the returns decides what wins. Text that is empty or has a syntax error comes
 * before anything the server said, and missing Skyloft support comes before the loading state.
 * Output stages leave before the spinner, so neither a spinner nor documents appear for them.
 */
function PreviewContent({ card }: { card: StageItem }) {
	const env = aggregationsStore.useSelector(state => state.env);
	const { stageOperator, value, syntaxError, serverError, loading, previewDocs } = card;
	if (syntaxError || !value) return <NoDocuments />;
	if (isMissingSkyloftStageSupport(env, stageOperator, serverError))
		return <SkyloftOnlyStage operator={stageOperator} />;
	if (isOutputStage(stageOperator)) return <OutputStagePreview card={card} />;
	if (loading) {
		return (
			<div className={messageStyle}>
				<SpinLoaderWithLabel progressText="Loading Preview Documents..." />
			</div>
		);
	}
	if (previewDocs?.length) return <DocumentStrip docs={previewDocs} />;
	// An empty list means that the stage ran and found nothing, which for a search stage has its
	// own hint. Without a list there is no result to explain, so the plain message is used.
	return previewDocs && isSearchStage(stageOperator) ? <EmptySearch /> : <NoDocuments />;
}
