/*
 * Shows the combobox with two fixed fields; typed text that occurs in neither is offered as an
 * extra, specially labelled row.
 */
import { ComboboxOption } from '@gannet/kit/page';
import { ComboboxWithCustomOption } from './combobox-with-custom-option';

const fields = [{ value: 'location' }, { value: 'name' }];

export default {
	'a field of the shard key': () => (
		<ComboboxWithCustomOption
			label="Shard key field"
			options={fields}
			renderOption={({ value }, index, isCustom) => (
				<ComboboxOption key={index} value={value} displayName={isCustom ? `Field: "${value}"` : value} />
			)}
		/>
	),
};
