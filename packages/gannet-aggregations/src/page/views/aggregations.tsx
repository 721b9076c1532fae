/*
 * Puts the whole sub-tab together from the store's state. The settings panel appears when
 * expanded, and the workspace body shows one of three views: the stage builder, the results or the
 * text builder. The stage builder is handed the ref for the top of its content, while the other
 * two share a scroller that begins with an empty element carrying that ref. Meanwhile a hook
 * watches for outdated previews and asks for new ones.
 */
import { Banner, css, spacing, WorkspaceContainer } from '@gannet/gannet-components/page';
import { useEffect } from 'react';
import { showChanges } from '../state/input-documents';
import { aggregationsStore } from '../state/store';
import { Results } from './results/results';
import { ResultsStatus } from './results/results-header';
import { StageBuilder } from './stages/stage-builder';
import { TextBuilder } from './text/text-builder';
import { PipelineToolbar } from './toolbar/pipeline-toolbar';
import { SettingsPanel } from './toolbar/settings-panel';
import { workspaceId } from './workspace-id';

const frameStyle = css({ position: 'relative', flex: 1, minWidth: 0 });
const workspaceStyle = css({ height: '100%' });
const scrollerStyle = css({ height: '100%', overflowY: 'auto' });
/** Room for one stage */
const minBodyHeight = 300;
const bannerStyle = css({ margin: `0 ${spacing[400]}px ${spacing[400]}px` });

/** The whole sub-tab. */
export function Aggregations() {
	const { useSelector } = aggregationsStore;
	const isPanelOpen = useSelector(state => state.options.settings.isExpanded);
	const workspace = useSelector(state => state.workspace);
	const mode = useSelector(state => state.pipelineMode);
	useFreshPreviews();
	const toolbar = (
		<>
			<PipelineToolbar />
			<UpdateViewError />
		</>
	);
	return (
		<div className={frameStyle} data-testid="aggregations">
			<ResultsStatus />
			{isPanelOpen && <SettingsPanel />}
			<WorkspaceContainer toolbar={toolbar} minBodyHeight={minBodyHeight}>
				{topRef => (
					<div id={workspaceId} className={workspaceStyle}>
						{workspace === 'builder' && mode === 'builder-ui' ? (
							<StageBuilder topRef={topRef} />
						) : (
							<div className={scrollerStyle}>
								<div ref={topRef} />
								{workspace === 'results' ? <Results /> : <TextBuilder />}
							</div>
						)}
					</div>
				)}
			</WorkspaceContainer>
		</div>
	);
}

/** Asks for previews again after others have written, but only while somebody sees them. */
function useFreshPreviews() {
	const dispatch = aggregationsStore.useDispatch();
	// Both conditions are one value on purpose: data that goes out of date behind the results
	// gives false here, and turns true on the return to the builder, which sets off the effect.
	// While it stays true, further changes don't ask again.
	const isOutdated = aggregationsStore.useSelector(state => state.isOutdated && state.workspace === 'builder');
	useEffect(() => {
		if (isOutdated) dispatch(showChanges());
	}, [dispatch, isOutdated]);
}

/**
 * The error lives in the store, so closing the banner dispatches an action that clears it there
 * instead of hiding it locally.
 */
function UpdateViewError() {
	const dispatch = aggregationsStore.useDispatch();
	const error = aggregationsStore.useSelector(state => state.updateViewError);
	return (
		error && (
			<Banner
				variant="danger"
				dismissible
				className={bannerStyle}
				onClose={() => dispatch({ type: 'aggregations/update-view/DISMISS_VIEW_UPDATE_ERROR' })}
			>
				{error}
			</Banner>
		)
	);
}
