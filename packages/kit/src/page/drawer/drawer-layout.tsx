/*
 * Lays out a page with a drawer at its right, either beside the content or over it. With toolbar
 * data, a provider holds which item is shown, the container reads that state, and the grid and the
 * wrapper get the same three values from it. A click on a toolbar button goes to the provider and
 * comes back as a new render with other class names. Without toolbar data there is just the grid:
 * the caller puts a drawer among the children and says through `isDrawerOpen` whether an embedded
 * one gets room.
 */
import { type ComponentPropsWithRef, type MouseEvent, useState } from 'react';
import { makeOnceLogger } from '../foundation/once-logger';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { Toolbar, ToolbarIconButton } from '../toolbar/toolbar';
import { Drawer } from './drawer';
import {
	closedOverlayWrapperStyle,
	contentStyle,
	DrawerDisplayMode,
	embeddedColumns,
	embeddedLayoutStyle,
	emptyWrapperStyle,
	looks,
	overlayColumns,
	overlayLayoutStyle,
	overlayWrapperStyle,
	wrapperStates,
	wrapperStyle,
} from './drawer-looks';
import { type DrawerToolbarItem, DrawerToolbarProvider, useDrawerToolbarContext } from './drawer-toolbar';

const logger = makeOnceLogger();

interface LayoutProps extends ComponentPropsWithRef<'div'> {
	displayMode?: DrawerDisplayMode;
	isDrawerOpen?: boolean;
	hasToolbar?: boolean;
	darkMode?: boolean;
}

/** The grid of content and drawer. Only an embedded drawer takes room from the content. */
function LayoutComponent({
	displayMode,
	isDrawerOpen = false,
	hasToolbar = false,
	darkMode: ownDarkMode,
	className,
	...rest
}: LayoutProps) {
	// The resolved mode goes on to the provider below, from which the wrapper and the drawer take
	// their theme.
	const { darkMode } = useDarkModeTheme(ownDarkMode);
	const columns = hasToolbar ? 'toolbar' : 'plain';
	const layout =
		displayMode === DrawerDisplayMode.Overlay
			? [overlayLayoutStyle, overlayColumns[columns]]
			: [embeddedLayoutStyle, embeddedColumns[columns][isDrawerOpen ? 'open' : 'closed']];
	return (
		<PalisadeProvider darkMode={darkMode}>
			<div {...rest} className={cx(layout, className)} />
		</PalisadeProvider>
	);
}
LayoutComponent.displayName = 'LayoutComponent';

/** Toolbar and drawer side by side; the drawer's column grows and shrinks. */
function DrawerWithToolbarWrapper({ displayMode, isDrawerOpen, hasToolbar, className, ...rest }: LayoutProps) {
	const { theme } = useDarkModeTheme();
	const [wasOpen, setWasOpen] = useState(isDrawerOpen);
	// Set while rendering, so React renders again at once and no frame is painted with the old
	// value. It never goes back to false.
	if (isDrawerOpen && !wasOpen) setWasOpen(true);
	const isOverlay = displayMode === DrawerDisplayMode.Overlay;
	// False until the first opening. With the closing animation set from the start, the wrapper
	// would appear at the full 432 pixels and shrink while the page loads.
	const closed = wasOpen && wrapperStates[isOverlay ? 'closedOverlay' : 'closed'];
	return (
		<div
			{...rest}
			className={cx(
				isOverlay && looks[theme].overlay,
				wrapperStyle,
				isOverlay && overlayWrapperStyle,
				isOverlay && !isDrawerOpen && closedOverlayWrapperStyle,
				isDrawerOpen ? wrapperStates.open : closed,
				!hasToolbar && emptyWrapperStyle,
				className,
			)}
		/>
	);
}
DrawerWithToolbarWrapper.displayName = 'DrawerWithToolbarWrapper';

export interface DrawerLayoutProps extends Omit<LayoutProps, 'hasToolbar'> {
	/** One button each; those with content open the drawer. */
	toolbarData?: DrawerToolbarItem[];
	onClose?: (event: MouseEvent) => void;
	'data-palid'?: string;
}

function DrawerToolbarLayoutContainer({
	toolbarData = [],
	displayMode = DrawerDisplayMode.Overlay,
	onClose,
	'data-palid': palId = 'pal-drawer',
	children,
	...rest
}: DrawerLayoutProps) {
	const { openDrawer, closeDrawer, getActiveDrawerContent, isDrawerOpen } = useDrawerToolbarContext();
	const active = getActiveDrawerContent();
	// Spread after `rest` below, so the provider's state wins over an `isDrawerOpen` the caller
	// passed. An empty list counts as no toolbar, though the drawer is still rendered.
	const layout = { displayMode, isDrawerOpen, hasToolbar: toolbarData.length > 0 };
	return (
		<LayoutComponent {...rest} {...layout}>
			<div className={contentStyle}>{children}</div>
			<DrawerWithToolbarWrapper {...layout}>
				{layout.hasToolbar && (
					<Toolbar data-palid={`${palId}-toolbar`}>
						{toolbarData.map(({ id, glyph, label, content, disabled, onClick }) => (
							<ToolbarIconButton
								key={id}
								glyph={glyph}
								label={label}
								disabled={disabled}
								active={id === active?.id}
								onClick={event => {
									// The item's own handler runs first, and for every item. One
									// without content stops there, since `openDrawer` would log an
									// error for it. A click on the item already shown leaves the
									// drawer open.
									onClick?.(event);
									if (content) openDrawer(id);
								}}
							/>
						))}
					</Toolbar>
				)}
				<Drawer
					displayMode={displayMode}
					open={isDrawerOpen}
					title={active?.title}
					data-palid={palId}
					aria-live="polite"
					aria-atomic="true"
					onClose={event => {
						// The caller is told before the state changes, and can't keep the drawer
						// open from here.
						onClose?.(event);
						closeDrawer();
					}}
				>
					{active?.content}
				</Drawer>
			</DrawerWithToolbarWrapper>
		</LayoutComponent>
	);
}
DrawerToolbarLayoutContainer.displayName = 'DrawerToolbarLayoutContainer';

/** A page with a toolbar at its right edge, whose buttons open one drawer. */
export function DrawerLayout({ toolbarData, displayMode = DrawerDisplayMode.Overlay, ...rest }: DrawerLayoutProps) {
	// An empty array passes this test, so a list that runs empty keeps the same tree. A change
	// between undefined and an array swaps the root component, and the children lose their state.
	if (toolbarData) {
		return (
			<DrawerToolbarProvider data={toolbarData}>
				<DrawerToolbarLayoutContainer {...rest} toolbarData={toolbarData} displayMode={displayMode} />
			</DrawerToolbarProvider>
		);
	}
	logger.warn(
		'Using a Drawer without a toolbar is not recommended. To include a toolbar, pass a toolbarData prop containing the desired toolbar items.',
	);
	// Both belong to the toolbar's drawer. They are taken out so that they don't land on the
	// grid's div with the other properties.
	const { onClose: _, 'data-palid': __, ...layout } = rest;
	return <LayoutComponent {...layout} displayMode={displayMode} />;
}
DrawerLayout.displayName = 'DrawerLayout';
