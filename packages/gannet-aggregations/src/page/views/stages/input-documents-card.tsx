/*
 * Shows the size of the collection and, when expanded, a sample of its documents above the first
 * stage. The count and the sample come from separate parts of the store, so one can be there
 * without the other. Refreshing and collapsing are dispatched, and the card keeps no state of its
 * own.
 */
import {
	Body,
	css,
	Icon,
	IconButton,
	KeylineCard,
	LoadingState,
	Overline,
	spacing,
} from '@gannet/gannet-components/page';
import { refreshInputDocuments } from '../../state/input-documents';
import { aggregationsStore } from '../../state/store';
import { DocumentStrip } from '../document-strip';

const headerStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], padding: spacing[200] });
const contentStyle = css({ padding: `0 ${spacing[300]}px ${spacing[300]}px` });

/** What the first stage gets. */
export function InputDocumentsCard() {
	const dispatch = aggregationsStore.useDispatch();
	// While loading, an old error is held back, so a retry shows progress instead of the previous
	// message. Old documents are hidden during loading and after an error.
	const { documents, error, isExpanded, isLoading } = aggregationsStore.useSelector(state => state.inputDocuments);
	// An unknown count reads "N/A Documents", 0 reads "0 Documents" and 1 reads "1 Document". Zero
	// survives because only null and undefined are replaced.
	const count = aggregationsStore.useSelector(state => state.collectionStats.document_count);
	const label = isExpanded ? 'Collapse' : 'Expand';
	const refresh = () => void dispatch(refreshInputDocuments());
	return (
		<KeylineCard data-testid="input-documents" data-place="input">
			<div className={headerStyle}>
				<IconButton
					aria-label={label}
					title={label}
					aria-expanded={isExpanded}
					onClick={() => dispatch({ type: 'aggregations/input-documents/CollapseToggled' })}
				>
					<Icon glyph={isExpanded ? 'ChevronDown' : 'ChevronRight'} />
				</IconButton>
				<Body>
					{count ?? 'N/A'} Document{count !== 1 && 's'} in the collection
				</Body>
				<IconButton aria-label="Refresh" title="Refresh" onClick={refresh}>
					<Icon glyph="Refresh" />
				</IconButton>
			</div>
			{isExpanded && (
				<div className={contentStyle}>
					<Overline>Preview of documents</Overline>
					{isLoading || error ? (
						<LoadingState
							subject="the sample"
							progressText="Sampling Documents..."
							error={isLoading ? null : error?.message}
							onRetry={refresh}
						/>
					) : (
						<DocumentStrip docs={documents} />
					)}
				</div>
			)}
		</KeylineCard>
	);
}
