/*
 * Shows the toolbar layout closed, open beside the page and open over it. The drawer has no
 * property to start open, so the page inside opens it through the context after mounting.
 */
import { useEffect } from 'react';
import { css } from '../foundation/style-instance';
import { DrawerLayout } from './drawer-layout';
import { DrawerDisplayMode } from './drawer-looks';
import { type DrawerToolbarItem, useDrawerToolbarContext } from './drawer-toolbar';

const frame = css({ height: 220 });
const items: DrawerToolbarItem[] = [
	{ id: 'details', glyph: 'InfoWithCircle', label: 'Details', title: 'Details', content: 'All about the collection' },
	{ id: 'help', glyph: 'QuestionMarkWithCircle', label: 'Help', title: 'Help', content: 'How to find out more' },
	{ id: 'refresh', glyph: 'Refresh', label: 'Refresh', disabled: true },
];

/**
 * Has to be rendered inside `DrawerLayout`, whose provider the hook needs.
 */
function Page({ isOpen = false }) {
	const { openDrawer } = useDrawerToolbarContext();
	// Runs on mount alone, so a drawer closed by hand stays closed.
	useEffect(() => {
		if (isOpen) openDrawer('details');
	}, []);
	return <p>The page</p>;
}

const example = (displayMode: DrawerDisplayMode, isOpen: boolean) => () => (
	<div className={frame}>
		<DrawerLayout toolbarData={items} displayMode={displayMode}>
			<Page isOpen={isOpen} />
		</DrawerLayout>
	</div>
);

export default {
	closed: example(DrawerDisplayMode.Embedded, false),
	embedded: example(DrawerDisplayMode.Embedded, true),
	overlay: example(DrawerDisplayMode.Overlay, true),
};
