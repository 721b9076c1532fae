/*
 * Shows one menu with rows in their various states, a separator, nested submenus and a text field,
 * once in the usual dark look and once following the theme.
 */
import { Button } from '../button/button';
import { Icon } from '../icon/icon';
import { Menu, type MenuProps } from './menu';
import { FocusableMenuItem, MenuItem, MenuSeparator } from './menu-item';
import { SubMenu } from './sub-menu';

/**
 * The fixed props come after the spread ones, so an example can't replace its alignment, height or
 * trigger. The height is above the menu's default of 344, leaving more rows in view.
 */
const Example = ({ name, ...props }: MenuProps & { name: string }) => (
	<Menu {...props} justify="start" maxHeight={700} trigger={<Button>{name}</Button>}>
		<MenuItem glyph={<Icon glyph="Edit" />}>Rename</MenuItem>
		<MenuItem glyph={<Icon glyph="Copy" />} description="With all that is in it">
			Copy
		</MenuItem>
		<MenuItem active glyph={<Icon glyph="Checkmark" />}>
			Active
		</MenuItem>
		<MenuItem highlighted glyph={<Icon glyph="Database" />} description="By the keyboard">
			Highlighted
		</MenuItem>
		<MenuItem disabled glyph={<Icon glyph="Lock" />} description="Not now">
			Disabled
		</MenuItem>
		<MenuSeparator />
		<SubMenu title="More" initialOpen glyph={<Icon glyph="Folder" />}>
			<MenuItem>First</MenuItem>
			<SubMenu title="Even more">
				<MenuItem>Deeper</MenuItem>
			</SubMenu>
		</SubMenu>
		<FocusableMenuItem>
			<input aria-label="Filter" placeholder="Filter" />
		</FocusableMenuItem>
		<MenuItem variant="destructive" glyph={<Icon glyph="Trash" />}>
			Delete
		</MenuItem>
	</Menu>
);

/**
 * The first example relies on the menu's default for renderDarkMenu, which is true.
 */
export default {
	'dark, as usual': () => <Example name="Dark" />,
	'by its theme': () => <Example name="Themed" renderDarkMenu={false} />,
};
