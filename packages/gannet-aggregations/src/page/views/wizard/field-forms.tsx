/*
 * Offers three wizard forms, for projecting, sorting and plain grouping. Each keeps its input in
 * useFormState with a describe function from the bodies module, and the shared controls send their
 * changes back through the returned change function.
 */
import { describeGroup, describeProjection, describeSort, type Projection, type SortRow } from '../../wizard/bodies';
import { Choice, DirectionChoice, FieldCombobox, FieldsCombobox, FormRow, RowList } from './form-parts';
import { type FormProps, useFormState } from './use-form-state';

export function ProjectForm({ fields, onChange }: FormProps) {
	// The chosen fields are renamed here, because the prop called fields holds those on offer.
	const [{ type, fields: chosen }, change] = useFormState<Projection>(
		{ type: 'include', fields: [] },
		describeProjection,
		onChange,
	);
	return (
		<FormRow>
			<Choice
				label="Select projection type"
				options={{ include: 'Include', exclude: 'Exclude' }}
				value={type}
				onChange={type => change({ type })}
			/>
			<FieldsCombobox fields={fields} value={chosen} onChange={fields => change({ fields })} excludesRelated />
		</FormRow>
	);
}

const newRow: SortRow = { field: '', direction: 'Asc' };

export function SortForm({ fields, onChange }: FormProps) {
	// The state is an object, since change takes named properties, whereas describeSort takes the
	// bare array; the small function unwraps it.
	const [{ rows }, change] = useFormState({ rows: [newRow] }, ({ rows }) => describeSort(rows), onChange);
	return (
		<RowList
			rows={rows}
			createRow={() => newRow}
			onChange={rows => change({ rows })}
			renderRow={({ field, direction }, edit, index) => (
				<FormRow>
					{index === 0 ? 'Sort documents by' : 'and'}
					<FieldCombobox fields={fields} value={field} onChange={field => edit({ field })} />
					in
					<DirectionChoice value={direction} onChange={direction => edit({ direction })} />
					order
				</FormRow>
			)}
		/>
	);
}

export function BasicGroupForm({ fields, onChange }: FormProps) {
	// Without the cast the empty array would be inferred as never[], and the names from the
	// combobox would not fit.
	const [{ chosen }, change] = useFormState(
		{ chosen: [] as string[] },
		({ chosen }) => describeGroup(chosen),
		onChange,
	);
	return (
		<FormRow>
			Group documents based on
			<FieldsCombobox fields={fields} value={chosen} onChange={chosen => change({ chosen })} />
		</FormRow>
	);
}
