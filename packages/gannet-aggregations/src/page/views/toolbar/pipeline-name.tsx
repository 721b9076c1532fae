import { Body, css } from '@gannet/gannet-components/page';
import { aggregationsStore } from '../../state/store';

const frameStyle = css({ display: 'flex', minWidth: 0, maxWidth: 240, whiteSpace: 'nowrap' });
const nameStyle = css({ overflow: 'hidden', textOverflow: 'ellipsis' });

/** Under which name the pipeline is kept, and whether it has been changed since. */
export function PipelineName() {
	const { name, isModified } = aggregationsStore.useSelector(state => state.saved);
	const shown = name || 'Untitled';
	return (
		<Body as="div" className={frameStyle} data-testid="pipeline-name">
			<span className={nameStyle} title={shown}>
				{shown}
			</span>
			{isModified && <i>&nbsp;– modified</i>}
		</Body>
	);
}
