/*
 * Shows the split button in its variants, disabled, and in the various control sizes, with the
 * same two commands in each menu.
 */
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { MenuItem } from '../menu/menu-item';
import { controlSizes } from '../tokens/tokens';
import { SplitButton } from './split-button';

const row = css({ display: 'flex', flexWrap: 'wrap', gap: 12, alignItems: 'center', padding: 4 });

/**
 * One array can serve all the buttons, because each of them clones the items before giving them
 * its own click handler.
 */
const menuItems = [
	<MenuItem key="here" glyph={<Icon glyph="Connect" />}>
		Connect here
	</MenuItem>,
	<MenuItem key="new" glyph={<Icon glyph="OpenNewTab" />}>
		In a new window
	</MenuItem>,
];

export default {
	variants: () => (
		<div className={row}>
			{(['default', 'primary', 'danger'] as const).map(variant => (
				<SplitButton key={variant} variant={variant} menuItems={menuItems}>
					{variant}
				</SplitButton>
			))}
			<SplitButton disabled menuItems={menuItems}>
				disabled
			</SplitButton>
		</div>
	),
	// These have no children, so the text comes from label.
	sizes: () => (
		<div className={row}>
			{Object.values(controlSizes).map(size => (
				<SplitButton key={size} size={size} variant="primary" menuItems={menuItems} label={size} />
			))}
		</div>
	),
};
