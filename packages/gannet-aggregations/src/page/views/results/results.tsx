/*
 * Fills the results area with exactly one of five things: an error banner, a loader with a stop
 * button, a note that documents were written, an empty notice or the list of documents. The choice
 * is made from the aggregation state by a chain of early returns, so their order is part of the
 * behaviour. Stopping, retrying and opening the written collection are dispatched to the store,
 * whose next state selects the next view. The wrapper around it stays mounted while these views
 * replace each other.
 */
import {
	Banner,
	Button,
	CancelLoader,
	css,
	DocumentIcon,
	EmptyContent,
	Link,
	Subtitle,
	showErrorDetails,
	spacing,
	useKeptFocus,
} from '@gannet/gannet-components/page';
import { DocumentJsonView, DocumentListView } from '@gannet/gannet-crud/views';
import { getDestinationNamespace, isWriting } from '../../pipeline/stage-table';
import { openOutputCollection } from '../../state/output-stage';
import { cancelAggregation, turnPage } from '../../state/results';
import { aggregationsStore } from '../../state/store';
import { copyDocument } from '../output-options-menu';

const { useDispatch, useSelector } = aggregationsStore;

const frameStyle = css({ height: '100%' });
const centredStyle = css({ display: 'grid', placeContent: 'center', justifyItems: 'center', gap: 16, height: '100%' });
const listStyle = css({ padding: `0 ${spacing[400]}px ${spacing[400]}px` });
const bannerStyle = css({ margin: `0 ${spacing[400]}px` });
const errorStyle = css({ display: 'flex', flexWrap: 'wrap', justifyContent: 'space-between', gap: spacing[200] });
const buttonsStyle = css({ display: 'flex', gap: spacing[200] });

/** One page of what the pipeline gives, or where it has written to. */
export const Results = () => (
	<div {...useKeptFocus<HTMLDivElement>()} className={frameStyle}>
		<Content />
	</div>
);

function Content() {
	const dispatch = useDispatch();
	const namespace = useSelector(state => state.namespace);
	const { pipeline, documents, loading, error, resultsViewType } = useSelector(state => state.aggregation);
	const writes = isWriting(pipeline);
	// The destination is taken from the last stage alone. In an empty pipeline at(-1) gives
	// undefined. The texts and the link below cope with a missing destination by leaving it out.
	const destination = getDestinationNamespace(namespace, pipeline.at(-1));

	// An error comes first, so it is shown whatever loading or the documents say.
	if (error) return <ResultsError message={error.message} info={error.info} />;
	if (loading) {
		// With a destination of "shop.totals" this reads "Persisting documents to shop.totals
		// namespace", and without one just "Persisting documents".
		const writing = `Persisting documents${destination ? ` to ${destination} namespace` : ''}`;
		return (
			<div className={centredStyle}>
				<CancelLoader
					progressText={writes ? writing : 'Running aggregation'}
					cancelText="Stop"
					onCancel={() => dispatch(cancelAggregation())}
				/>
			</div>
		);
	}
	// This stands before the check for an empty list, since a pipeline that writes is done even
	// when it has no documents to show.
	if (writes) {
		return (
			<div className={centredStyle}>
				<Subtitle as="h2">Results persisted{destination && ` in ${destination} namespace`}</Subtitle>
				{destination && (
					<Link
						as="button"
						type="button"
						hideExternalIcon
						onClick={() => dispatch(openOutputCollection(pipeline.at(-1)))}
					>
						Go to collection
					</Link>
				)}
			</div>
		);
	}
	if (documents.length === 0) {
		return (
			<EmptyContent icon={DocumentIcon} title="No results" subTitle="Try to modify your pipeline to get results" />
		);
	}
	// Every view type other than "document" falls to the JSON view. Both views take the same
	// props, so the choice can be made once, here.
	const View = resultsViewType === 'document' ? DocumentListView : DocumentJsonView;
	return (
		<div className={listStyle} data-testid="aggregation-results">
			<View docs={documents} namespace={namespace} copyToClipboard={copyDocument} />
		</div>
	);
}

function ResultsError({ message, info }: { message: string; info?: unknown }) {
	// Retrying dispatches a page turn by 0, a step that stays on the current page, where the
	// header turns by -1 or 1. The details button depends on info being other than undefined, so
	// even null would bring it up.
	const dispatch = useDispatch();
	return (
		<Banner variant="danger" className={bannerStyle} data-testid="aggregation-error">
			<div className={errorStyle}>
				{message}
				<div className={buttonsStyle}>
					<Button size="xsmall" onClick={() => dispatch(turnPage(0))}>
						RETRY
					</Button>
					{info !== undefined && (
						<Button
							size="xsmall"
							onClick={() => showErrorDetails({ details: info as Record<string, unknown>, closeAction: 'close' })}
						>
							VIEW ERROR DETAILS
						</Button>
					)}
				</div>
			</div>
		</Banner>
	);
}
