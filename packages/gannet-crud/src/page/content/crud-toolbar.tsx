/*
 * Draws the bar above the documents: the query bar, the menus for adding and exporting data, the
 * bulk buttons, paging, the choice of view, and a notice about errors or outdated results. The
 * parts read what they need from the crud store and call its actions, so little goes through
 * props. useBulkAccess decides for the bulk buttons and the context menu alike. It builds on
 * useIsOutdated, which Notice uses too, so the warning and the disabled buttons follow the same
 * comparison of queries.
 */
import { EJSON, ObjectId } from '@gannet/bson';
import { useWriteObstacle } from '@gannet/gannet-app-stores/page';
import { useCanCreateIndex } from '@gannet/gannet-collection/page';
import {
	Button,
	css,
	DropdownMenuButton,
	ErrorSummary,
	Icon,
	PerformanceSignals,
	SegmentedControl,
	SegmentedControlOption,
	SignalPopover,
	spacing,
	Tooltip,
	useContextMenuItems,
	WarningSummary,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { isQueryEqual, QueryBarComponent, useLastAppliedQuery } from '@gannet/gannet-query-bar/page';
import type { ComponentProps, ReactNode } from 'react';
import { setAllExpanded } from '../cards/set-all-expanded';
import { useCrudActions, useCrudState, useCrudStore } from '../crud-context';
import type { DocumentsView } from '../store/crud-state';
import { exceededTimeLimit } from '../store/fetch-documents';
import { Paging } from './paging';

const toolbarStyle = css({ display: 'grid', gap: spacing[400], padding: spacing[400] });
/**
 * The two groups stand at opposite ends while they fit in one row, and wrap when they don't.
 */
const controlsStyle = css({ display: 'flex', flexWrap: 'wrap', justifyContent: 'space-between', gap: spacing[200] });
const groupStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200] });
/** The label goes where there is little room: the glyph says enough. */
const labelStyle = css({
	[`@container ${WorkspaceContainer.toolbarContainerQueryName} (width < 960px)`]: { display: 'none' },
});

interface CrudToolbarProps {
	/** Documents may be written, or could be if the deployment took writes now. */
	isEditable: boolean;
	/** Of the element that the view is shown in. */
	documentsId: string;
}

/** Everything above the documents. */
export function CrudToolbar({ isEditable, documentsId }: CrudToolbarProps) {
	// The store itself is needed besides its actions, since setExpanded reads the documents from
	// it.
	const store = useCrudStore();
	const { refreshDocuments, openInsertDocumentDialog, openImportFileDialog, openExportFileDialog, viewChanged } =
		store.actions;
	// Without this preference the export button is gone, and onImportFile is undefined, which
	// takes the import entries out of both menus.
	const canTransfer = usePreference('enableImportExport');
	const canExplain = usePreference('enableExplainPlan');
	const resultId = useCrudState(state => state.resultId);
	const view = useCrudState(state => state.view);

	// The id is made on each call, so every dialog opened from here starts with a document that
	// has a fresh _id and nothing else.
	const insertDocument = () => openInsertDocumentDialog({ _id: new ObjectId() });
	const importFile = () => openImportFileDialog('crud-toolbar');
	// Reads the documents when it is called, not when the toolbar is drawn. The toolbar needn't
	// subscribe to them, and a handler from an earlier render still reaches the documents of that
	// moment.
	const setExpanded = (expanded: boolean) => setAllExpanded(store.state.docs, expanded);
	return (
		<ToolbarFrame
			isEditable={isEditable}
			onInsertDocument={insertDocument}
			onImportFile={canTransfer ? importFile : undefined}
			onSetExpanded={setExpanded}
		>
			<QueryBarComponent
				source="crud"
				buttonLabel="Find"
				showExplainButton={canExplain}
				resultId={resultId}
				onApply={() => refreshDocuments(true)}
				onReset={() => refreshDocuments()}
			/>
			<div className={controlsStyle}>
				<div className={groupStyle}>
					{isEditable && (
						<AddDataMenu onImportFile={canTransfer ? importFile : undefined} onInsertDocument={insertDocument} />
					)}
					{canTransfer && (
						<DropdownMenuButton
							data-testid="export-data"
							buttonText="Export Data"
							buttonProps={{ size: 'xsmall', leftGlyph: <Icon glyph="Export" /> }}
							narrowBreakpoint="960px"
							actions={[
								{ action: 'export-query', label: 'Export query results' },
								{ action: 'export-full-collection', label: 'Export the full collection' },
							]}
							onAction={action => openExportFileDialog(action === 'export-full-collection')}
						/>
					)}
					{isEditable && <BulkButtons />}
					<QueryInsight />
				</div>
				<div className={groupStyle}>
					<Paging />
					<DropdownMenuButton
						data-testid="output-options"
						buttonText=""
						buttonProps={{
							size: 'xsmall',
							'aria-label': 'Output Options',
							title: 'Output Options',
							disabled: view === 'Table',
						}}
						actions={[
							{ action: 'expand-all', label: 'Expand all documents' },
							{ action: 'collapse-all', label: 'Collapse all documents' },
						]}
						onAction={action => setExpanded(action === 'expand-all')}
					/>
					<SegmentedControl
						aria-label="View"
						aria-controls={documentsId}
						size="xsmall"
						value={view}
						onChange={value => viewChanged(value as DocumentsView)}
					>
						<SegmentedControlOption value="List" aria-label="Document list" glyph={<Icon glyph="Menu" />} />
						<SegmentedControlOption value="JSON" aria-label="E-JSON View" glyph={<Icon glyph="CurlyBraces" />} />
						<SegmentedControlOption value="Table" aria-label="Table View" glyph={<Icon glyph="Table" />} />
					</SegmentedControl>
				</div>
			</div>
			<Notice />
		</ToolbarFrame>
	);
}

