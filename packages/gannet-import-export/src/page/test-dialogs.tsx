import { AppRegistry } from '@gannet/gannet-app-registry';
import {
	createDesktopFileInputBackend,
	FileInputBackendProvider,
	GannetComponentsProvider,
} from '@gannet/gannet-components/page';
import { Emitter } from '@gannet/gannet-utils';
import type { ComponentType } from 'react';
import { vi } from 'vitest';
import { type Locator, page } from 'vitest/browser';
import { render } from 'vitest-browser-react';

interface Options {
	/** What the user chooses in every file chooser; nothing unless given. */
	path?: string;
	darkMode?: boolean;
}

/** Shows the dialogs in a window that is connected as "a". */
export async function renderDialogs(
	Plugin: { withMockServices(services: Record<string, never>): ComponentType },
	services: object,
	{ path, darkMode = false }: Options = {},
) {
	const globalAppRegistry = new AppRegistry();
	let isConnected = true;
	const dataService = { id: 7, isConnected: () => isConnected };
	const events = new Emitter();
	const connections = {
		getConnectionById: () => ({ info: { id: 'a' }, title: 'Test' }),
		getDataServiceForConnection: () => dataService,
		on: events.on.bind(events),
		removeListener: events.removeListener.bind(events),
	};
	const dialogs = {
		showOpenDialog: vi.fn(async () => ({ canceled: !path, filePaths: path ? [path] : [] })),
		showSaveDialog: vi.fn(async () => ({ canceled: !path, filePath: path ?? '' })),
		getPathForFile: async () => '',
	};
	const Mocked = Plugin.withMockServices({ connections, globalAppRegistry, ...services } as never);
	await page.viewport(1200, 900);
	const screen = await render(
		<GannetComponentsProvider darkMode={darkMode}>
			<FileInputBackendProvider createFileInputBackend={createDesktopFileInputBackend(dialogs)}>
				<Mocked />
			</FileInputBackendProvider>
		</GannetComponentsProvider>,
	);
	const disconnect = () => {
		isConnected = false;
		events.emit('disconnected', 'a');
	};
	return { screen, dialogs, globalAppRegistry, disconnect };
}

/** A call that the test answers when it likes. */
export function defer<Result>() {
	let resolve: (result: Result) => void = () => {};
	let reject: (error: Error) => void = () => {};
	const promise = new Promise<Result>((...functions) => {
		[resolve, reject] = functions;
	});
	return { promise, resolve, reject };
}

/** Clicks a checkbox, whose own element lies hidden behind what is drawn for it. */
export const toggle = (checkbox: Locator) => (checkbox.element() as HTMLElement).click();
