/*
 * Shows a switch that is on while the stage takes part in the pipeline; the card stores the
 * opposite, `disabled`, so the value is negated both when read and when dispatched.
 */
import { Toggle } from '@gannet/gannet-components/page';
import type { StageItem } from '../../state/cards';
import { setStageDisabled } from '../../state/stage-editor';
import { aggregationsStore } from '../../state/store';

/** Takes a stage out of the pipeline and puts it back. */
export function StageToggle({ card: { id, disabled }, label }: { card: StageItem; label: string }) {
	const dispatch = aggregationsStore.useDispatch();
	return (
		<Toggle
			size="xsmall"
			aria-label={label}
			title={label}
			checked={!disabled}
			onChange={checked => dispatch(setStageDisabled(id, !checked))}
		/>
	);
}
