/*
 * Draws a controlled input or textarea that blends into the text around it and has a coloured ring
 * only while focused. Text goes out through `onChange` and comes back as `value`; the caller
 * judges it and passes `valid` and a message, shown as colours, a tooltip and an alert for screen
 * readers. Enter hands the focus to the surrounding row, so that leaving the field ends the
 * editing.
 */
import { css, cx, palette, Tooltip, VisuallyHidden } from '@gannet/kit/page';
import type { CSSProperties, KeyboardEvent, MouseEvent, Ref, RefObject } from 'react';
import { useDarkMode } from '../theme/dark-mode';

const { blue, red } = palette;

/**
 * A shadow takes no room, so the text doesn't move when the ring appears.
 */
const ring = (color: string) => ({ borderRadius: 2, boxShadow: `0 0 0 2px ${color}` });
const editorStyle = css({
	boxSizing: 'border-box',
	maxWidth: '100%',
	margin: 0,
	padding: 0,
	border: 'none',
	outline: 'none',
	background: 'transparent',
	font: 'inherit',
	color: 'inherit',
	unicodeBidi: 'plaintext',
	textAlign: 'left',
	'&:focus': ring(blue.light1),
});
const invalidStyle = css({ '&:focus': ring(red.dark2) });
const invalidLineStyles = {
	light: css({ backgroundColor: red.light2, color: red.dark2 }),
	dark: css({ backgroundColor: red.dark2, color: red.light2 }),
};

interface TextEditorProps {
	editor: RefObject<HTMLElement | null>;
	multiline?: boolean;
	value: string;
	valid: boolean;
	/** What is wrong with the text. */
	validationMessage?: string;
	onChange: (text: string) => void;
	onFocus?: () => void;
	onBlur?: () => void;
	className?: string;
	style: CSSProperties;
	'aria-label': string;
	'data-testid': string;
}

// A click into the text isn't one on the row, which would open or close it.
const stopPropagation = (event: MouseEvent) => event.stopPropagation();

/** An input that looks like text, and tells what is wrong with it. Enter ends it; with Shift it begins a new line. */
export function TextEditor({
	editor,
	multiline = false,
	valid,
	validationMessage,
	onChange,
	onFocus,
	onBlur,
	className,
	...rest
}: TextEditorProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	// Another tag is another element to React: if `multiline` changes while the field is drawn,
	// the field is replaced and loses the focus.
	const Field = multiline ? 'textarea' : 'input';
	const pressKey = (event: KeyboardEvent<HTMLElement>) => {
		const breaksLine = multiline && event.shiftKey;
		// Shift+Enter breaks a line only in a textarea; in a single-line input it ends the editing
		// too. While an input method is composing, Enter belongs to it and must not end anything.
		if (event.key !== 'Enter' || breaksLine || event.nativeEvent.isComposing) return;
		event.preventDefault();
		// Moving the focus to the row blurs the field, which runs `onBlur`. Without such an
		// ancestor the field keeps the focus.
		event.currentTarget.closest<HTMLElement>('[data-document-element]')?.focus({ preventScroll: true });
	};
	return (
		<Tooltip
			darkMode
			enabled={!valid && Boolean(validationMessage)}
			refEl={editor}
			trigger={trigger => (
				<>
					<Field
						{...rest}
						ref={editor as Ref<HTMLInputElement & HTMLTextAreaElement>}
						spellCheck={false}
						aria-invalid={!valid}
						aria-describedby={trigger['aria-describedby']}
						className={cx(
							editorStyle,
							!valid && invalidStyle,
							!valid && !multiline && invalidLineStyles[theme],
							className,
						)}
						onMouseEnter={trigger.onMouseEnter}
						onMouseLeave={trigger.onMouseLeave}
						onFocus={event => {
							trigger.onFocus?.(event);
							onFocus?.();
						}}
						onBlur={event => {
							trigger.onBlur?.(event);
							onBlur?.();
						}}
						onClick={stopPropagation}
						onKeyDown={pressKey}
						onChange={event => onChange(event.target.value)}
					/>
					{!valid && validationMessage && <VisuallyHidden role="alert">{validationMessage}</VisuallyHidden>}
					{trigger.children}
				</>
			)}
		>
			{validationMessage}
		</Tooltip>
	);
}
