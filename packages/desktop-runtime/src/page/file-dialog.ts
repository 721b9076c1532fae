import type { Folder, WindowService } from '../protocol';
import { createFileList, type FileItem } from './file-list';
import { showMessageBox } from './message-box';
import { addShadowElement, createElement, handleOwnKeys } from './shadow';

export interface FileDialogOptions {
	title?: string;
	/** The file or folder to start with. */
	defaultPath?: string;
	buttonLabel?: string;
	/** Kinds of files to choose from, their extensions without the dot. */
	filters?: { name: string; extensions: string[] }[];
	/** What may be opened: a single file unless given. */
	properties?: ('openFile' | 'openDirectory' | 'multiSelections')[];
}

const styles = `
	dialog { width: min(640px, calc(100vw - 32px)); height: min(520px, calc(100vh - 32px)); }
	dialog[open] { display: flex; flex-direction: column; gap: 12px; }
	h1 { margin: 0; font-size: 15px; }
	.row { display: flex; gap: 8px; align-items: center; }
	.row > input { flex: 1; min-width: 0; }
	.row > label { flex: 1; }
	input:not([type='checkbox']), select {
		padding: 6px 8px;
		border: 1px solid #889397;
		border-radius: 6px;
		background: light-dark(#ffffff, #001e2b);
		color: inherit;
		font: inherit;
	}
	/* The browser's own list stands elsewhere while the window is zoomed. */
	select, ::picker(select) { appearance: base-select; }
	select { min-width: 112px; }
	option:focus-visible { outline-offset: -2px; }
	[role='listbox'] {
		flex: 1;
		overflow: auto;
		padding: 4px;
		border: 1px solid light-dark(#c1c7c6, #3d4f58);
		border-radius: 6px;
		user-select: none;
	}
	[role='option'] { padding: 4px 8px; border-radius: 4px; white-space: pre; }
	.folder { font-weight: 600; }
	.folder::after { content: '/'; }
	[aria-selected='true'] { background: light-dark(#c3e7fe, #0c2657); }
	[role='alert'] { color: light-dark(#970606, #ff6960); }
`;

/** Keeps the folder of the last choice, in which the next dialog begins. */
const lastFolderKey = 'gannet-last-folder';

const impossibleName =
	'Windows can\'t have a file with this name. Names of devices, such as "nul", and these characters are impossible: < > : " / \\ | ? *';

const isAnyKind = ({ extensions }: { extensions: string[] }) => extensions.includes('*');
const hasExtension = (name: string, extensions: string[]) =>
	extensions.includes('*') || extensions.some(extension => name.toLowerCase().endsWith(`.${extension.toLowerCase()}`));

const confirmReplacing = async (path: string) => {
	const { button } = await showMessageBox({
		type: 'warning',
		message: 'Do you want to replace the file?',
		detail: `${path} already exists.`,
		buttons: ['Replace', 'Cancel'],
		defaultButton: 1,
	});
	return button === 0;
};

