import {
	css,
	cx,
	drawnListStyles,
	Icon,
	IconButton,
	palette,
	spacing,
	useDarkMode,
	useLineEnds,
} from '@gannet/gannet-components/page';
import { type ClipboardEvent, type FocusEvent, type KeyboardEvent, useEffect, useId, useReducer, useRef } from 'react';
import { type CellEdit, editedTypes } from './cell-edit';

const { black, gray, red, white } = palette;

const frameStyle = css({
	padding: spacing[100],
	border: '1px solid',
	borderRadius: 6,
	boxShadow: '0 2px 8px rgb(0 0 0 / 25%)',
	fontSize: 13,
});
const frameColors = {
	light: css({ borderColor: gray.base, backgroundColor: white, color: black }),
	dark: css({ borderColor: gray.base, backgroundColor: black, color: white }),
};
const rowStyle = css({ display: 'flex', alignItems: 'flex-start', gap: spacing[100] });
const inputStyle = css({
	boxSizing: 'border-box',
	height: 24,
	margin: 0,
	padding: `0 ${spacing[100]}px`,
	border: `1px solid ${gray.base}`,
	borderRadius: 4,
	background: 'inherit',
	color: 'inherit',
	font: 'inherit',
});
const textStyle = css({ flex: 1, minWidth: 80 });
/** As high as the text has lines. */
const valueStyle = css({ height: 'auto', minHeight: 24, maxHeight: 120, resize: 'none', fieldSizing: 'content' });
/** As wide as the longest type needs, so that nothing moves when another one is chosen. */
const typeStyle = css({ flex: 'none', alignItems: 'center', width: '16ch' });
const mistakeColors = { light: css({ color: red.dark2 }), dark: css({ color: red.light1 }) };

type CellToGoOnIn = 'this' | 'next' | 'previous';

interface TableCellEditorProps {
	edit: CellEdit;
	/** The user has begun to type. */
	isBegun: boolean;
	/** After a key the focus goes on in the named cell, else it stays where the user has put it. */
	onEnd: (goOnIn?: CellToGoOnIn) => void;
	onExpand: () => void;
	onRemove: () => void;
	/** Adds a field or an item inside the value. */
	onAddChild: () => void;
	onAddAfter: () => void;
}