interface AddDataMenuProps {
	/**
	 * Undefined where import is switched off; the menus then leave the entry out.
	 */
	onImportFile?: () => void;
	onInsertDocument: () => void;
}

/**
 * The context menu offers the entries of the "Add data" menu too, so it takes the same handlers.
 */
interface ToolbarFrameProps extends AddDataMenuProps {
	isEditable: boolean;
	onSetExpanded: (expanded: boolean) => void;
	children: ReactNode;
}

/** Around the toolbar, with its context menu. What the menu offers changes with each fetch, the toolbar itself doesn't. */
function ToolbarFrame({ isEditable, onInsertDocument, onImportFile, onSetExpanded, children }: ToolbarFrameProps) {
	const { openExportFileDialog, openBulkUpdateModal, openBulkDeleteDialog, refreshByHand } = useCrudActions();
	const { obstacle, canChange: canChangeAll } = useBulkAccess();
	// isEditable stays true when only an obstacle prevents writing, so the obstacle is checked
	// here as well. The toolbar shows disabled buttons in that case, while the context menu leaves
	// the entries out.
	const canAdd = isEditable && !obstacle;
	const canTransfer = usePreference('enableImportExport');
	// The flags in the list at the end decide which entries there are, so a new condition belongs
	// there too. onImportFile isn't among them because CrudToolbar passes it exactly when
	// canTransfer is true.
	const contextMenu = useContextMenuItems(
		() => [
			{ label: 'Expand all documents', onAction: () => onSetExpanded(true) },
			{ label: 'Collapse all documents', onAction: () => onSetExpanded(false) },
			...(onImportFile && canAdd ? [{ label: 'Import JSON or CSV file', onAction: onImportFile }] : []),
			...(canAdd ? [{ label: 'Insert document...', onAction: onInsertDocument }] : []),
			...(canTransfer
				? [
						{ label: 'Export query results...', onAction: () => openExportFileDialog(false) },
						{ label: 'Export full collection...', onAction: () => openExportFileDialog(true) },
					]
				: []),
			...(isEditable && canChangeAll
				? [
						{ label: 'Bulk update', onAction: () => openBulkUpdateModal() },
						{ label: 'Bulk delete', onAction: openBulkDeleteDialog },
					]
				: []),
			{ label: 'Refresh', onAction: refreshByHand },
		],
		[isEditable, canAdd, canTransfer, canChangeAll],
	);
	return (
		<div ref={contextMenu} className={toolbarStyle} data-testid="documents-toolbar">
			{children}
		</div>
	);
}

/**
 * The tooltip hangs on a div around the button, as a disabled button may not report the pointer
 * itself. It is enabled only with an obstacle, whose text it shows.
 */
function AddDataMenu({ onImportFile, onInsertDocument }: AddDataMenuProps) {
	const obstacle = useWriteObstacle();
	return (
		<Tooltip
			enabled={obstacle !== null}
			trigger={
				<div>
					<DropdownMenuButton
						data-testid="add-data"
						buttonText="Add data"
						buttonProps={{
							size: 'xsmall',
							variant: 'primary',
							leftGlyph: <Icon glyph="PlusWithCircle" />,
							disabled: obstacle !== null,
						}}
						narrowBreakpoint="960px"
						actions={[
							...(onImportFile ? [{ action: 'import-file', label: 'Import JSON or CSV file' }] : []),
							{ action: 'insert-document', label: 'Insert document' },
						]}
						onAction={action => (action === 'import-file' ? onImportFile?.() : onInsertDocument())}
					/>
				</div>
			}
		>
			{obstacle}
		</Tooltip>
	);
}

/** Whether all documents of the query can be changed at once. They have to be those that are shown. */
function useBulkAccess() {
	const obstacle = useWriteObstacle();
	// A limit of 0 means none here: skip 0 with limit 0 is the whole result, while a limit of 20
	// or a skip of 1 cuts it.
	const isCut = useCrudState(({ query }) => query.skip > 0 || query.limit > 0);
	// Until a fetch has succeeded, the user hasn't seen which documents a bulk change would reach.
	const isShown = useCrudState(({ status }) => !['initial', 'fetching', 'error'].includes(status));
	const isOutdated = useIsOutdated();
	// The obstacle and isCut are returned apart from the verdict, because BulkButton explains
	// these two in its tooltip.
	return { obstacle, isCut, canChange: !obstacle && !isCut && isShown && !isOutdated };
}

