import { runEditCommand } from '@gannet/desktop-runtime/page';
import type { ContextMenuItem } from './context-menu';

const isInput = (field: Element | null) => field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;

/** What the Edit menu does, for a click on a field, an editor or selected text. */
export function getClipboardItems(target: Element): ContextMenuItem[] {
	const field = target.closest<HTMLElement>('input, textarea, [contenteditable=true]');
	const isWritable = !!field?.matches(':read-write:not([aria-readonly=true])');
	const isSelected = hasSelection(field, target, isWritable);
	if (!isWritable && !isSelected) return [];

	const selection = getSelection();
	const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {};
	const createItem = (label: string, command: 'cut' | 'copy' | 'paste', isEnabled: boolean): ContextMenuItem => ({
		label,
		isDisabled: !isEnabled,
		onAction() {
			// The field may be gone: some go when the keyboard leads from them into the menu.
			if (field?.isConnected === false) return;
			field?.focus({ preventScroll: true });
			// The selection is given back, but not to inputs, which keep theirs.
			if (!isInput(field) && anchorNode?.isConnected && focusNode?.isConnected)
				selection?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
			void runEditCommand(command);
		},
	});
	const copy = createItem('Copy', 'copy', isSelected);
	return isWritable ? [createItem('Cut', 'cut', isSelected), copy, createItem('Paste', 'paste', true)] : [copy];
}

function hasSelection(field: HTMLElement | null, target: Element, isWritable: boolean): boolean {
	if (!isInput(field)) {
		const selection = getSelection();
		return !!selection && !selection.isCollapsed && selection.containsNode(field ?? target, true);
	}
	const { type, selectionStart, selectionEnd } = field;
	// Fields for numbers and dates don't tell what is selected.
	return type !== 'password' && (selectionStart === null ? isWritable : selectionStart !== selectionEnd);
}
