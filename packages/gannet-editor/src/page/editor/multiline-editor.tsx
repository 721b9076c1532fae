/*
 * Draws the base editor inside a wrapper that lays a bar of buttons over it. The bar shows while
 * the pointer or the focus is within the wrapper, and turns invisible after a key press until the
 * pointer moves. "Copy" and "Format" go through a handle that the owner gets by `ref` as well,
 * while custom actions get the CodeMirror editor itself.
 */
import { css, cx, spacing, useDarkMode } from '@gannet/gannet-components/page';
import { type Ref, useEffectEvent, useImperativeHandle, useRef, useState } from 'react';
import { editorColors, themeOf } from '../theme/colors';
import { type CustomEditorAction, EditorActionButton } from './action-button';
import { BaseEditor, type BaseEditorProps } from './base-editor';
import { createEditorHandle, type EditorHandle } from './editor-handle';

/**
 * `onCopy` is declared anew because it belongs to the handle here; it isn't passed on to the base
 * editor.
 */
export interface CodemirrorMultilineEditorProps extends Omit<BaseEditorProps, 'onCopy'> {
	ref?: Ref<EditorHandle>;
	copyable?: boolean;
	formattable?: boolean;
	/** Shown after "Copy" and "Format". */
	customActions?: readonly CustomEditorAction[];
	/** With it, the bar has a button that expands or collapses what the editor shows. */
	onExpand?: () => void;
	expanded?: boolean;
	/** Called before the whole text is copied. */
	onCopy?: () => void;
	/**
	 * Goes to the base editor, whereas `className` goes to the wrapper around it.
	 */
	editorClassName?: string;
	actionsClassName?: string;
}

/**
 * A fixed name, so that the wrapper's rules can select the bar inside it.
 */
const actionsClass = 'multiline-editor-actions';

const wrapper = css({
	position: 'relative',
	height: '100%',
	[`&:hover > .${actionsClass}, &:focus-within > .${actionsClass}`]: { display: 'flex' },
});
/** The buttons go while somebody types: they would hide the end of a long line. */
const wrapperWhileTyping = css({ [`& > .${actionsClass}:not(:focus-within)`]: { opacity: 0 } });
/**
 * The bar is positioned absolutely and adds no height, so an editor of one line would be lower
 * than its buttons.
 */
const wrapperWithActions = css({ minHeight: 30 });
const grounds = {
	light: css({ backgroundColor: editorColors.light.backgroundColor }),
	dark: css({ backgroundColor: editorColors.dark.backgroundColor }),
};
/**
 * Moves the gutters' content aside for the expand button, which lies over the upper left corner.
 */
const roomForExpand = css({ '& .cm-gutters': { paddingLeft: spacing[500] } });
/**
 * The bar spans the editor's width, so it lets clicks through to the text, and its children take
 * them back for themselves.
 */
const actionsBar = css({
	display: 'none',
	position: 'absolute',
	top: 4,
	left: 4,
	right: 4,
	gap: spacing[200],
	pointerEvents: 'none',
	'& > *': { pointerEvents: 'auto' },
});
/**
 * Cancels the bar's offset of 4, which puts the button right into the corner.
 */
const expandButton = css({ position: 'relative', top: -4, left: -4 });
/**
 * Fills the free width and so pushes the buttons after it to the right. The doubled `&&` outweighs
 * the bar's `& > *`, which would otherwise make this empty stretch catch clicks meant for the
 * text.
 */
const gap = css({ flex: '1 1 auto', '&&': { pointerEvents: 'none' } });

const formatGlyph = (
	<svg width={14} height={14} viewBox="0 0 16 16" fill="none" stroke="currentColor" role="presentation" aria-hidden>
		<path strokeWidth={2} strokeLinecap="round" d="M3 4h2M8 4h5M3 8h6M12 8h1M3 12h10" />
	</svg>
);

/** The editor for longer texts, with its actions in a bar over its upper edge. */
export function CodemirrorMultilineEditor({
	ref,
	copyable = true,
	formattable = true,
	customActions = [],
	onExpand,
	expanded = false,
	onCopy,
	className,
	editorClassName,
	actionsClassName,
	darkMode,
	...editorProps
}: CodemirrorMultilineEditorProps) {
	const theme = themeOf(useDarkMode(darkMode));
	const editor = useRef<EditorHandle>(null);
	// The handle outlives many drawings; through this it reaches the latest `onCopy` and not the
	// first one.
	const handleCopy = useEffectEvent(() => onCopy?.());
	// Made once, so that the owner's `ref` stays the same. It looks the editor up at each call,
	// since there is none yet during the first drawing.
	const [handle] = useState(() =>
		createEditorHandle(
			() => editor.current?.editor ?? null,
			() => handleCopy(),
		),
	);
	useImperativeHandle(ref, () => handle, [handle]);
	const [isTyping, setIsTyping] = useState(false);
	const hasActions = copyable || formattable || customActions.length > 0;

	// `language` and `minLines` stand before the spread, as defaults that the owner can replace.
	// `ref`, `darkMode` and `className` stand after it, so nothing in `editorProps` can override
	// them.
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: a click beside the text is a click on the text
		<div
			className={cx(
				wrapper,
				grounds[theme],
				hasActions && wrapperWithActions,
				onExpand && roomForExpand,
				isTyping && wrapperWhileTyping,
				className,
			)}
			onClick={event => event.target === event.currentTarget && editor.current?.focus()}
			onKeyDown={() => setIsTyping(true)}
			onPointerMove={() => setIsTyping(false)}
		>
			<BaseEditor
				language="javascript-expression"
				minLines={10}
				{...editorProps}
				ref={editor}
				darkMode={darkMode}
				className={editorClassName}
			/>
			{(hasActions || onExpand) && (
				<div className={cx(actionsClass, actionsBar, actionsClassName)}>
					{onExpand && (
						<EditorActionButton
							icon={expanded ? 'CaretDown' : 'CaretRight'}
							label={expanded ? 'Collapse all' : 'Expand all'}
							onAction={onExpand}
							compact
							className={expandButton}
						/>
					)}
					<span className={gap} />
					{copyable && <EditorActionButton icon="Copy" label="Copy" onAction={() => handle.copyAll()} />}
					{formattable && <EditorActionButton icon={formatGlyph} label="Format" onAction={() => handle.prettify()} />}
					{customActions.map(({ icon, label, action }) => (
						<EditorActionButton
							key={label}
							icon={icon}
							label={label}
							onAction={() => (editor.current?.editor ? action(editor.current.editor) : false)}
						/>
					))}
				</div>
			)}
		</div>
	);
}