function BulkButtons() {
	const { openBulkUpdateModal, openBulkDeleteDialog } = useCrudActions();
	return (
		<>
			<BulkButton name="Update" glyph="Edit" change="an update" onClick={() => void openBulkUpdateModal()} />
			<BulkButton name="Delete" glyph="Trash" change="a delete" onClick={openBulkDeleteDialog} />
		</>
	);
}

interface BulkButtonProps {
	name: string;
	glyph: ComponentProps<typeof Icon>['glyph'];
	/** What can't be performed while it is disabled. */
	change: string;
	onClick: () => void;
}

/**
 * The name serves as the label, as aria-label for when the label is hidden in a narrow toolbar,
 * and in lower case for the test id: "Update" gives "crud-bulk-update".
 */
function BulkButton({ name, glyph, change, onClick }: BulkButtonProps) {
	// The button can be disabled without a tooltip, as during a fetch or with an outdated query.
	// When there is both an obstacle and a limit, the obstacle is what the tooltip tells.
	const { obstacle, isCut, canChange } = useBulkAccess();
	return (
		<Tooltip
			enabled={obstacle !== null || isCut}
			trigger={
				<div>
					<Button
						size="xsmall"
						aria-label={name}
						leftGlyph={<Icon glyph={glyph} role="presentation" />}
						disabled={!canChange}
						data-testid={`crud-bulk-${name.toLowerCase()}`}
						onClick={onClick}
					>
						<span className={labelStyle}>{name}</span>
					</Button>
				</div>
			}
		>
			{obstacle ?? `Remove limit and skip in your query to perform ${change}`}
		</Tooltip>
	);
}

/** Says when the server had to read everything to answer the query, and what would help. */
function QueryInsight() {
	const { isSearchIndexesSupported } = useCrudStore().collection;
	const { openCreateIndexModal, openCreateSearchIndexModal } = useCrudActions();
	const canCreate = useCanCreateIndex();
	const isCollectionScan = useCrudState(state => state.isCollectionScan);
	const filter = useCrudState(state => state.query.filter);
	// The preference is read first, so that its hook runs on each render whatever isCollectionScan
	// is.
	const isShown = usePreference('showInsights') && isCollectionScan;
	// Looks through the whole filter as text, so an operator is found at any depth. The \b keeps
	// longer names out: "$regex" matches, "$regexMatch" doesn't.
	const searchesText = isSearchIndexesSupported && /\$(text|regex)\b/.test(EJSON.stringify(filter));
	const signal = PerformanceSignals.get(
		searchesText ? 'skyloft-text-regex-usage-in-query' : 'query-executed-without-index',
	);
	// The dialog has to go with the signal above: both follow searchesText, so the button opens
	// the kind of index that the text is about.
	const openDialog = searchesText ? openCreateSearchIndexModal : openCreateIndexModal;
	// Without the right to create an index the signal still shows, only with no handler. The arrow
	// function keeps the click's arguments from openDialog.
	const onPrimaryActionButtonClick = canCreate ? () => openDialog() : undefined;
	return isShown && <SignalPopover signals={{ ...signal, onPrimaryActionButtonClick }} />;
}

/** Another query was applied than that of the documents. */
function useIsOutdated(): boolean {
	// This is the query that the store holds for its documents; the one from the query bar below
	// may already be another.
	const query = useCrudState(state => state.query);
	// Before and during a fetch a difference means nothing yet, so it doesn't count. An error does
	// count as fetched, which is why useBulkAccess checks for that status itself.
	const isFetched = useCrudState(({ status }) => status !== 'initial' && status !== 'fetching');
	const applied = useLastAppliedQuery();
	return isFetched && !isQueryEqual(applied, query);
}

/** Why there are no documents, or that they aren't those of the query. */
function Notice() {
	const error = useCrudState(state => state.error) as (Error & { code?: unknown }) | null;
	// Asked before the return for errors, since hooks have to run in the same order on each
	// render.
	const isOutdated = useIsOutdated();
	if (error) {
		// The code is of unknown type, so Number brings it to one that can be compared; a missing
		// code becomes NaN and equals nothing. The name is checked too, as other errors may use
		// the same number.
		const isTimeout = error.name === 'VeltoServerError' && Number(error.code) === exceededTimeLimit;
		const advice =
			'Operation exceeded time limit. Please try increasing the maxTimeMS for the query in the expanded filter options.';
		return <ErrorSummary data-testid="documents-error" errors={isTimeout ? advice : error.message} />;
	}
	// An error goes first: the warning about outdated content shows only when there is none.
	if (!isOutdated) return null;
	return (
		<WarningSummary
			data-testid="documents-outdated"
			warnings={
				'The content is outdated and no longer in sync with the current query. Press "Find" again to see the results for the current query.'
			}
		/>
	);
}
