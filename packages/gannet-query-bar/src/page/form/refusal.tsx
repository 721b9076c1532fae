/*
 * Names the option that kept the last submit from being applied. The message stays while that
 * option's entry in the store is invalid and still the very object that was refused.
 */
import { css, ErrorSummary, spacing } from '@gannet/gannet-components/page';
import { type QueryBarFields, type QueryOption, queryOptions } from '../query-options';
import { queryBarStore } from '../store';
import { optionLabels, useMistake } from './query-option-input';

const messageStyle = css({ marginTop: spacing[200] });

/** Says why these fields couldn't be applied, until the user corrects them. */
export function Refusal({ fields: refused }: { fields: QueryBarFields | undefined }) {
	// With several such options, the first in the order of queryOptions is named.
	const option = queryBarStore.useSelector(({ fields }) =>
		queryOptions.find(option => !fields[option].valid && fields[option] === refused?.[option]),
	);
	return option && <Mistake option={option} />;
}

/**
 * A component of its own, because useMistake is a hook and needs an option, which Refusal may not
 * have.
 */
function Mistake({ option }: { option: QueryOption }) {
	return <ErrorSummary className={messageStyle} errors={`${optionLabels[option]}: ${useMistake(option)}`} />;
}
