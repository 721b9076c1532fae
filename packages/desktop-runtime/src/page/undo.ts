import { getKeyNames, isMac } from './keys';

type Field = HTMLInputElement | HTMLTextAreaElement;

/** Where the selection of a field begins and ends. The browser tells neither of a number field. */
type Selection = [start: number | null, end: number | null];

/** A text that a field has shown, with what was selected when the text came and when the user began to change it. */
interface Shown {
	text: string;
	atFirst: Selection;
	atLast: Selection;
}

interface Typed {
	texts: Shown[];
	/** Which of them the field shows. */
	place: number;
	/** The change that led to the last text. */
	change?: InputEvent;
}

const maxSteps = 100;

const isField = (target: EventTarget | undefined): target is Field =>
	target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

const getSelection = ({ selectionStart, selectionEnd }: Field): Selection => [selectionStart, selectionEnd];

const show = (field: Field): Shown => ({
	text: field.value,
	atFirst: getSelection(field),
	atLast: getSelection(field),
});

const isInWord = ({ inputType, data }: InputEvent) => inputType === 'insertText' && !/\s/.test(data ?? '');

/** Whether a change is taken back together with the one before it, which led to the text that was shown until now. */
function isSameStep(change: InputEvent, previous: InputEvent, shown: Shown, value: string) {
	// An input method changes its text with each key until the user accepts it.
	if (change.isComposing) return previous.isComposing;
	if (change.inputType === 'insertFromDrop') return previous.inputType === 'deleteByDrag';
	if (!isInWord(change) || !isInWord(previous)) return false;
	// A letter that is typed at another place begins a step of its own.
	const [start, end] = shown.atLast;
	if (start === null) return value.startsWith(shown.text);
	return start === shown.atFirst[0] && end === shown.atFirst[1];
}

/** React takes a text for its own, and tells nobody of it, when it is set through the field itself. */
const setValue = (field: Field, value: string) =>
	Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, value);

/**
 * Undo and redo stay in the field that has the focus. The browser by itself takes back what was typed last in any field, be it
 * behind a dialog.
 */
export function keepUndoInField() {
	const fields = new WeakMap<Field, Typed>();
	/** The texts of a field; only its present one if that came in another way than by typing. */
	function getTyped(field: Field): Typed {
		const typed = fields.get(field);
		if (typed?.texts[typed.place]?.text === field.value) return typed;
		const fresh = { texts: [show(field)], place: 0 };
		fields.set(field, fresh);
		return fresh;
	}

	// These listeners come after those of the field itself, which may change what was typed, or refuse it.
	const handle = (type: 'beforeinput' | 'input', note: (field: Field, event: InputEvent) => void) =>
		addEventListener(type, event => {
			const [field] = event.composedPath();
			if (isField(field) && event instanceof InputEvent && !event.inputType.startsWith('history')) note(field, event);
		});
	handle('beforeinput', field => {
		const { texts, place } = getTyped(field);
		(texts[place] as Shown).atLast = getSelection(field);
	});
	handle('input', (field, event) => {
		const typed = fields.get(field);
		const shown = typed?.texts[typed.place];
		if (!shown || shown.text === field.value) return;
		const isJoined = typed.change && isSameStep(event, typed.change, shown, field.value);
		const kept = typed.texts.slice(0, typed.place + (isJoined ? 0 : 1));
		const texts = [...kept, show(field)].slice(-maxSteps);
		fields.set(field, { texts, place: texts.length - 1, change: event });
	});

	addEventListener('compositionend', event => {
		const [field] = event.composedPath();
		const typed = isField(field) && fields.get(field);
		if (typed) typed.change = undefined;
	});

	function takeBack(event: KeyboardEvent) {
		const [key = ''] = getKeyNames(event);
		const isCommand = isMac() ? event.metaKey : event.ctrlKey; // Ctrl+Y on a Mac brings back what Ctrl+K has cut
		if (event.defaultPrevented || event.isComposing || !isCommand) return;
		if (event.altKey || !/^[zy]$/.test(key)) return;
		event.preventDefault();
		const [field] = event.composedPath();
		if (!isField(field) || field.readOnly) return;
		const { texts, place } = getTyped(field);
		const isUndo = key === 'z' && !event.shiftKey;
		const next = place + (isUndo ? -1 : 1);
		const shown = texts[next];
		if (!shown) return;
		fields.set(field, { texts, place: next });
		setValue(field, shown.text);
		const [start, end] = isUndo ? shown.atLast : shown.atFirst;
		if (start !== null) field.setSelectionRange(start, end);
		field.dispatchEvent(
			new InputEvent('input', { bubbles: true, composed: true, inputType: isUndo ? 'historyUndo' : 'historyRedo' }),
		);
	}
	// In the capture phase, since dialogs and cells of tables stop the event later. Editors have an undo of their own.
	addEventListener(
		'keydown',
		event => {
			const [target] = event.composedPath();
			if (!(target instanceof HTMLElement && target.isContentEditable)) takeBack(event);
		},
		{ capture: true },
	);
	// An editor whose text can only be read leaves the key to the browser, which would change some other field.
	addEventListener('keydown', takeBack);
}
