/*
 * Builds a modal dialog in a shadow root beside the page's body and settles a promise with the
 * index of the chosen button and the state of the checkbox. Questions share the root, while each
 * has a dialog of its own that goes with its answer. A click and the dialog's cancel event both
 * end in `answer`, which closes the dialog before it resolves, so the caller goes on with the
 * focus back in the page.
 */
import { getCancelButton, type MessageBoxAnswer, type MessageBoxOptions } from '../message-box';
import { addShadowElement, createElement, handleOwnKeys } from './shadow';

const styles = `
	dialog { width: min(480px, calc(100vw - 32px)); max-height: calc(100vh - 32px); }
	dialog[open] { display: grid; grid-template: auto auto minmax(0, 1fr) auto auto / auto 1fr; }
	/* Each in its own row, also where others are missing: only the details give way in a low window. */
	.title, .message, .detail, label { grid-column: 2; margin-bottom: 8px; }
	.icon { grid-row: 1 / 4; width: 48px; height: 48px; margin-right: 16px; }
	.message { grid-row: 2; font-weight: 600; font-size: 15px; white-space: pre-wrap; overflow-wrap: anywhere; }
	.detail { grid-row: 3; white-space: pre-wrap; overflow: auto; overflow-wrap: anywhere; user-select: text; }
	.title { grid-row: 1; color: light-dark(#5c6c75, #c1c7c6); }
	label { grid-row: 4; display: flex; gap: 8px; align-items: center; }
	.buttons { grid-area: 5 / 1 / 6 / 3; display: flex; gap: 8px; justify-content: flex-end; flex-wrap: wrap; margin-top: 8px; }
	button { min-width: 80px; }
`;

/**
 * Made at the first question and kept, since each further root would add another key listener to
 * the window.
 */
let root: ShadowRoot | undefined;

/** Draws a question above the page and fulfils with the user's answer. */
export function showMessageBox(options: MessageBoxOptions) {
	const { title, message, detail, buttons = ['OK'], defaultButton = 0, icon, checkbox: checkboxLabel } = options;
	if (!root) {
		root = addShadowElement('message-boxes', styles);
		handleOwnKeys(root);
	}
	const dialog = createElement('dialog', { role: 'alertdialog', ariaLabel: title ?? message });
	// Exists even without a label, so that `answer` can read it; it is then not shown and stays
	// false.
	const checkbox = createElement('input', { type: 'checkbox' });

	return new Promise<MessageBoxAnswer>(resolve => {
		const answer = (button: number) => {
			dialog.close(); // gives the focus back
			dialog.remove();
			resolve({ button, checkbox: checkbox.checked });
		};
		const question = createElement('div', { className: 'message' }, message);
		const details = detail ? [createElement('div', { className: 'detail' }, detail)] : [];
		if (icon) dialog.append(createElement('img', { className: 'icon', src: icon, alt: '' }));
		if (title) dialog.append(createElement('div', { className: 'title' }, title));
		dialog.append(question, ...details);
		// Screen readers read this out after the dialog's name.
		dialog.ariaDescribedByElements = title ? [question, ...details] : details;
		if (checkboxLabel) dialog.append(createElement('label', {}, checkbox, checkboxLabel));
		const buttonElements = buttons.map((label, index) =>
			createElement(
				'button',
				{ className: index === defaultButton ? 'default' : '', onclick: () => answer(index) },
				label,
			),
		);
		// The button that Enter presses comes first, so that one moves on from it to the others.
		const drawn = [buttonElements[defaultButton], ...buttonElements].filter(button => button !== undefined);
		// The Set keeps the first mention of each button: for A and B with default 1, [B, A, B]
		// becomes B, A. A click still reports the index in `buttons`.
		dialog.append(createElement('div', { className: 'buttons' }, ...new Set(drawn)));
		// Left to itself, Escape would close the dialog but leave the promise open and the element
		// in the root.
		dialog.addEventListener('cancel', event => {
			event.preventDefault();
			answer(getCancelButton(options));
		});
		root?.append(dialog);
		dialog.showModal();
		// A button can take the focus only once showModal has made the dialog visible.
		buttonElements[defaultButton]?.focus();
	});
}