/** The name of a new field, its value and type, and what else can be done with it. */
export function TableCellEditor({
	edit,
	isBegun,
	onEnd,
	onExpand,
	onRemove,
	onAddChild,
	onAddAfter,
}: TableCellEditorProps) {
	const [, redraw] = useReducer((count: number) => count + 1, 0);
	const theme = useDarkMode() ? 'dark' : 'light';
	const frame = useRef<HTMLDivElement>(null);
	const mistakeId = useId();
	const { element, isItem, isNaming, canEditValue, text, nameMistake } = edit;
	const keepLineEnds = useLineEnds(text);
	// The focus goes to what can be edited, also when a text has become a record and has taken its input with it.
	useEffect(() => {
		if (frame.current?.contains(document.activeElement)) return;
		const find = (selector: string) => frame.current?.querySelector<HTMLElement>(selector);
		const text = frame.current?.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
		(text ?? find('[data-expand]') ?? find('select, button'))?.focus();
		text?.setSelectionRange(isBegun ? text.value.length : 0, text.value.length);
	}, [canEditValue]);

	const { currentKey, currentType, elements } = element;
	const isFixed = element.isNotActionable();
	const mistake = nameMistake ?? element.invalidTypeMessage;
	const kind = isItem ? 'array element' : 'field';
	const name = isItem ? `${currentType} ${currentKey}` : String(currentKey);

	const act = (action: () => void) => {
		action();
		redraw();
	};
	const paste = (event: ClipboardEvent<HTMLTextAreaElement>) => {
		const { selectionStart, selectionEnd, value } = event.currentTarget;
		const pasted = event.clipboardData.getData('text/plain').trim();
		const isWhole = selectionStart === 0 && selectionEnd === value.length;
		if (!isWhole || !/^[[{]/.test(pasted)) return;
		event.preventDefault();
		act(() => edit.paste(pasted));
	};
	const endByKey = (event: KeyboardEvent) => {
		// Undo, the commands of the menu and Ctrl+Tab work here, too. Keys that move about in the text would do so in the table.
		if ((event.ctrlKey || event.metaKey) && (event.key.length === 1 || event.key === 'Tab')) return;
		event.stopPropagation();
		if (event.nativeEvent.isComposing) return;
		if (event.key === 'Tab') {
			const stops = event.currentTarget.querySelectorAll('input, textarea, select, button');
			if (event.target !== (event.shiftKey ? stops[0] : stops[stops.length - 1])) return;
			event.preventDefault();
			onEnd(event.shiftKey ? 'previous' : 'next');
			return;
		}
		// With Shift it begins a new line.
		const isEnter = event.key === 'Enter' && !event.shiftKey && !(event.target instanceof HTMLButtonElement);
		if (!isEnter && event.key !== 'Escape') return;
		event.preventDefault();
		// Enter ends no editing with a name that won't do: the user is to see why.
		if (!(isEnter && nameMistake)) onEnd('this');
	};
	const endOutside = ({ currentTarget, relatedTarget }: FocusEvent) => {
		// A context menu doesn't end the editing: it gives the focus back, and pastes here.
		if (relatedTarget && !currentTarget.contains(relatedTarget) && !relatedTarget.closest('[popover]')) onEnd();
	};
	const input = { autoComplete: 'off', spellCheck: false, 'aria-describedby': mistake && mistakeId };
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: it only hears what happens in the fields
		<div
			ref={frame}
			className={cx(frameStyle, frameColors[theme])}
			onKeyDown={endByKey}
			onBlur={endOutside}
			data-testid="table-view-cell-editor"
		>
			<div className={rowStyle}>
				{isNaming && (
					<input
						{...input}
						className={cx(inputStyle, textStyle)}
						placeholder="Field Name"
						aria-label="Field Name"
						aria-invalid={nameMistake !== undefined}
						value={currentKey}
						onChange={({ currentTarget }) => act(() => edit.rename(currentTarget.value))}
					/>
				)}
				{canEditValue && (
					<textarea
						{...input}
						rows={1}
						className={cx(inputStyle, textStyle, valueStyle)}
						placeholder="Value"
						aria-label={`Value of ${name}`}
						aria-invalid={!element.isCurrentTypeValid()}
						value={text}
						onPaste={paste}
						onChange={({ currentTarget }) => act(() => edit.edit(keepLineEnds(currentTarget.value)))}
					/>
				)}
				{!isFixed && (
					<select
						className={cx(inputStyle, typeStyle, drawnListStyles[theme])}
						aria-label={`Type of ${name}`}
						value={currentType}
						onChange={({ currentTarget }) => act(() => edit.changeType(currentTarget.value))}
					>
						{!editedTypes.includes(currentType) && <option>{currentType}</option>}
						{editedTypes.map(type => (
							<option key={type}>{type}</option>
						))}
					</select>
				)}
				{elements && (
					<IconButton data-expand aria-label={`Expand ${name}`} title="Expand" onClick={onExpand}>
						<Icon glyph="OpenNewTab" />
					</IconButton>
				)}
				{elements && !isFixed && (
					<Action
						label={`Add ${elements.isArray ? 'array element' : 'field'} to ${name}`}
						glyph="Relationship"
						onClick={onAddChild}
					/>
				)}
				<Action label={`Add ${kind} after ${name}`} glyph="PlusWithCircle" onClick={onAddAfter} />
				{!isFixed && <Action label={`Remove ${name}`} glyph="Trash" onClick={onRemove} />}
			</div>
			{mistake && (
				<div id={mistakeId} role="alert" className={mistakeColors[theme]}>
					{mistake}
				</div>
			)}
		</div>
	);
}

const Action = ({
	label,
	glyph,
	onClick,
}: {
	label: string;
	glyph: 'Relationship' | 'PlusWithCircle' | 'Trash';
	onClick: () => void;
}) => (
	<IconButton aria-label={label} title={label} onClick={onClick}>
		<Icon glyph={glyph} />
	</IconButton>
);
