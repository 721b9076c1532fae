import { Banner, css, spacing, WorkspaceContainer } from '@gannet/gannet-components/page';
import { aggregationsStore } from '../state/store';
import { Results } from './results/results';
import { StageBuilder } from './stages/stage-builder';
import { TextBuilder } from './text/text-builder';
import { PipelineToolbar } from './toolbar/pipeline-toolbar';
import { SettingsPanel } from './toolbar/settings-panel';
import { workspaceId } from './workspace-id';

const frameStyle = css({ position: 'relative', flex: 1, minWidth: 0 });
const workspaceStyle = css({ height: '100%' });
const bannerStyle = css({ margin: `0 ${spacing[400]}px ${spacing[400]}px` });

/** The whole sub-tab. */
export function Aggregations() {
	const { useSelector } = aggregationsStore;
	const isPanelOpen = useSelector(state => state.options.settings.isExpanded);
	const workspace = useSelector(state => state.workspace);
	const mode = useSelector(state => state.pipelineMode);
	return (
		<div className={frameStyle} data-testid="aggregations">
			{isPanelOpen && <SettingsPanel />}
			<WorkspaceContainer toolbar={<PipelineToolbar />}>
				<UpdateViewError />
				<div id={workspaceId} className={workspaceStyle}>
					{workspace === 'results' ? <Results /> : mode === 'builder-ui' ? <StageBuilder /> : <TextBuilder />}
				</div>
			</WorkspaceContainer>
		</div>
	);
}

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
