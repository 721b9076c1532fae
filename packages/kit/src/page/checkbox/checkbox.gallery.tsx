/*
 * Shows checkboxes in their states, enabled and disabled, and with different texts.
 */
import { Checkbox } from './checkbox';

export default {
	states: () => (
		<>
			<Checkbox label="Unchecked" />
			<Checkbox label="Checked" checked readOnly />
			<Checkbox label="Some of them" indeterminate />
		</>
	),
	disabled: () => (
		<>
			<Checkbox label="Unchecked" disabled />
			<Checkbox label="Checked" disabled checked />
			<Checkbox label="Some of them" disabled indeterminate />
		</>
	),
	// The last has no visible label, so its aria-label takes the place of the default name.
	texts: () => (
		<>
			<Checkbox label="With a description" description="It says more" />
			<Checkbox label="Larger" description="It says more" baseFontSize={16} />
			<Checkbox aria-label="Without a label" />
		</>
	),
};
