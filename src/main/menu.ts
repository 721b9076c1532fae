/*
 * Builds the menu of each window from the platform, the preferences, the state of the updater and
 * what the window's tab has reported. A menu is never patched: loadMenu builds it anew and hands
 * it to the window. A message from a tab reloads the menu of that window, while a preference or a
 * new updater state reloads them all. The reported states are kept by window, but the update item
 * is shared by all windows. Clicks emit an event on the application, send a message to a window or
 * act on the runtime directly.
 */
import { type DesktopWindow, type MenuItem, openExternal, openOrTell } from '@gannet/desktop-runtime/main';
import { dialogIcon, makerPage } from '@gannet/gannet-build-settings';
import { debug } from '@gannet/gannet-logging';
import { track } from '@gannet/gannet-telemetry';
import isEqual from 'lodash/isEqual';
import type { MainApplication } from './application';
import { canUpdate, type UpdateState } from './auto-update';
import { openLicense } from './license';
import { askToQuit } from './quit';

const isMac = process.platform === 'darwin';
const print = debug.extend('menu');
const separator: MenuItem = { type: 'separator' };

/** What a window's tab adds to its menu */
interface MenuState {
	/**
	 * When false, the Collection menu gets no items and is left out altogether.
	 */
	showCollection: boolean;
	/** Nothing can be imported into that collection. */
	isReadOnly: boolean;
}

/**
 * Also stands for a window that has reported nothing yet, so hiding the submenu there counts as no
 * change.
 */
const noCollection: MenuState = { showCollection: false, isReadOnly: false };

/** Gives every window its menu, and keeps it in step with the window's tab and the preferences. */
export function setupApplicationMenu(application: MainApplication) {
	const { runtime, preferences } = application;
	// The keys are held weakly: the entry of a closed window needs no removal.
	const states = new WeakMap<DesktopWindow, MenuState>();
	// No state is known yet, which gives "Check for updates…".
	let updateItem = getUpdateItem(application);
	const loadMenu = (window: DesktopWindow) => {
		print(`Loading the menu of window ${window.id}`);
		const updateItems = canUpdate(application) ? [updateItem] : [];
		window.setMenu(buildMenu(application, window, states.get(window) ?? noCollection, updateItems));
	};
	const loadMenus = () => runtime.windows.forEach(loadMenu);
	const setState = (windowId: number, state: MenuState) => {
		const window = runtime.getWindow(windowId);
		// The window may be gone when its message arrives. The states are compared by value
		// because the handlers below create a new object for each message: a tab that reports the
		// same collection twice causes one rebuild.
		if (!window || isEqual(states.get(window) ?? noCollection, state)) return;
		// Has to come before loadMenu, which reads the state from the map.
		states.set(window, state);
		loadMenu(window);
	};
	application.on('new-window', loadMenu);
	runtime.endpoint.respondTo({
		'window:show-collection-submenu': ({ windowId }, { isReadOnly }: { isReadOnly: boolean }) =>
			setState(windowId, { showCollection: true, isReadOnly }),
		'window:hide-collection-submenu': ({ windowId }) => setState(windowId, noCollection),
	});
	preferences.onPreferenceValueChanged('theme', theme => track('Theme Changed', { theme }));
	preferences.onPreferenceValueChanged('readOnly', loadMenus);
	preferences.onPreferenceValueChanged('enableImportExport', loadMenus);
	// No item reads this preference in buildMenu, but the reload asks canUpdate again, which
	// decides on the update item.
	preferences.onPreferenceValueChanged('networkTraffic', loadMenus);
	application.on('auto-updater:new-state', state => {
		// Replaced before the reload, since loadMenu puts the current value into each menu.
		updateItem = getUpdateItem(application, state);
		loadMenus();
	});
	preferences.onPreferenceValueChanged('enableDevTools', isEnabled => {
		loadMenus();
		// Without the item the user could not close tools that are already open from the menu, so
		// they are closed here.
		if (!isEnabled) for (const window of runtime.windows) window.closeDevTools();
	});
}

