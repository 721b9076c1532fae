import { plainText } from '@gannet/bson-type-checker';
import type { FilterEdits } from '@gannet/collection-tab-contracts';
import { matchesDistinctValue } from '@gannet/veltodb-query-parser';
import type { Bar, Choice } from './bars';

/** A change of the filter, as the query bar takes it. */
export type FilterEdit = {
	[Kind in keyof FilterEdits]: [kind: Kind, payload: FilterEdits[Kind]];
}[keyof FilterEdits];

/** A field whose bars are chosen one by one, or from one to another. */
interface ChosenField {
	field: string;
	isRange: boolean;
}

const lowerBound = (choice: Choice) => ('value' in choice ? choice.value : choice.min);
const upperBound = (choice: Choice) => ('value' in choice ? choice.value : choice.max);

/** What a range can find: NaN lies in none, and can only be chosen alone. */
function withoutNaN(choices: readonly Choice[]): readonly Choice[] {
	const others = choices.filter(choice => !('value' in choice) || plainText(choice.value) !== 'NaN');
	return others.length > 0 ? others : choices;
}

function toRange(field: string, lowest: Choice, highest: Choice): FilterEdits['setRangeValues'] {
	const max = upperBound(highest);
	// Without any bound documents would be found that have no number there.
	const least = max === undefined ? Number.NEGATIVE_INFINITY : undefined;
	return { field, min: lowerBound(lowest) ?? least, max, maxInclusive: 'value' in highest };
}

/** What a click on a bar does; with Shift, `anchor` is the one that was clicked before. */
export function getClickEdit(
	{ field, isRange }: ChosenField,
	bars: readonly Bar[],
	index: number,
	{ shiftKey = false, anchor }: { shiftKey?: boolean; anchor?: number } = {},
): FilterEdit | undefined {
	const choice = bars[index]?.choice;
	if (!choice) return;
	if (isRange && shiftKey && anchor !== undefined) {
		const covered = bars
			.slice(Math.min(anchor, index), Math.max(anchor, index) + 1)
			.flatMap(({ choice }) => choice ?? []);
		const choices = withoutNaN(covered);
		return ['setRangeValues', toRange(field, choices[0], choices[choices.length - 1])];
	}
	if (!('value' in choice)) return ['setRangeValues', { ...toRange(field, choice, choice), unsetIfSet: true }];
	const edit = { field, value: choice.value, unsetIfSet: true };
	return shiftKey && !isRange ? ['toggleDistinctValue', edit] : ['setValue', edit];
}

/** What drawing over these bars, which stand in the order of their values, does. */
export function getDragEdit({ field, isRange }: ChosenField, bars: readonly Bar[]): FilterEdit {
	const covered = bars.flatMap(({ choice }) => choice ?? []);
	const choices = isRange ? withoutNaN(covered) : covered;
	const [lowest] = choices;
	const highest = choices.at(-1);
	if (!lowest || !highest) return ['clearValue', { field }];
	if (!isRange) return ['setDistinctValues', { field, value: choices.map(lowerBound) }];
	if ('value' in lowest && 'value' in highest && matchesDistinctValue(lowest.value, highest.value))
		return ['setValue', { field, value: lowest.value }];
	return ['setRangeValues', toRange(field, lowest, highest)];
}
