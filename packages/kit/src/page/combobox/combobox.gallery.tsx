/*
 * Shows the combobox in its states, in its sizes, with more chips than fit on a line and with
 * grouped options. Each entry of the exported object is a function that returns the elements to
 * draw. `Example` gives most of them the same four options: a plain one, one with a description,
 * one with a display name and a disabled one.
 */
import { FormFieldState } from '../form-field/form-field-context';
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { Combobox, type ComboboxProps, ComboboxSize } from './combobox';
import { ComboboxGroup, ComboboxOption } from './combobox-options';

/**
 * The gap leaves (500 − 16) / 2 = 242 for each of the two columns.
 */
const grid = css({ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 16, width: 500 });

/**
 * The props come after the label and so can replace it, as `sizes` does.
 */
const Example = (props: ComboboxProps) => (
	<Combobox label="Collection" {...props}>
		<ComboboxOption value="customers" />
		<ComboboxOption value="orders" description="All of this year" />
		<ComboboxOption value="products" displayName="Products and their parts" />
		<ComboboxOption value="staff" disabled />
	</Combobox>
);
const several = ['customers', 'orders', 'products'];

export default {
	states: () => (
		<div className={grid}>
			<Example description="To search in" />
			<Example description="To search in" initialValue="orders" />
			{Object.values(FormFieldState).map(state => (
				<Example key={state} state={state} initialValue="orders" />
			))}
			<Example disabled initialValue="orders" />
		</div>
	),
	// Both examples of a size land in one flat array, so the second needs a key of its own.
	sizes: () => (
		<div className={grid}>
			{Object.values(ComboboxSize).flatMap(size => [
				<Example key={size} label={size} size={size} initialValue="orders" />,
				<Example key={`${size} several`} label={size} size={size} multiselect initialValue={several.slice(0, 2)} />,
			])}
		</div>
	),
	overflow: () => (
		<div className={grid}>
			<Example multiselect initialValue={several} />
			<Example multiselect initialValue={several} overflow="scroll-x" />
			<Example multiselect initialValue={several} disabled />
		</div>
	),
	'groups and glyphs': () => (
		<Combobox aria-label="Place" className={css({ width: 240 })}>
			<ComboboxGroup label="Databases">
				<ComboboxOption value="shop" glyph={<Icon glyph="Database" />} />
			</ComboboxGroup>
			<ComboboxGroup label="Collections">
				<ComboboxOption value="orders" glyph={<Icon glyph="Folder" />} />
				<ComboboxOption value="customers" />
			</ComboboxGroup>
		</Combobox>
	),
};