/** Lets the user choose files or folders, or name a file to save; fulfils with their paths, none when cancelled. */
export function chooseFiles(service: WindowService, mode: 'open' | 'save', options: FileDialogOptions) {
	const { defaultPath = '', properties = ['openFile'], filters = [] } = options;
	const isSaving = mode === 'save';
	const canChooseFolder = !isSaving && properties.includes('openDirectory');
	const canChooseFile = !canChooseFolder || properties.includes('openFile');
	const kinds = [...filters];
	if (!kinds.some(isAnyKind)) kinds.push({ name: 'All files', extensions: ['*'] });
	const verb = isSaving ? 'Save' : 'Open';
	const title = options.title || verb;
	let folder: Folder = { path: '', parent: '', items: [] };
	let chosen: string[] = [];
	/** The user has gone somewhere, from where a late start mustn't lead away. */
	let hasMoved = false;

	const pathInput = createElement('input', { ariaLabel: 'Folder', spellcheck: false });
	const parentButton = createElement(
		'button',
		{ ariaLabel: 'Parent folder', onclick: () => enter(folder.parent) },
		'↑',
	);
	// The name stands there from the start: one that comes later would get in the way of what the user types.
	const defaultName = defaultPath.replace(/^.*[\\/]/, '');
	const nameInput = createElement('input', {
		ariaLabel: 'File name',
		placeholder: 'File name',
		spellcheck: false,
		value: defaultName,
	});
	/** What is typed takes the place of the name and leaves its ending. */
	const selectStem = () => {
		const { value } = nameInput;
		const end = value.lastIndexOf('.');
		nameInput.setSelectionRange(0, end > 0 ? end : value.length);
	};
	const complaint = createElement('div', { role: 'alert' });
	const { list, ...files } = createFileList({
		canSelectSeveral: !isSaving && properties.includes('multiSelections'),
		onSelect([item]) {
			if (item && !item.isFolder) nameInput.value = item.name;
		},
		onOpen: () => {
			const [item] = files.getSelected();
			if (item?.isFolder) void enter(item.path);
			else accept();
		},
	});
	const kindSelect = createElement('select', {
		ariaLabel: 'Kind of file',
		hidden: !canChooseFile,
		onchange: () => draw(),
	});
	kindSelect.append(...kinds.map(({ name }) => new Option(name)));
	const hiddenBox = createElement('input', { type: 'checkbox', onchange: () => draw() });
	const cancelButton = createElement('button', { onclick: () => dialog.close() }, 'Cancel');
	const acceptButton = createElement('button', { className: 'default', onclick: accept }, options.buttonLabel || verb);

	const createRow = (...children: HTMLElement[]) => createElement('div', { className: 'row' }, ...children);
	const dialog = createElement('dialog', { ariaLabel: title }, createElement('h1', {}, title));
	dialog.append(createRow(parentButton, pathInput), list, complaint);
	if (isSaving) dialog.append(createRow(nameInput));
	dialog.append(
		createRow(kindSelect, createElement('label', {}, hiddenBox, ' Hidden files'), cancelButton, acceptButton),
	);

	const getExtensions = () => kinds[kindSelect.selectedIndex]?.extensions ?? [];

	function draw(selectedPath?: string) {
		const extensions = getExtensions();
		const isShown = ({ name, isFolder }: FileItem) =>
			(hiddenBox.checked || !name.startsWith('.')) && (isFolder || (canChooseFile && hasExtension(name, extensions)));
		files.show(folder.items.filter(isShown), selectedPath);
	}

	async function enter(path: string, selectedPath?: string) {
		hasMoved = true;
		complaint.textContent = '';
		try {
			folder = await service.readFolder(path);
		} catch (error) {
			complaint.textContent = (error as Error).message;
		}
		pathInput.value = folder.path;
		draw(selectedPath);
	}

	/** Goes to what a typed text names: a folder's content, or a file in its folder. */
	async function go(text: string) {
		hasMoved = true;
		const { kind, path, folder: parent } = await service.findPlace(folder.path, text);
		if (kind === 'folder') await enter(path);
		else if (kind === 'file') await enter(parent, path);
		else complaint.textContent = kind === 'impossible' ? impossibleName : 'There is no such file or folder.';
	}

	async function start() {
		const lastFolder = localStorage.getItem(lastFolderKey) ?? '';
		const { kind, path, folder: parent } = await service.findPlace(lastFolder, defaultPath);
		const first = await service.readFolder(kind === 'folder' ? path : parent).catch(() => undefined);
		if (hasMoved) return;
		if (first) {
			folder = first;
			if (!pathInput.value) pathInput.value = folder.path;
			draw(path);
		} else await go('~'); // the last folder may be gone
		const name = kind === 'folder' ? '' : path.slice(parent.length).replace(/^[\\/]/, '');
		if (nameInput.value !== defaultName || name === defaultName) return;
		nameInput.value = name;
		selectStem();
	}

	function choose(paths: string[]) {
		chosen = paths;
		dialog.close();
	}

	async function accept() {
		if (isSaving) return save(nameInput.value.trim());
		const selected = files.getSelected();
		if (selected[0]?.isFolder && !canChooseFolder) await enter(selected[0].path);
		else if (selected.length) choose(selected.map(({ path }) => path));
		else if (canChooseFolder && folder.path) choose([folder.path]);
	}

	/** A new file whose name lacks the ending of its kind gets it: other programs know it by that. */
	async function findTarget(name: string) {
		const place = await service.findPlace(folder.path, name);
		const extensions = getExtensions();
		if (place.kind !== 'missing' || hasExtension(name, extensions)) return place;
		return service.findPlace(folder.path, `${name}.${extensions[0]}`);
	}

	async function save(name: string) {
		if (!name) return nameInput.focus();
		// The name counts in the folder that is about to be shown.
		if (!hasMoved) await started;
		const { kind, path, folder: parent } = await findTarget(name);
		if (kind === 'folder') await enter(path);
		else if (kind === 'impossible') complaint.textContent = impossibleName;
		// Among the drives of Windows nobody sees where the file would go.
		else if (hasMoved && !folder.path) await enter(parent);
		else if (kind === 'missing' || (await confirmReplacing(path))) choose([path]);
	}

	const root = addShadowElement('file-dialog', styles);
	root.append(dialog);
	const releaseKeys = handleOwnKeys(root, event => {
		const [target] = event.composedPath();
		if (target === list && files.handleKey(event)) event.preventDefault();
		if (target === pathInput && event.key === 'Enter') void go(pathInput.value);
		if (target === nameInput && event.key === 'Enter') void accept();
	});
	dialog.showModal();
	(isSaving ? nameInput : list).focus();
	selectStem();
	const started = start();
	return new Promise<string[]>(resolve => {
		dialog.onclose = () => {
			releaseKeys();
			root.host.remove();
			if (chosen.length) localStorage.setItem(lastFolderKey, folder.path);
			resolve(chosen);
		};
	});
}
