/*
 * Puts together the documents tab: a hidden status text for screen readers, the toolbar, the
 * documents in the chosen view, and the dialogs that write. DocumentsContent works out who may
 * edit and hands the result down, while Status and Documents read the progress of the fetch from
 * the store. Both hold back during debouncingLoad, so a quick fetch passes without a loader or an
 * announcement.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { useCanWrite, useWriteObstacle } from '@gannet/gannet-app-stores/page';
import {
	Button,
	CancelLoader,
	css,
	DocumentIcon,
	EmptyContent,
	loadWhenDrawn,
	VisuallyHidden,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useId, useRef } from 'react';
import { BulkDeleteModal } from '../bulk/bulk-delete-modal';
import { BulkUpdateModal } from '../bulk/bulk-update-modal';
import { useCrudActions, useCrudState } from '../crud-context';
import { InsertDocumentDialog } from '../insert/insert-document-dialog';
import { hasOpenDialog } from '../store/crud-state';
import { CrudToolbar } from './crud-toolbar';
import { useFocusAfterLast } from './use-focus-after-last';
import { useNewer } from './use-newer';
import { type DocumentsProps, VirtualizedDocumentJsonView, VirtualizedDocumentListView } from './virtualized-documents';

// The height includes the margin of what stands there instead of documents.
const documentsStyle = css({ display: 'flow-root', height: '100%' });
const centredStyle = css({ display: 'grid', placeItems: 'center', height: '100%' });

/** Tells what is shown, and what has become of it, to those who don't see it. */
function Status() {
	// The order decides which text wins: newer documents go before other news, and both before the
	// range. With start 1, end 20 and no count it reads "1 – 20 of N/A"; while the count loads it
	// stays empty, so that the range is told once.
	const text = useCrudState(({ status, debouncingLoad, docs, start, end, count, loadingCount, news, hasNewer }) => {
		if (status === 'fetching') return debouncingLoad ? '' : 'Fetching Documents';
		if (status === 'initial' || status === 'error') return '';
		if (hasNewer) return 'There are newer documents.';
		if (news) return news;
		if (docs.length === 0) return 'No results';
		return loadingCount ? '' : `${start} – ${end} of ${count ?? 'N/A'}`;
	});
	return (
		<VisuallyHidden role="status" data-testid="documents-status">
			{text}
		</VisuallyHidden>
	);
}

/** The query bar, what can be done with documents, and the documents. */
export function DocumentsContent({ namespace, isReadonly, isTimeSeries }: CollectionTabProps) {
	const canWrite = useCanWrite();
	// With an obstacle the toolbar still counts as editable and shows its buttons disabled, with
	// the reason. The documents get isEditable, which needs canWrite itself.
	const hasObstacle = useWriteObstacle() !== null;
	// Parts of documents can't be edited: written back, they would lose the other fields.
	const isProjected = useCrudState(({ query }) => Object.keys(query.project ?? {}).length > 0);
	// These reasons don't pass by themselves, so here the toolbar leaves its write buttons out
	// instead of disabling them.
	const isFixed = isReadonly || isProjected;
	const isEditable = canWrite && !isFixed;
	// An open dialog stays when writing becomes impossible, with what was typed there.
	const hasDialog = useCrudState(hasOpenDialog);
	// Ties the view switch in the toolbar, through aria-controls, to the element that it changes.
	const documentsId = useId();
	useNewer();
	const documents = useRef<HTMLDivElement>(null);
	useFocusAfterLast(documents);
	return (
		<>
			<Status />
			<WorkspaceContainer
				toolbar={<CrudToolbar isEditable={(canWrite || hasObstacle) && !isFixed} documentsId={documentsId} />}
				data-testid="documents-content"
			>
				{topRef => (
					<div ref={documents} id={documentsId} className={documentsStyle}>
						<Documents topRef={topRef} namespace={namespace} isEditable={isEditable} isTimeSeries={isTimeSeries} />
					</div>
				)}
			</WorkspaceContainer>
			{(isEditable || hasDialog) && (
				<>
					<InsertDocumentDialog namespace={namespace} />
					<BulkUpdateModal namespace={namespace} />
					<BulkDeleteModal namespace={namespace} />
				</>
			)}
		</>
	);
}

// The grid is the largest part of the tab's code, and few tabs show one.
const DocumentTableView = loadWhenDrawn(async () => (await import('../table/document-table-view')).DocumentTableView);

/**
 * The keys have to be the values of state.view, which picks the component in Documents.
 */
const views = { List: VirtualizedDocumentListView, JSON: VirtualizedDocumentJsonView, Table: DocumentTableView };

/**
 * The hooks come before the first return, and the order of the returns matters: each one relies on
 * the cases above it being ruled out.
 */
function Documents(props: DocumentsProps) {
	const { cancelOperation, openImportFileDialog } = useCrudActions();
	const canImport = usePreference('enableImportExport');
	const status = useCrudState(state => state.status);
	const debouncingLoad = useCrudState(state => state.debouncingLoad);
	const isEmpty = useCrudState(({ docs }) => docs.length === 0);
	const View = useCrudState(state => views[state.view]);
	// While the load is still debounced this is passed over, and documents from before stay in
	// sight.
	if (status === 'fetching' && !debouncingLoad) {
		return (
			<div className={centredStyle}>
				<CancelLoader progressText="Fetching Documents" cancelText="Stop" onCancel={cancelOperation} />
			</div>
		);
	}
	if (status === 'initial' || status === 'error') return null;
	if (!isEmpty) return <View {...props} />;
	// Nothing was found so far, but the fetch still runs, so it is too early to say "No results".
	if (status === 'fetching') return null;
	// Only an empty result with the status "fetchedInitial" is put down to an empty collection and
	// offers the import; any other is put down to the query.
	return status === 'fetchedInitial' ? (
		<EmptyContent
			icon={DocumentIcon}
			title="This collection has no data"
			subTitle="It only takes a few seconds to import data from a JSON or CSV file."
			callToAction={
				canImport && (
					<Button
						variant="primary"
						size="small"
						data-testid="import-data-button"
						disabled={!props.isEditable}
						onClick={() => openImportFileDialog('empty-state')}
					>
						Import data
					</Button>
				)
			}
		/>
	) : (
		<EmptyContent icon={DocumentIcon} title="No results" subTitle="Try modifying your query to get results." />
	);
}
