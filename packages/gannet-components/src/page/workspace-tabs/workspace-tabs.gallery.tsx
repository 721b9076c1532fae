/*
 * Shows a strip of five workspaces that can be selected, opened, duplicated, closed and moved. The
 * component keeps the open workspaces and the selected index in its state, and the callbacks of
 * the strip change them. Every open workspace also has a panel under the id that its tab refers
 * to, hidden unless it is selected.
 */
import { palette } from '@gannet/kit/page';
import { useState } from 'react';
import { ContextMenuProvider } from '../context-menu/context-menu';
import { TabThemeProvider } from './tab-theme';
import { WorkspaceTab, type WorkspaceTabProps } from './workspace-tab';
import { WorkspaceTabs } from './workspace-tabs';

const { blue, red } = palette;
/**
 * Sets the whole group of colours, as a theme takes the place of the defaults. The focus stays
 * blue, to stand out from the red.
 */
const redTheme = {
	'--workspace-tab-background-color': red.light3,
	'--workspace-tab-selected-background-color': red.light3,
	'--workspace-tab-border-color': red.light2,
	'--workspace-tab-top-border-color': red.light2,
	'--workspace-tab-selected-top-border-color': red.light1,
	'--workspace-tab-color': red.dark2,
	'--workspace-tab-selected-color': red.dark3,
	'&:focus-visible': { '--workspace-tab-selected-color': blue.base, '--workspace-tab-border-color': blue.base },
};

/**
 * Covers the variants of a tab: both special icons, a long title with a tooltip, one whose content
 * is gone, and one that gets the red theme by its title.
 */
const workspaces: Pick<WorkspaceTabProps, 'title' | 'type' | 'iconGlyph' | 'tooltip' | 'isNonExistent'>[] = [
	{ title: 'Welcome', type: 'Welcome', iconGlyph: 'Logo' },
	{ title: 'localhost:27017', type: 'Databases', iconGlyph: 'Server' },
	{
		title: 'shop.orders_of_the_last_year',
		type: 'Collection',
		iconGlyph: 'Folder',
		tooltip: [
			['Connection', 'localhost:27017'],
			['Database', 'shop'],
			['Collection', 'orders_of_the_last_year'],
		],
	},
	{ title: 'shop.gone', type: 'Collection', iconGlyph: 'Folder', isNonExistent: true },
	{ title: 'Production', type: 'Databases', iconGlyph: 'Server' },
];

function Strip() {
	// The first ids are content-0 to content-4. Later ones take the time instead of an index, so
	// they do not meet these.
	const [open, setOpen] = useState(workspaces.map((workspace, id) => ({ ...workspace, id: `content-${id}` })));
	const [selected, setSelected] = useState(2);
	// Adding the length keeps the sum from being negative. With five tabs, a step back from 0
	// gives (0 - 1 + 5) % 5 = 4, and a step on from 4 gives 10 % 5 = 0.
	const step = (by: number) => setSelected((selected + by + open.length) % open.length);
	return (
		<>
			<WorkspaceTabs
				aria-label="Workspaces"
				tabs={open.map(({ id, ...workspace }) => ({
					id,
					// The props of the strip come last and win over those of the workspace.
					renderTab: props => (
						<TabThemeProvider theme={workspace.title === 'Production' ? redTheme : undefined}>
							<WorkspaceTab {...workspace} {...props} />
						</TabThemeProvider>
					),
				}))}
				selectedTabIndex={selected}
				onSelectTab={setSelected}
				onSelectNextTab={() => step(1)}
				onSelectPrevTab={() => step(-1)}
				onCreateNewTab={() => setOpen([...open, { ...workspaces[0], id: `content-${Date.now()}` }])}
				onDuplicateTab={index => setOpen([...open, { ...open[index], id: `content-${Date.now()}` }])}
				onCloseTab={index => setOpen(open.toSpliced(index, 1))}
				onCloseAllOtherTabs={index => setOpen([open[index]])}
				onMoveTab={(from, to) => setOpen(open.toSpliced(from, 1).toSpliced(to, 0, open[from]))}
			/>
			{open.map(({ id }, index) => (
				<div key={id} id={id} role="tabpanel" hidden={index !== selected} style={{ height: 40 }} />
			))}
		</>
	);
}

/**
 * The tabs have context menu items, so the provider for these stands around the strip.
 */
export default {
	Strip: () => (
		<ContextMenuProvider>
			<Strip />
		</ContextMenuProvider>
	),
};
