import { getCancelButton, type MessageBoxAnswer, type MessageBoxOptions } from '../message-box';
import { addShadowElement, createElement } from './shadow';

const styles = `
	dialog {
		width: min(480px, calc(100vw - 32px));
		max-height: calc(100vh - 32px);
		padding: 24px;
		border: 1px solid light-dark(#c1c7c6, #3d4f58);
		border-radius: 12px;
		background: light-dark(#ffffff, #112733);
		color: light-dark(#001e2b, #e8edeb);
		box-shadow: 0 8px 24px rgb(0 0 0 / 30%);
	}
	dialog[open] { display: grid; grid-template: auto auto minmax(0, 1fr) auto auto / auto 1fr; row-gap: 8px; }
	dialog::backdrop { background: var(--backdrop, rgb(0 30 43 / 50%)); }
	.icon { grid-row: 1 / 4; width: 48px; height: 48px; margin-right: 16px; }
	.message { grid-column: 2; font-weight: 600; font-size: 15px; white-space: pre-wrap; overflow-wrap: anywhere; }
	.detail { grid-column: 2; white-space: pre-wrap; overflow: auto; overflow-wrap: anywhere; user-select: text; }
	.title { grid-column: 2; color: light-dark(#5c6c75, #c1c7c6); }
	label { grid-column: 2; display: flex; gap: 8px; align-items: center; }
	.buttons { grid-column: 1 / 3; display: flex; gap: 8px; justify-content: flex-end; flex-wrap: wrap; margin-top: 8px; }
	button {
		min-width: 80px;
		padding: 6px 12px;
		border: 1px solid light-dark(#889397, #889397);
		border-radius: 6px;
		background: light-dark(#f9fbfa, #3d4f58);
		color: inherit;
		font: inherit;
	}
	button.default { background: #00684a; border-color: #00593f; color: #ffffff; }
	button:focus-visible { outline: 2px solid light-dark(#0498ec, #0498ec); outline-offset: 2px; }
`;

let root: ShadowRoot | undefined;

/** Draws a question above the page and fulfils with the user's answer. */
export function showMessageBox(options: MessageBoxOptions) {
	const { title, message, detail, buttons = ['OK'], defaultButton = 0, icon, checkbox: checkboxLabel } = options;
	root ??= addShadowElement('message-boxes', styles);
	const dialog = createElement('dialog', { role: 'alertdialog', ariaLabel: title ?? message });
	const checkbox = createElement('input', { type: 'checkbox' });

	return new Promise<MessageBoxAnswer>(resolve => {
		const answer = (button: number) => {
			dialog.remove();
			resolve({ button, checkbox: checkbox.checked });
		};
		if (icon) dialog.append(createElement('img', { className: 'icon', src: icon, alt: '' }));
		if (title) dialog.append(createElement('div', { className: 'title' }, title));
		dialog.append(createElement('div', { className: 'message' }, message));
		if (detail) dialog.append(createElement('div', { className: 'detail' }, detail));
		if (checkboxLabel) dialog.append(createElement('label', {}, checkbox, checkboxLabel));
		const buttonElements = buttons.map((label, index) =>
			createElement(
				'button',
				{ className: index === defaultButton ? 'default' : '', onclick: () => answer(index) },
				label,
			),
		);
		dialog.append(createElement('div', { className: 'buttons' }, ...buttonElements));
		dialog.addEventListener('cancel', event => {
			event.preventDefault();
			answer(getCancelButton(options));
		});
		root?.append(dialog);
		dialog.showModal();
		buttonElements[defaultButton]?.focus();
	});
}
