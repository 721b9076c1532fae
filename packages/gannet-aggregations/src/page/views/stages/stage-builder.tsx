import { css, spacing } from '@gannet/gannet-components/page';
import { InputDocumentsCard } from './input-documents-card';
import { StageList } from './stage-list';

const columnStyle = css({ padding: `0 ${spacing[400]}px ${spacing[400]}px` });

/** The pipeline as a list of stages, from the documents of the collection down to the last results. */
export const StageBuilder = () => (
	<div className={columnStyle} data-testid="stage-builder">
		<InputDocumentsCard />
		<StageList />
	</div>
);
