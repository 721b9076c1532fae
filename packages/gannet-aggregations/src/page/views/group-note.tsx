import { Body, css } from '@gannet/gannet-components/page';
import { isOutputStage, limitsGroups, stageOperatorOf } from '../pipeline/stage-table';
import { isStageItem, type StageItem } from '../state/cards';
import { type AggregationsState, aggregationsStore } from '../state/store';

const { useSelector } = aggregationsStore;

const noteStyle = css({ flexBasis: '100%' });

const getOperatorsUpTo = ({ cards }: AggregationsState, { idxInPipeline }: StageItem): string[] =>
	cards
		.filter(isStageItem)
		.slice(0, idxInPipeline + 1)
		.filter(({ disabled }) => !disabled)
		.map(({ stageOperator }) => stageOperator);

/** Warns that the sums in a preview may be too small: in that after a stage, or else in that of the text. */
export function GroupNote({ card }: { card?: StageItem }) {
	const sampleSize = useSelector(state => state.options.largeLimit);
	const totalDocumentCount = useSelector(state => state.collectionStats.document_count);
	const isLimited = useSelector(state => {
		const operators = card ? getOperatorsUpTo(state, card) : state.textEditor.pipeline.map(stageOperatorOf);
		return limitsGroups(operators, { sampleSize, totalDocumentCount });
	});
	// An output stage has no preview, and writes what a run gives.
	if (!isLimited || (card && isOutputStage(card.stageOperator))) return null;
	return (
		<Body className={noteStyle}>Groups count at most the first {sampleSize} documents here. A run counts all.</Body>
	);
}
