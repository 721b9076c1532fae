import { css, spacing } from '@gannet/gannet-components/page';
import { useTabScroll } from '@gannet/gannet-workspaces/page';
import type { Ref } from 'react';
import { aggregationsStore } from '../../state/store';
import { FocusMode } from '../focus/focus-mode';
import { AggregationSidePanel } from '../wizard/side-panel';
import { StageDragContext } from './drag-context';
import { InputDocumentsCard } from './input-documents-card';
import { StageList } from './stage-list';

const rowStyle = css({ position: 'relative', display: 'flex', height: '100%' });
const columnStyle = css({
	flex: 1,
	boxSizing: 'border-box',
	// A stage needs that much beside the wizard.
	minWidth: 360,
	padding: `0 ${spacing[400]}px ${spacing[400]}px`,
	overflowY: 'auto',
});

/** The pipeline as a list of stages, from the documents of the collection down to the last results. */
export function StageBuilder({ topRef }: { topRef: Ref<HTMLDivElement> }) {
	const isSidePanelOpen = aggregationsStore.useSelector(state => state.isSidePanelOpen);
	return (
		<StageDragContext>
			<div className={rowStyle} data-testid="stage-builder">
				<div ref={useTabScroll('stages')} className={columnStyle}>
					<div ref={topRef} />
					<InputDocumentsCard />
					<StageList />
				</div>
				{isSidePanelOpen && <AggregationSidePanel />}
			</div>
			<FocusMode />
		</StageDragContext>
	);
}
