/*
 * Shows the select for looking at: one entry for texts, form states and the disabled look, one for
 * the sizes, one for groups with glyphs. Each entry is a function that returns elements, and the
 * first two share one set of planets.
 */
import { FormFieldState } from '../form-field/form-field-context';
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { Option, OptionGroup, Select, type SelectProps, SelectSize } from './select';

const grid = css({ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 16, maxWidth: 500 });

/**
 * The props are spread after the default label, so a caller can replace it, as the sizes do. Venus
 * has no `value` and is chosen by its text; the long name is chosen by `mars`.
 */
const Example = (props: SelectProps) => (
	<Select label="Planet" {...props}>
		<Option>Mercury</Option>
		<Option description="The hottest of them">Venus</Option>
		<Option disabled>Earth</Option>
		<Option value="mars">A planet whose name is too long for the button</Option>
	</Select>
);

export default {
	states: () => (
		<div className={grid}>
			<Example description="One of eight" />
			<Example description="One of eight" defaultValue="mars" />
			{Object.values(FormFieldState).map(state => (
				<Example key={state} state={state} defaultValue="Venus" />
			))}
			<Example disabled defaultValue="Venus" />
		</div>
	),
	sizes: () => (
		<div className={grid}>
			{Object.values(SelectSize).map(size => (
				<Example key={size} label={size} size={size} defaultValue="Venus" />
			))}
		</div>
	),
	'groups and glyphs': () => (
		<Select label="Place" defaultValue="Moon" className={css({ width: 240 })}>
			<OptionGroup label="Planets">
				<Option glyph={<Icon glyph="Cloud" />}>Venus</Option>
				<Option glyph={<Icon glyph="Folder" />}>Mars</Option>
			</OptionGroup>
			<OptionGroup label="Others">
				<Option glyph={<Icon glyph="Lock" />}>Moon</Option>
			</OptionGroup>
		</Select>
	),
};
