/*
 * Sample views of the text fields, each an entry of the default export that draws its fields in a
 * grid of two columns.
 */
import { FormFieldState } from '../form-field/form-field-context';
import { css } from '../foundation/style-instance';
import { controlSizes } from '../tokens/tokens';
import { TextArea } from './text-area';
import { TextInput } from './text-input';

const grid = css({ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 16 });

export default {
	// Goes through the state object, so a new state shows up by itself. Disabled is a prop of its
	// own and gets a separate field.
	States: () => (
		<div className={grid}>
			{Object.values(FormFieldState).map(state => (
				<TextInput key={state} label="Name" description="As it will be shown" state={state} optional />
			))}
			<TextInput label="Name" description="As it will be shown" disabled placeholder="Nobody" />
		</div>
	),
	// Drawn from the size tokens, each field labelled with its size.
	Sizes: () => (
		<div className={grid}>
			{Object.values(controlSizes).map(size => (
				<TextInput key={size} label={size} sizeVariant={size} placeholder="Placeholder" />
			))}
		</div>
	),
	'Text areas': () => (
		<div className={grid}>
			<TextArea label="Notes" defaultValue={'One line\nand another'} />
			<TextArea label="Notes" state="error" />
			<TextArea label="Notes" disabled defaultValue="Disabled" />
		</div>
	),
};
