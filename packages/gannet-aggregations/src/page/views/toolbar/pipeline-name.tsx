import { Body, css } from '@gannet/gannet-components/page';
import { aggregationsStore } from '../../state/store';

// It takes the room that the buttons leave, so that none of them moves when the name gets longer.
const frameStyle = css({
	display: 'flex',
	flexGrow: 1,
	width: 0,
	minWidth: 130,
	maxWidth: 'max-content',
	whiteSpace: 'nowrap',
});
const nameStyle = css({ maxWidth: 240, overflow: 'hidden', textOverflow: 'ellipsis' });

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