function getUpdateItem(application: MainApplication, state?: UpdateState): MenuItem {
	// Any other state, and none at all, leads to the item that starts a check. While an update is
	// on its way the item is disabled and has no click.
	switch (state) {
		case 'manual-download':
		case 'downloading-update':
			return { label: 'Installing updates…', enabled: false };
		case 'prompt-for-restart':
		case 'restart-dismissed':
			return { label: 'Restart to Update', click: () => application.emit('menu-request-restart') };
		default:
			return { label: 'Check for updates…', click: () => application.emit('check-for-updates') };
	}
}

function buildMenu(
	application: MainApplication,
	window: DesktopWindow,
	state: MenuState,
	updateItems: MenuItem[],
): MenuItem[] {
	const { runtime, preferences } = application;
	const { name, endpoint } = runtime;
	const { enableDevTools, enableImportExport, readOnly } = preferences.getPreferences();
	// Makes a click handler that reaches only the window this menu belongs to. "Reload Data" below
	// uses broadcast instead.
	const tellWindow = (message: string) => () => endpoint.sendTo(window.id, message);
	const quit: MenuItem = {
		label: isMac ? 'Quit' : 'E&xit',
		accelerator: 'CmdOrCtrl+Q',
		click: () => askToQuit(runtime, preferences),
	};
	const about: MenuItem = { label: `${isMac ? '' : '&'}About ${name}`, click: () => showAbout(application) };
	const link = (label: string, path: string, accelerator?: string): MenuItem => ({
		label,
		accelerator,
		click: () => openOrTell(window, openExternal, makerPage(path)),
	});
	// The level is read at the click and not when the menu is built, so a menu needs no reload
	// after zooming. Levels stay between -3 and 5 in steps of 0.5: zooming in from 4.5 gives 5,
	// and once more still gives 5. The new level is applied and saved, without waiting for either.
	const zoom = (getLevel: (level: number) => number) => () => {
		const zoomLevel = getLevel(runtime.zoomLevel);
		void runtime.setZoomLevel(zoomLevel);
		void preferences.savePreferences({ zoomLevel });
	};
	const windowMenu: MenuItem = {
		label: 'Window',
		submenu: [
			{ label: 'New &Window', accelerator: 'CmdOrCtrl+N', click: () => application.emit('show-connect-window') },
			{ label: 'Minimize', accelerator: 'Command+M', role: 'minimize' },
			{ label: 'Close', accelerator: 'Command+Shift+W', role: 'close' },
		],
	};
	// The separator belongs to the group, so it disappears together with the item when the tools
	// are disabled.
	const devTools: MenuItem[] = [
		separator,
		{ label: '&Toggle DevTools', accelerator: 'Alt+CmdOrCtrl+I', click: () => window.toggleDevTools() },
	];

	// Begins with a separator because it follows other items in both of its places: the
	// application's menu on macOS, and the Edit menu elsewhere.
	const settings: MenuItem[] = [
		separator,
		{ label: '&Settings', accelerator: 'CmdOrCtrl+,', click: tellWindow('window:show-settings') },
	];
	const connections: MenuItem[] = [
		{ label: '&Import Saved Connections', click: tellWindow('gannet:open-import-connections') },
		{ label: '&Export Saved Connections', click: tellWindow('gannet:open-export-connections') },
	];
	const shareSchema: MenuItem = {
		label: '&Share Schema as JSON (Legacy)',
		accelerator: 'Alt+CmdOrCtrl+S',
		click: tellWindow('window:menu-share-schema-json'),
	};
	const importData: MenuItem = { label: '&Import Data', click: tellWindow('gannet:open-import') };
	const exportData: MenuItem = { label: '&Export Collection', click: tellWindow('gannet:open-export') };
	// Import needs consent from both sides: the preference and the collection. Export remains
	// available in either case, as it changes nothing in the collection.
	const importItems = readOnly || state.isReadOnly ? [] : [importData];
	// With everything allowed this gives share, separator, import, export; when read-only, share,
	// separator, export. If enableImportExport is off, the second group is empty and its separator
	// goes with it, which leaves share alone.
	const collection = joinGroups([shareSchema], enableImportExport ? [...importItems, exportData] : []);

	// On macOS the first menu carries the application's name and holds About, Settings and Quit.
	// Elsewhere these are spread over Help, Edit and Connections, and there is no Window menu.
	const menus: MenuItem[] = [
		...(isMac ? [{ label: name, submenu: [about, ...updateItems, ...settings, separator, quit] }] : []),
		{ label: '&Connections', submenu: isMac ? connections : joinGroups(connections, [quit]) },
		{
			label: 'Edit',
			submenu: [
				{ label: 'Undo', accelerator: 'CmdOrCtrl+Z', role: 'undo' },
				{ label: 'Redo', accelerator: 'Shift+CmdOrCtrl+Z', role: 'redo' },
				separator,
				{ label: 'Cut', accelerator: 'CmdOrCtrl+X', role: 'cut' },
				{ label: 'Copy', accelerator: 'CmdOrCtrl+C', role: 'copy' },
				{ label: 'Paste', accelerator: 'CmdOrCtrl+V', role: 'paste' },
				{ label: 'Select All', accelerator: 'CmdOrCtrl+A', role: 'selectAll' },
				separator,
				{ label: 'Find', accelerator: 'CmdOrCtrl+F', click: tellWindow('app:find') },
				...(isMac ? [] : settings),
			],
		},
		{
			label: '&View',
			submenu: [
				{ label: '&Reload', accelerator: 'CmdOrCtrl+Shift+R', click: () => window.reload() },
				{ label: '&Reload Data', accelerator: 'CmdOrCtrl+R', click: () => endpoint.broadcast('app:refresh-data') },
				separator,
				{ label: 'Actual Size', accelerator: 'CmdOrCtrl+0', click: zoom(() => 0) },
				{ label: 'Zoom In', accelerator: 'CmdOrCtrl+=', click: zoom(level => Math.min(level + 0.5, 5)) },
				{ label: 'Zoom Out', accelerator: 'CmdOrCtrl+-', click: zoom(level => Math.max(level - 0.5, -3)) },
				...(enableDevTools ? devTools : []),
			],
		},
		{ label: '&Collection', submenu: state.showCollection ? collection : [] },
		...(isMac ? [windowMenu] : []),
		{
			label: '&Help',
			submenu: [
				link(`&Online ${name} Help`, '/docs/gannet/', 'F1'),
				{
					label: '&License',
					// Nobody waits for the promise of a click, so a failure would otherwise become
					// an unhandled rejection.
					click: () => openLicense(window).catch(error => print('Could not show the license', error)),
				},
				link('&View Source Code on GitHub', '/gannet/source'),
				link('&Suggest a Feature', '/gannet/feedback'),
				link('&Report a Bug', '/gannet/issues'),
				{ label: '&Open Log File', click: () => application.emit('show-log-file-dialog') },
				...(isMac ? [] : [separator, about, ...updateItems]),
			],
		},
	];
	// Drops a menu with no items, such as Collection while no collection is shown.
	return menus.filter(({ submenu }) => submenu?.length);
}

/** Items with a separator between their groups */
const joinGroups = (...groups: MenuItem[][]) =>
	groups.filter(({ length }) => length).flatMap((group, index) => (index ? [separator, ...group] : group));

/**
 * The focused window is looked up when the item is clicked, and the answer to the dialog is not
 * used.
 */
const showAbout = ({ runtime }: MainApplication) =>
	runtime.showMessageBox(
		{
			type: 'info',
			icon: dialogIcon,
			title: `About ${runtime.name}`,
			message: runtime.name,
			detail: `Version ${runtime.version}`,
		},
		runtime.focusedWindow,
	);
