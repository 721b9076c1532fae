/*
 * Provides two wizard forms for grouping: one calculates statistics over each group, the other
 * returns selected records from it. Both keep their input in useFormState, which gets a start
 * value, a describe function from the bodies module and the form's onChange. Which accumulators
 * they offer depends on the server version in the store, by which the label records are filtered
 * before they reach the select.
 */
import { ACCUMULATORS, getFilteredCompletions, type KindPattern } from '@gannet/query-vocabulary';
import { aggregationsStore } from '../../state/store';
import {
	type AccumulatorRow,
	describeStatistics,
	describeSubset,
	type Statistics,
	type Subset,
	type SubsetAccumulator,
	subsetAccumulators,
} from '../../wizard/bodies';
import { Choice, CountField, DirectionChoice, FieldCombobox, FieldsCombobox, FormRow, RowList } from './form-parts';
import { type FormProps, useFormState } from './use-form-state';

/** Gives a function that keeps those accumulators of a record that the server knows. */
function useAccumulators(meta: readonly KindPattern[]) {
	const serverVersion = aggregationsStore.useSelector(state => state.serverVersion);
	const known = getFilteredCompletions({ serverVersion, meta }, ACCUMULATORS).map(({ value }) => value);
	// The cast covers what the filter dropped, so the result may lack keys that its type promises.
	// Go through its entries or keys, as Choice does, instead of reading a fixed key.
	return <Value extends string>(labels: Readonly<Record<Value, string>>) =>
		Object.fromEntries(Object.entries(labels).filter(([value]) => known.includes(value))) as Record<Value, string>;
}

/**
 * The keys are what a row stores, the values what the user reads. The options appear in this
 * order, because filtering the entries keeps it.
 */
const statistics = {
	$avg: 'Average',
	$count: 'Count',
	$max: 'Maximum',
	$min: 'Minimum',
	$stdDevPop: 'Standard Deviation',
	$sum: 'Sum',
};
/**
 * One object serves as the first row and as each added row. This works because RowList never
 * writes to a row but spreads it into a new one.
 */
const newRow: AccumulatorRow = { accumulator: '', field: '' };

/**
 * $count needs no field, so choosing it hides the field box and empties the field in the same
 * edit. A row with $avg and price becomes $count with an empty field; otherwise the hidden price
 * would stay in the state that describeStatistics gets.
 */
export function GroupWithStatisticsForm({ fields, onChange }: FormProps) {
	const [{ rows, groupFields }, change] = useFormState<Statistics>(
		{ rows: [newRow], groupFields: [] },
		describeStatistics,
		onChange,
	);
	const options = useAccumulators(['accumulator'])(statistics);
	return (
		<>
			<RowList
				rows={rows}
				createRow={() => newRow}
				onChange={rows => change({ rows })}
				renderRow={({ accumulator, field }, edit, index) => (
					<FormRow>
						{index === 0 ? 'Calculate' : 'and'}
						<Choice
							label="Select accumulator"
							options={options}
							value={accumulator as keyof typeof statistics | ''}
							onChange={accumulator => edit({ accumulator, ...(accumulator === '$count' && { field: '' }) })}
						/>
						{accumulator !== '$count' && (
							<>
								of
								<FieldCombobox fields={fields} value={field} onChange={field => edit({ field })} />
							</>
						)}
					</FormRow>
				)}
			/>
			<FormRow>
				grouped by
				<FieldsCombobox fields={fields} value={groupFields} onChange={groupFields => change({ groupFields })} />
			</FormRow>
		</>
	);
}

/**
 * Reduces each entry to its label, as useAccumulators and Choice work with plain records of value
 * and text.
 */
const subsetLabels = Object.fromEntries(
	Object.entries(subsetAccumulators).map(([value, { label }]) => [value, label]),
) as Record<SubsetAccumulator, string>;

/**
 * Only the keys are used, to find out whether the server knows at least one of these accumulators.
 */
const severalLabels = { $firstN: '', $lastN: '', $topN: '', $bottomN: '' };

const newSubset: Subset = {
	accumulator: '',
	numberOfRecords: 1,
	projectFields: [],
	groupFields: [],
	sortFields: [],
	sortDirection: 'Asc',
};

export function GroupWithSubsetForm({ fields, onChange }: FormProps) {
	const [subset, change] = useFormState(newSubset, describeSubset, onChange);
	// An emptied count field reports null, which is stored as 0, and a stored 0 is shown as an
	// empty field again. The state thus always holds a number.
	const { accumulator, numberOfRecords, projectFields, groupFields, sortFields, sortDirection } = subset;
	const options = useAccumulators(['accumulator', 'accumulator:*'])(subsetLabels);
	// Calls the hook a second time with a narrower kind pattern. The call must stay outside of
	// conditions, like that of any hook; only its result decides whether the count field is drawn.
	const canPickSeveral = Object.keys(useAccumulators(['accumulator'])(severalLabels)).length > 0;
	return (
		<>
			<FormRow>
				Return the
				<Choice
					label="Select accumulator"
					options={options}
					value={accumulator}
					onChange={accumulator => change({ accumulator })}
				/>
				{canPickSeveral && (
					<>
						<CountField
							label="Number of records"
							value={numberOfRecords || null}
							onChange={count => change({ numberOfRecords: count ?? 0 })}
						/>
						of
					</>
				)}
				<FieldsCombobox
					fields={fields}
					label="Select project field names"
					value={projectFields}
					onChange={projectFields => change({ projectFields })}
				/>
			</FormRow>
			<FormRow>
				from a group of
				<FieldsCombobox
					fields={fields}
					label="Select group field names"
					value={groupFields}
					onChange={groupFields => change({ groupFields })}
				/>
			</FormRow>
			{accumulator && subsetAccumulators[accumulator].isSorted && (
				<FormRow>
					documents from a list sorted by
					<FieldsCombobox
						fields={fields}
						label="Select sort field names"
						value={sortFields}
						onChange={sortFields => change({ sortFields })}
					/>
					in
					<DirectionChoice value={sortDirection} onChange={sortDirection => change({ sortDirection })} />
					order
				</FormRow>
			)}
		</>
	);
}
