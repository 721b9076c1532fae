/*
 * Shows the documents on either side of the stage in focus. The output pane takes them from the
 * card itself, while the input pane looks for the nearest enabled stage before it and falls back
 * on the documents of the collection. Both go through the same pane, which adds the sample count,
 * the options menu and the group note, then picks what to show in place of documents when there
 * are none.
 */
import type { Document } from '@gannet/document-model';
import { Body, css, Overline, SpinLoaderWithLabel, spacing } from '@gannet/gannet-components/page';
import { DocumentListView } from '@gannet/gannet-crud/views';
import { isOutputStage, isSearchStage } from '../../pipeline/stage-table';
import { isStageItem, type StageItem } from '../../state/cards';
import { aggregationsStore } from '../../state/store';
import { GroupNote } from '../group-note';
import { copyDocument, OutputOptionsMenu } from '../output-options-menu';
import { OutputStagePreview } from '../output-stage-notes';
import { EmptySearch, isMissingSkyloftStageSupport, SkyloftOnlyStage } from '../skyloft-only-stage';

const { useSelector } = aggregationsStore;

const paneStyle = css({
	display: 'grid',
	gridTemplateColumns: 'minmax(0, 1fr)',
	alignContent: 'start',
	gap: spacing[300],
});
const headerStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200], minHeight: 28 });
const countStyle = css({ flex: '1 0 auto' });

interface PaneProps {
	title: string;
	docs: readonly Document[] | null;
	isLoading: boolean;
	/** The stage that gives the documents; none for those of the collection. */
	card?: StageItem;
}

function Pane({ title, docs, isLoading, card }: PaneProps) {
	// Documents may still be there from before while new ones load. Counting them as 0 hides both
	// the count and the options menu until loading ends.
	const count = isLoading ? 0 : (docs?.length ?? 0);
	return (
		<div className={paneStyle} data-testid={title.toLowerCase().replace(' ', '-')}>
			<div className={headerStyle}>
				<Overline>{title}</Overline>
				<Body className={countStyle}>
					{count > 0 && `Sample of ${count} ${count === 1 ? 'document' : 'documents'}`}
				</Body>
				{count > 0 && <OutputOptionsMenu docs={docs ?? []} buttonText="Options" />}
				{card && <GroupNote card={card} />}
			</div>
			<PaneContent docs={docs} isLoading={isLoading} card={card} />
		</div>
	);
}

function PaneContent({ docs, isLoading, card }: Omit<PaneProps, 'title'>) {
	const env = useSelector(state => state.env);
	const operator = card?.stageOperator ?? '';
	// The order matters: output stages and stages the server doesn't support get their own notes
	// before loading or an empty result is looked at, so neither ends up with a spinner or a plain
	// "No preview documents".
	if (card && isOutputStage(operator)) return <OutputStagePreview card={card} />;
	if (card && isMissingSkyloftStageSupport(env, operator, card.serverError))
		return <SkyloftOnlyStage operator={operator} />;
	if (isLoading) return <SpinLoaderWithLabel progressText="Loading Preview Documents..." title="Loading" />;
	if (docs?.length) return <DocumentListView docs={docs} copyToClipboard={copyDocument} />;
	return isSearchStage(operator) ? <EmptySearch /> : <Body>No preview documents</Body>;
}

export const StageOutput = ({ card }: { card: StageItem }) => (
	<Pane title="Stage Output" docs={card.previewDocs} isLoading={card.loading} card={card} />
);

/** What the nearest stage before gives, or else the collection. */
export function StageInput({ card }: { card: StageItem }) {
	const env = useSelector(state => state.env);
	const input = useSelector(state => state.inputDocuments);
	// The index counts stages only, so other cards must be filtered out before the cut, which
	// leaves out the card itself. For index 3, with stage 2 disabled and stage 1 enabled, this
	// gives stage 1.
	const before = useSelector(({ cards }) =>
		cards
			.filter(isStageItem)
			.slice(0, card.idxInPipeline)
			.findLast(({ disabled }) => !disabled),
	);
	const title = 'Stage Input';
	if (!before) return <Pane title={title} docs={input.documents} isLoading={input.isLoading} />;
	const givesNothing =
		isOutputStage(before.stageOperator) || isMissingSkyloftStageSupport(env, before.stageOperator, before.serverError);
	// No card is passed on, so the pane says that there are no documents instead of repeating the
	// other stage's own note under the title of the input.
	if (givesNothing) return <Pane title={title} docs={null} isLoading={false} />;
	// The earlier stage goes along as the card, so the group note and the message for an empty
	// search are about the stage that gave these documents.
	return <Pane title={title} docs={before.previewDocs} isLoading={before.loading} card={before} />;
}
