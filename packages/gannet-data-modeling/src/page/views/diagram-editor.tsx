/*
 * Shows a diagram tab from the analysis of its collections to the editing of the result. The step
 * in the store decides between a loader, a banner with ways to go on, and the toolbar with the
 * canvas. Clicks and drags on the canvas become store actions, and the changed diagram comes back
 * through the selectors as new nodes and edges, so no view here keeps a copy of it. Only the
 * viewport is held elsewhere, in the tab's state.
 */
import {
	Banner,
	Button,
	CancelLoader,
	css,
	Icon,
	IconButton,
	spacing,
	useDarkMode,
	useDrawerActions,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { useTabState } from '@gannet/gannet-workspaces/page';
import { type ReactNode, useMemo } from 'react';
import { DiagramCanvas, type DiagramCanvasProps } from '../canvas/diagram-canvas';
import { getDiagramEdges, getDiagramNodes } from '../canvas/records';
import { cancelAnalysis, retryAnalysis } from '../state/analysis';
import { moveCollection, redoEdit, selectRelationship, undoEdit } from '../state/diagram';
import type { DiagramState } from '../state/diagram-reducer';
import { openExport } from '../state/export';
import { dataModelingStore } from '../state/store';
import { DetailsDrawer, detailsId } from './details-drawer';
import { ExportDialog } from './export-dialog';

/**
 * A flow root keeps the margins of the loader and the banner inside the full height. Otherwise
 * they would collapse through the top of the body and shift it.
 */
const bodyStyle = css({ display: 'flow-root', height: '100%' });
const loaderStyle = css({ margin: `${spacing[1600]}px auto` });
const bannerStyle = css({ margin: spacing[400] });
const messageStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200] });
/**
 * With no minimum width and breaks allowed anywhere, a long unbroken name in an error message
 * wraps instead of pushing the buttons out.
 */
const reasonStyle = css({ flex: '1 1 300px', minWidth: 0, overflowWrap: 'anywhere' });

/** Everything that a tab shows once it has left the list. */
export function DiagramEditor() {
	const dispatch = dataModelingStore.useDispatch();
	const step = dataModelingStore.useSelector(state => state.step);
	// The diagram is read apart from the step and may be absent, so the toolbar and the canvas are
	// rendered only when both fit.
	const diagram = dataModelingStore.useSelector(state => state.diagram);
	const error = dataModelingStore.useSelector(state => state.analysisProgress.error);
	return (
		<>
			<WorkspaceContainer toolbar={step === 'EDITING' && diagram && <DiagramToolbar diagram={diagram} />}>
				<div className={bodyStyle}>
					{step === 'ANALYZING' && (
						<CancelLoader
							className={loaderStyle}
							progressText="Analyzing …"
							cancelText="Cancel"
							onCancel={() => dispatch(cancelAnalysis())}
						/>
					)}
					{step === 'ANALYSIS_FAILED' && (
						<RetryBanner>The analysis of the collections has failed. {error?.message}</RetryBanner>
					)}
					{step === 'ANALYSIS_CANCELED' && <RetryBanner>Analysis canceled</RetryBanner>}
					{step === 'EDITING' && diagram && <Diagram key={diagram.id} diagram={diagram} />}
				</div>
			</WorkspaceContainer>
			<DetailsDrawer />
			<ExportDialog />
		</>
	);
}

/**
 * Serves a failed and a canceled analysis alike, with the reason as its children. One button leads
 * back to the choice of collections, the other runs the analysis again.
 */
function RetryBanner({ children }: { children: ReactNode }) {
	const dispatch = dataModelingStore.useDispatch();
	return (
		<Banner variant="danger" className={bannerStyle}>
			<div className={messageStyle}>
				<span className={reasonStyle}>{children}</span>
				<Button
					size="small"
					onClick={() => dispatch({ type: 'data-modeling/generate-diagram-wizard/CHANGE_SELECTED_COLLECTIONS' })}
				>
					Change collections
				</Button>
				<Button size="small" onClick={() => dispatch(retryAnalysis())}>
					Retry
				</Button>
			</div>
		</Banner>
	);
}

const toolbarStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[100],
	padding: `${spacing[200]}px ${spacing[400]}px`,
});
const exportStyle = css({ marginLeft: 'auto' });

/**
 * Undo needs at least two entries in `edits.current`, so the first one can't be undone from here:
 * with one entry the button is disabled, with two it is enabled. Redo needs just one entry in
 * `edits.next`.
 */
function DiagramToolbar({ diagram: { edits } }: { diagram: DiagramState }) {
	const dispatch = dataModelingStore.useDispatch();
	return (
		<div className={toolbarStyle} data-testid="diagram-editor-toolbar">
			<IconButton
				aria-label="Undo"
				title="Undo"
				disabled={edits.current.length < 2}
				onClick={() => dispatch(undoEdit())}
			>
				<Icon glyph="Undo" role="presentation" />
			</IconButton>
			<IconButton
				aria-label="Redo"
				title="Redo"
				disabled={edits.next.length === 0}
				onClick={() => dispatch(redoEdit())}
			>
				<Icon glyph="Redo" role="presentation" />
			</IconButton>
			<Button
				size="xsmall"
				aria-label="Export"
				title="Export"
				className={exportStyle}
				onClick={() => dispatch(openExport())}
			>
				<Icon glyph="Export" role="presentation" />
			</Button>
		</div>
	);
}

/**
 * Kept outside the component so that the canvas gets the same object in each render.
 */
const fitViewOptions = { maxZoom: 1, minZoom: 0.25 };

/**
 * DiagramEditor gives this the diagram's id as key, so another diagram mounts a new canvas and
 * inherits no state from the one before.
 */
function Diagram({ diagram }: { diagram: DiagramState }) {
	const dispatch = dataModelingStore.useDispatch();
	const { openDrawer } = useDrawerActions();
	const { id, name, edits, selectedItems } = diagram;
	// The id in the key keeps the viewports of different diagrams apart. It is undefined until the
	// canvas has reported one.
	const [viewport, setViewport] = useTabState<DiagramCanvasProps['defaultViewport']>(`viewport ${id}`, undefined);
	// The drawer opens with its first content by itself, but stays closed when the user has closed it since.
	const showDetails = () => selectedItems && openDrawer(detailsId);
	// Nodes and edges depend on these two values alone, so a render for another reason, such as a
	// moved viewport, doesn't compute them again.
	const shown = useMemo(() => ({ edits, selectedItems }), [edits, selectedItems]);
	return (
		<DiagramCanvas
			nodes={useMemo(() => getDiagramNodes(shown), [shown])}
			edges={useMemo(() => getDiagramEdges(shown), [shown])}
			title={name || 'Schema Preview'}
			isDarkMode={useDarkMode()}
			nodeDragThreshold={5}
			fitViewOptions={fitViewOptions}
			defaultViewport={viewport}
			onViewportChange={setViewport}
			onNodeClick={namespace => {
				dispatch({ type: 'data-modeling/diagram/COLLECTION_SELECTED', namespace });
				// This still sees the selection of the render that made the handler, not the one
				// just dispatched. With nothing selected before, it does nothing and leaves the
				// opening to the drawer.
				showDetails();
			}}
			onEdgeClick={id => {
				// Here `id` is the relationship's and hides the diagram's id from above.
				dispatch(selectRelationship(id));
				showDetails();
			}}
			onPaneClick={() => dispatch({ type: 'data-modeling/diagram/DIAGRAM_BACKGROUND_SELECTED' })}
			onNodeDragStop={(id, { x, y }) => dispatch(moveCollection(id, [x, y]))}
		/>
	);
}
