/*
 * Shows rows in their states and with different room for glyphs, inside plain boxes that stand in
 * for a list. Nothing here handles keys or clicks, so each state is fixed by props.
 */
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { InputOption, InputOptionContent, type InputOptionProps } from './input-option';

const list = css({ width: 260, margin: 0, padding: 0, border: '1px dashed gray' });

/**
 * The title becomes the content's children, and all other props reach the row itself.
 */
const Row = ({ title, ...props }: InputOptionProps) => (
	<InputOption as="div" {...props}>
		<InputOptionContent
			leftGlyph={<Icon glyph="Database" role="presentation" />}
			rightGlyph={<Icon glyph="Checkmark" role="presentation" />}
			description="Described in a second line"
		>
			{title}
		</InputOptionContent>
	</InputOption>
);

export default {
	states: () => (
		<div role="listbox" aria-label="States" className={list}>
			<Row title="At rest" />
			<Row title="Highlighted" highlighted />
			<Row title="Disabled" disabled />
			<Row title="Highlighted, disabled" highlighted disabled />
		</div>
	),
	// The last name has 87 characters without a blank, so it has to break inside the 260 pixel
	// list.
	glyphs: () => (
		<div role="listbox" aria-label="Glyphs" className={list}>
			<InputOption as="div">
				<InputOptionContent>Room for a glyph</InputOptionContent>
			</InputOption>
			<InputOption as="div">
				<InputOptionContent preserveIconSpace={false}>No room for a glyph</InputOptionContent>
			</InputOption>
			<InputOption as="div">
				<InputOptionContent>{'A_long_name_without_any_blank'.repeat(3)}</InputOptionContent>
			</InputOption>
		</div>
	),
};
