/*
 * Shows the collation and the time limit of the pipeline as two text fields whose values live in
 * the store. Each keystroke is dispatched as raw text, and what the store makes of it comes back
 * as value and error state. The fields therefore hold no state of their own.
 */
import { css, Label, spacing, TextInput } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { DEFAULT_MAX_TIME_MS } from '@gannet/veltodb-query-parser';
import { useId } from 'react';
import { changeCollation, changeMaxTimeMS } from '../../state/options';
import { aggregationsStore } from '../../state/store';

const rowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const labelStyle = css({ flex: 'none' });
const collationStyle = css({ flex: 1, minWidth: 0 });
const numberStyle = css({ width: 100 });

/** What goes along with every request of the pipeline. */
export function PipelineOptionsRow() {
	const dispatch = aggregationsStore.useDispatch();
	// `collationString` carries the typed text along with its validity, so that invalid text can
	// stay in the field and be marked. When `isFixed` is set, the field cannot be edited.
	const { collationString, maxTimeMS } = aggregationsStore.useSelector(state => state.options);
	// An upper bound from the preferences, which may be missing. The placeholder shows the smaller
	// of it and the default. With a limit of 5000, a value of 6000 is marked as an error and 5000
	// is not; marking does not stop the value from being dispatched.
	const limit = usePreference('maxTimeMS');
	const [collationId, maxTimeId] = [useId(), useId()];
	return (
		<div className={rowStyle}>
			<Label id={collationId} className={labelStyle}>
				Collation
			</Label>
			<TextInput
				aria-labelledby={collationId}
				className={collationStyle}
				sizeVariant="xsmall"
				placeholder="{ locale: 'simple' }"
				state={collationString.isValid ? 'none' : 'error'}
				disabled={collationString.isFixed}
				value={collationString.text}
				onChange={({ currentTarget }) => dispatch(changeCollation(currentTarget.value))}
			/>
			<Label id={maxTimeId} className={labelStyle}>
				Max Time MS
			</Label>
			<TextInput
				aria-labelledby={maxTimeId}
				className={numberStyle}
				sizeVariant="xsmall"
				inputMode="numeric"
				placeholder={String(Math.min(DEFAULT_MAX_TIME_MS, limit ?? DEFAULT_MAX_TIME_MS))}
				state={limit && maxTimeMS && maxTimeMS > limit ? 'error' : 'none'}
				value={String(maxTimeMS ?? '')}
				onChange={({ currentTarget }) => dispatch(changeMaxTimeMS(currentTarget.value))}
			/>
		</div>
	);
}
