/*
 * Mounts the dialogs that belong to the window, each without its code until it is needed. A
 * LazyDialog first listens to the dialog's events in its place and keeps those that arrive. Once
 * the code is there, it draws the dialog, stops listening and emits the kept events again, now for
 * the dialog itself.
 */
import type { GlobalEvents } from '@gannet/gannet-app-registry';
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import type { Emitter } from '@gannet/gannet-utils';
import { type ComponentType, useEffect, useRef, useState } from 'react';

interface WindowDialog {
	/** The events of the global registry that open it. Nobody else listens to them. */
	events: (keyof GlobalEvents)[];
	/** Gives the plugin that draws it and that listens to the events itself once it is active. */
	load(): Promise<ComponentType>;
}

/** The dialogs that belong to no tab */
const windowDialogs: WindowDialog[] = [
	{ events: ['open-import'], load: async () => (await import('@gannet/gannet-import-export/page')).ImportPlugin },
	{ events: ['open-export'], load: async () => (await import('@gannet/gannet-import-export/page')).ExportPlugin },
	{
		events: ['open-create-view'],
		load: async () => (await import('@gannet/gannet-aggregations/create-view')).CreateView,
	},
	{
		events: ['open-create-database', 'open-create-collection'],
		load: async () => (await import('@gannet/gannet-databases-collections/dialogs')).CreateNamespacePlugin,
	},
	{
		events: ['open-drop-database', 'open-drop-collection'],
		load: async () => (await import('@gannet/gannet-databases-collections/dialogs')).DropNamespacePlugin,
	},
	{
		events: ['open-rename-collection'],
		load: async () => (await import('@gannet/gannet-databases-collections/dialogs')).RenameCollectionPlugin,
	},
	{
		events: ['open-import-connections', 'open-export-connections'],
		load: async () => (await import('@gannet/gannet-connection-import-export/page')).ConnectionImportExport,
	},
	{ events: ['open-gannet-settings'], load: async () => (await import('@gannet/gannet-settings/page')).GannetSettings },
];

/**
 * The first event serves as the key, so no two dialogs may begin with the same one.
 */
export const WindowDialogs = ({ dialogs = windowDialogs }: { dialogs?: WindowDialog[] }) =>
	dialogs.map(dialog => <LazyDialog key={dialog.events[0]} {...dialog} />);

/** Loads a dialog's code at the first of its events. */
function LazyDialog({ events, load }: WindowDialog) {
	// The names are known only at run time here, so the registry is used as a plain emitter
	// without types for each event.
	const registry = useGlobalAppRegistry() as unknown as Emitter;
	const [Dialog, setDialog] = useState<ComponentType>();
	// A ref, because keeping an event must not cause a drawing, and the list must outlast the runs
	// of the effect.
	const missed = useRef<(() => void)[]>([]);
	useEffect(() => {
		if (Dialog) {
			// The dialog is a child, so its effects have run before this one and it can hear the
			// repeats. splice empties the list, so that another run of the effect repeats nothing.
			for (const repeat of missed.current.splice(0)) repeat();
			return;
		}
		const listeners = events.map(name => {
			const listener = async (...args: unknown[]) => {
				// Kept before the loading starts, so events that come during it are repeated too,
				// in their order.
				missed.current.push(() => registry.emit(name, ...args));
				const Loaded = await load();
				// React would call a bare function as an updater, so the component is wrapped in
				// one that returns it.
				setDialog(() => Loaded);
			};
			registry.on(name, listener);
			return () => registry.removeListener(name, listener);
		});
		// React runs this before the effect starts again with the loaded dialog. Otherwise these
		// listeners would catch the repeated events and keep them once more.
		return () => {
			for (const remove of listeners) remove();
		};
	}, [Dialog, events, load, registry]);
	return Dialog && <Dialog />;
}
