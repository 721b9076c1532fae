import { Body, css, cx } from '@gannet/gannet-components/page';
import { aggregationsStore } from '../../state/store';

/** For a name, which gets the room that the buttons in its row leave: none of them moves when it gets longer. */
export const restOfRowStyle = css({
	flexGrow: 1,
	width: 0,
	minWidth: 130,
	maxWidth: 'max-content',
	whiteSpace: 'nowrap',
});
export const cutTextStyle = css({ overflow: 'hidden', textOverflow: 'ellipsis' });
const frameStyle = css({ display: 'flex' });
const nameStyle = css({ maxWidth: 240 });

/** Under which name the pipeline is kept, and whether it has been changed since. */
export function PipelineName() {
	const { name, isModified } = aggregationsStore.useSelector(state => state.saved);
	const shown = name || 'Untitled';
	return (
		<Body as="div" className={cx(frameStyle, restOfRowStyle)} data-testid="pipeline-name">
			<span className={cx(cutTextStyle, nameStyle)} title={shown}>
				{shown}
			</span>
			{isModified && <i>&nbsp;– modified</i>}
		</Body>
	);
}
