import type { FileDialogOptions, getPathForFile, showOpenDialog, showSaveDialog } from '@gannet/desktop-runtime/page';
import { createContext, type ReactNode, useContext, useState } from 'react';

export interface FileChooserOptions extends FileDialogOptions {
	/** Allows several files. */
	multi?: boolean;
	mode?: 'open' | 'save';
	/** As for a file input: extensions with their dot, separated by commas. Media types don't count. */
	accept?: string;
}

type FilesListener = (paths: string[]) => void;

export interface FileInputBackend {
	/** Shows the dialog; the listeners are told how it ends. */
	openFileChooser(options: FileChooserOptions): void;
	/** The listener gets the chosen paths, none when the user cancels. Gives the function that removes it. */
	onFilesChosen(listener: FilesListener): () => void;
	getPathForFile(file: File): Promise<string | undefined>;
}

/** The runtime's dialogs. */
interface Dialogs {
	showOpenDialog: typeof showOpenDialog;
	showSaveDialog: typeof showSaveDialog;
	getPathForFile: typeof getPathForFile;
}

function dialogProperties({ properties = [], multi }: FileChooserOptions): FileDialogOptions['properties'] {
	const words = new Set(properties);
	if (!words.has('openDirectory')) words.add('openFile');
	if (multi) words.add('multiSelections');
	else words.delete('multiSelections');
	return [...words];
}

function dialogFilters({ filters = [], accept = '' }: FileChooserOptions): FileDialogOptions['filters'] {
	const all = [...filters];
	for (const type of accept.split(',').map(entry => entry.trim().toLowerCase())) {
		const extension = type.slice(1);
		if (!type.startsWith('.') || all.some(({ extensions }) => extensions.includes(extension))) continue;
		all.push({ name: `${type} file`, extensions: [extension] });
	}
	return all;
}

/** Lets the user choose files in the dialogs of the runtime. */
export const createDesktopFileInputBackend = (dialogs: Dialogs) => (): FileInputBackend => {
	const listeners = new Set<FilesListener>();

	async function choosePaths(options: FileChooserOptions): Promise<string[]> {
		const { title, defaultPath, buttonLabel } = options;
		const settings = { title, defaultPath, buttonLabel, filters: dialogFilters(options) };
		if (options.mode === 'open') {
			const { filePaths } = await dialogs.showOpenDialog({ ...settings, properties: dialogProperties(options) });
			return filePaths;
		}
		const { filePath } = await dialogs.showSaveDialog(settings);
		return filePath ? [filePath] : [];
	}

	return {
		openFileChooser(options) {
			choosePaths(options).then(
				paths => {
					for (const listener of listeners) listener(paths);
				},
				() => {}, // what was chosen before stays
			);
		},
		onFilesChosen(listener) {
			listeners.add(listener);
			return () => listeners.delete(listener);
		},
		getPathForFile: dialogs.getPathForFile,
	};
};

/** For environments without dialogs. */
export const createDummyFileInputBackend = () => (): FileInputBackend => ({
	openFileChooser() {},
	onFilesChosen: () => () => {},
	getPathForFile: async file => (file as File & { path?: string }).path,
});

const BackendContext = createContext<(() => FileInputBackend) | undefined>(undefined);

/** Settles for all file inputs below it where their files come from. */
export function FileInputBackendProvider({
	createFileInputBackend,
	children,
}: {
	createFileInputBackend: () => FileInputBackend;
	children?: ReactNode;
}) {
	const [createBackend] = useState(() => createFileInputBackend);
	return <BackendContext value={createBackend}>{children}</BackendContext>;
}

/** A backend of the caller's own, if there is a provider. */
export function useFileInputBackend(): FileInputBackend | undefined {
	const createBackend = useContext(BackendContext);
	const [backend] = useState(() => createBackend?.());
	return backend;
}
