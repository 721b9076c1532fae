import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent, useRef } from 'react';

const maxSteps = 100;

/**
 * Takes back what was typed in an input, and nothing elsewhere: the browser by itself would go on in the field that was
 * used before. Gives what the input does with its keys and changes.
 */
export function useOwnUndo(input: RefObject<HTMLElement | null>, value: string, onChange: (text: string) => void) {
	const typed = useRef({ texts: [value], place: 0 });
	/** What others have changed begins anew. */
	const getTyped = () => {
		if (typed.current.texts[typed.current.place] !== value) typed.current = { texts: [value], place: 0 };
		return typed.current;
	};
	const move = useEffectEvent((step: 1 | -1) => {
		const { texts, place } = getTyped();
		const text = texts[place + step];
		if (text === undefined) return;
		typed.current = { texts, place: place + step };
		onChange(text);
	});

	useEffect(() => {
		// The window's menu asks for undo and redo by this event.
		const takeOver = (event: InputEvent) => {
			if (event.inputType !== 'historyUndo' && event.inputType !== 'historyRedo') return;
			event.preventDefault();
			move(event.inputType === 'historyUndo' ? -1 : 1);
		};
		const element = input.current;
		element?.addEventListener('beforeinput', takeOver);
		return () => element?.removeEventListener('beforeinput', takeOver);
	}, [input]);

	return {
		change(text: string) {
			const { texts, place } = getTyped();
			const kept = [...texts.slice(0, place + 1), text].slice(-maxSteps);
			typed.current = { texts: kept, place: kept.length - 1 };
			onChange(text);
		},
		onKeyDown(event: KeyboardEvent) {
			if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
			const key = event.key.toLowerCase();
			if (key !== 'z' && key !== 'y') return;
			event.preventDefault();
			move(key === 'z' && !event.shiftKey ? -1 : 1);
		},
	};
}
