import { getKeyNames } from './keys';

type Field = HTMLInputElement | HTMLTextAreaElement;

interface Typed {
	texts: string[];
	/** Which of them the field shows. */
	place: number;
	/** The change that led to the last text. */
	change?: InputEvent;
}

const maxSteps = 100;

const isField = (target: EventTarget | undefined): target is Field =>
	target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/** Letters of one word are taken back together. */
const isSameWord = ({ change }: Typed, { inputType, data }: InputEvent) =>
	inputType === 'insertText' && change?.inputType === 'insertText' && change.data !== ' ' && data !== ' ';

/** A field that belongs to React hears of a change only if it was made past React. */
const setValue = (field: Field, value: string) =>
	Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, value);

/**
 * Undo and redo stay in the field that has the focus. The browser by itself takes back what was typed last in any field, be it
 * behind a dialog. Whatever handles the keys itself, such as an editor, comes first.
 */
export function keepUndoInField() {
	const fields = new WeakMap<Field, Typed>();
	/** What others have changed begins anew. */
	function getTyped(field: Field): Typed {
		const typed = fields.get(field);
		if (typed?.texts[typed.place] === field.value) return typed;
		const fresh = { texts: [field.value], place: 0 };
		fields.set(field, fresh);
		return fresh;
	}

	const handle = (type: 'beforeinput' | 'input', note: (field: Field, event: InputEvent) => void) =>
		addEventListener(
			type,
			event => {
				const [field] = event.composedPath();
				if (isField(field) && event instanceof InputEvent && !event.inputType.startsWith('history')) note(field, event);
			},
			{ capture: true },
		);
	handle('beforeinput', getTyped);
	handle('input', (field, event) => {
		const typed = fields.get(field);
		if (!typed) return;
		const isLonger = field.value.length > (typed.texts[typed.place]?.length ?? 0); // nothing was typed over
		// An input method changes its text with each key until the user accepts it.
		const isSameStep = event.isComposing ? typed.change?.isComposing : isLonger && isSameWord(typed, event);
		const kept = typed.texts.slice(0, typed.place + (isSameStep ? 0 : 1));
		const texts = [...kept, field.value].slice(-maxSteps);
		fields.set(field, { texts, place: texts.length - 1, change: event });
	});

	addEventListener(
		'compositionend',
		event => {
			const [field] = event.composedPath();
			const typed = isField(field) && fields.get(field);
			if (typed) typed.change = undefined;
		},
		{ capture: true },
	);

	addEventListener('keydown', event => {
		const [key = ''] = getKeyNames(event);
		if (event.defaultPrevented || event.isComposing || !(event.ctrlKey || event.metaKey)) return;
		if (event.altKey || !/^[zy]$/.test(key)) return;
		event.preventDefault();
		const [field] = event.composedPath();
		if (!isField(field) || field.readOnly) return;
		const typed = getTyped(field);
		const isUndo = key === 'z' && !event.shiftKey;
		const place = typed.place + (isUndo ? -1 : 1);
		const text = typed.texts[place];
		if (text === undefined) return;
		fields.set(field, { texts: typed.texts, place });
		setValue(field, text);
		field.dispatchEvent(
			new InputEvent('input', { bubbles: true, composed: true, inputType: isUndo ? 'historyUndo' : 'historyRedo' }),
		);
	});
}
