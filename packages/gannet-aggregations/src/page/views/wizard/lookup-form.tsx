/*
 * Builds the wizard form that joins documents from another collection. The chosen collection
 * drives the rest of the form: the foreign fields are listed for it, and its name is proposed for
 * the resulting array. The four values live in useFormState, while the lists of collections and
 * foreign fields come from useLoaded, each with a value and a status for its combobox.
 */
import { Combobox, ComboboxOption, css } from '@gannet/gannet-components/page';
import { listCollections, listFieldsOf } from '../../state/wizard';
import { describeLookup, type Lookup } from '../../wizard/bodies';
import { CustomCombobox, FieldCombobox, FormRow, TextField } from './form-parts';
import { type FormProps, useFormState } from './use-form-state';
import { useLoaded } from './use-loaded';

const fieldStyle = css({ flex: '1 1 200px', width: 'auto', maxWidth: 384 });

export function LookupForm({ fields, onChange }: FormProps) {
	// If from and as are both orders, choosing items sets both to items. If the user has named the
	// array lines, only from changes. Both properties go into a single change.
	const [{ as, from, foreignField, localField }, change] = useFormState<Lookup>(
		{ as: '', from: '', foreignField: '', localField: '' },
		describeLookup,
		onChange,
	);
	const collections = useLoaded(listCollections, 'collections');
	// Undefined while no collection is chosen, or when the list does not contain the name, for
	// instance because it has not arrived.
	const source = collections.value.find(({ name }) => name === from);
	// Prefers the full entry from the list and otherwise treats the name as a plain collection. An
	// empty name becomes undefined in the second argument, as there is nothing to list fields of.
	const foreignFields = useLoaded(() => listFieldsOf(source ?? { name: from, type: 'collection' }), from || undefined);
	return (
		<>
			<FormRow>
				Join documents from
				<Combobox
					className={fieldStyle}
					size="small"
					aria-label="Select collection"
					placeholder="Select collection"
					clearable={false}
					searchState={collections.status}
					value={from || null}
					onChange={name => {
						// The list of what is found goes by the collection's name, until the user gives it another.
						if (name) change({ from: name, ...((!as || as === from) && { as: name }) });
					}}
				>
					{collections.value.map(({ name }) => (
						<ComboboxOption key={name} value={name} />
					))}
				</Combobox>
			</FormRow>
			<FormRow>
				where
				<CustomCombobox
					label="Select foreign field"
					customPrefix="Field"
					options={foreignFields.value.map(name => ({ name }))}
					searchState={from ? foreignFields.status : 'error'}
					searchLoadingMessage="Fetching fields ..."
					searchErrorMessage={
						from ? 'Failed to fetch the fields. Type the field name manually.' : 'Select a collection first.'
					}
					value={foreignField}
					onChange={foreignField => change({ foreignField })}
				/>
				matches
				<FieldCombobox
					fields={fields}
					label="Select local field"
					value={localField}
					onChange={localField => change({ localField })}
				/>
			</FormRow>
			<FormRow>
				as
				<TextField label="Name of the array" value={as} onChange={as => change({ as })} />
			</FormRow>
		</>
	);
}
