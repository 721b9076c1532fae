/*
 * Shows the toggle off, on and disabled, with one row per state and every size in each row. The
 * toggle keeps no state, so each example holds its own and can be switched.
 */
import { useState } from 'react';
import { css } from '../foundation/style-instance';
import { Toggle, type ToggleProps, toggleSizes } from './toggle';

const row = css({ display: 'flex', gap: 16, alignItems: 'center', padding: 4 });

function Example({ checked: initial = false, ...props }: ToggleProps) {
	// `checked` only sets the start; later changes come from clicks.
	const [checked, setChecked] = useState(initial);
	return <Toggle aria-label="Example" {...props} checked={checked} onChange={setChecked} />;
}

const Row = (props: ToggleProps) => (
	<div className={row}>
		{Object.values(toggleSizes).map(size => (
			<Example key={size} size={size} {...props} />
		))}
	</div>
);

export default {
	off: () => <Row />,
	on: () => <Row checked />,
	disabled: () => (
		<>
			<Row disabled />
			<Row disabled checked />
		</>
	),
};
