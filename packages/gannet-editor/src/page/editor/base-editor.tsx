import { autocompletion, type CompletionSource, closeBrackets, closeBracketsKeymap } from '@codemirror/autocomplete';
import { history } from '@codemirror/commands';
import {
	bidiIsolates,
	bracketMatching,
	codeFolding,
	foldGutter,
	indentOnInput,
	syntaxHighlighting,
} from '@codemirror/language';
import { lintGutter } from '@codemirror/lint';
import { EditorState } from '@codemirror/state';
import {
	drawSelection,
	EditorView,
	highlightActiveLineGutter,
	highlightActiveLine as highlightActiveLineOfText,
	highlightSpecialChars,
	type KeyBinding,
	keymap,
	lineNumbers,
	placeholder as placeholderText,
	tooltips,
	type ViewUpdate,
} from '@codemirror/view';
import { css, cx, fontFamilies, isMac, palette, useDarkMode } from '@gannet/gannet-components/page';
import {
	type ComponentPropsWithoutRef,
	type Ref,
	useEffectEvent,
	useImperativeHandle,
	useLayoutEffect,
	useRef,
} from 'react';
import { explicitChoice } from '../completion/explicit-choice';
import { themeOf } from '../theme/colors';
import { editorThemes } from '../theme/editor-theme';
import { highlightStyles } from '../theme/highlight-style';
import { editorKeymap, takeTypedBrace } from './commands';
import { createEditorHandle, type EditorHandle } from './editor-handle';
import { startFolded } from './fold-all';
import { createFoldMarker } from './fold-marker';
import { foundPlaces, letFind } from './found-text';
import { type EditorLanguage, languageSupport } from './languages';
import { heightOf, sizeRules } from './size';
import { type EditorAnnotation, useAnnotations } from './use-annotations';
import { useControlledText } from './use-controlled-text';
import { useSlot } from './use-slot';
import { textOf } from './whole-text';

type ContainerProps = Omit<ComponentPropsWithoutRef<'div'>, 'children' | 'onFocus' | 'onBlur' | 'onPaste' | 'onLoad'>;

export interface BaseEditorProps extends ContainerProps {
	ref?: Ref<EditorHandle>;
	/** The text to start with; what is typed then belongs to the editor, and `text` doesn't count. */
	initialText?: string;
	text?: string;
	/** Told after every change. */
	onChangeText?: (text: string, update: ViewUpdate) => void;
	language?: EditorLanguage;
	showLineNumbers?: boolean;
	showFoldGutter?: boolean;
	showAnnotationsGutter?: boolean;
	showScroll?: boolean;
	highlightActiveLine?: boolean;
	annotations?: readonly EditorAnnotation[];
	completer?: CompletionSource;
	darkMode?: boolean;
	/** Whether the editor takes no input, and looks so. */
	disabled?: boolean;
	/** Whether the text can only be read and selected. */
	readOnly?: boolean;
	onLoad?: (editor: EditorView) => void;
	onFocus?: (event: FocusEvent) => void;
	onBlur?: (event: FocusEvent) => void;
	onPaste?: (event: ClipboardEvent) => void;
	minLines?: number;
	maxLines?: number;
	/** In pixels. */
	lineHeight?: number;
	/** A text, or a function that draws it. */
	placeholder?: string | (() => HTMLElement);
	/** Further keys, which go before the editor's own; only those of an open completion list go before them. */
	commands?: readonly KeyBinding[];
	/** A field of a form, in which Tab leads on to the next one. */
	isField?: boolean;
	/** Whether JSON starts with its inner objects and lists folded. */
	initialJSONFoldAll?: boolean;
	/** Whether a typed bracket or quote gets its other half. */
	closesBrackets?: boolean;
}

const frame = css({
	position: 'relative',
	width: '100%',
	maxHeight: '100%',
	fontFamily: fontFamilies.code,
	fontSize: 13,
});
const fill = css({ position: 'absolute', inset: 0, '& .cm-editor': { height: '100%' } });
const hiddenScrollBars = css({
	'& .cm-scroller': { scrollbarWidth: 'none', '&::-webkit-scrollbar': { display: 'none' } },
});
const hiddenCursor = css({ '& .cm-cursorLayer': { display: 'none' } });
const disabledFrame = (color: string) => css({ borderRadius: 4, boxShadow: `0 0 0 1px ${color}` });
const disabledFrames = { light: disabledFrame(palette.gray.light1), dark: disabledFrame(palette.gray.dark2) };

const getWayOut = () =>
	`Tab is part of the text. Press ${isMac() ? 'Shift+Option+M' : 'Ctrl+M'}, and Tab leaves the editor.`;

/** The element of an editor; `_cm` leads whoever automates the program to the editor itself. */
export type EditorContainer = HTMLDivElement & { _cm?: EditorView };

export function BaseEditor({
	ref,
	initialText,
	text,
	onChangeText,
	language = 'json',
	showLineNumbers = true,
	showFoldGutter = true,
	showAnnotationsGutter = true,
	showScroll = true,
	highlightActiveLine = true,
	annotations,
	completer,
	darkMode,
	disabled = false,
	readOnly = false,
	className,
	onLoad,
	onFocus,
	onBlur,
	onPaste,
	minLines,
	maxLines,
	lineHeight = 16,
	placeholder,
	commands,
	isField = false,
	initialJSONFoldAll = true,
	closesBrackets = true,
	'aria-label': ariaLabel,
	'aria-labelledby': ariaLabelledBy,
	'aria-describedby': ariaDescribedBy,
	'aria-invalid': ariaInvalid,
	...containerProps
}: BaseEditorProps) {
	const outer = useRef<HTMLDivElement>(null);
	const container = useRef<EditorContainer>(null);
	const editor = useRef<EditorView | null>(null);
	const theme = themeOf(useDarkMode(darkMode));
	// Nothing is offered in a text that is only to be read: a click on an option would change it.
	const isCompleting = !readOnly && completer !== undefined;
	const complete = useEffectEvent<CompletionSource>(async context => {
		const result = await completer?.(context);
		// No list opens when the user has gone on to something else: nothing would close it.
		return (context.view?.hasFocus && result) || null;
	});

	const slots = {
		annotationsGutter: useSlot(editor, () => (showAnnotationsGutter ? lintGutter() : []), [showAnnotationsGutter]),
		lineNumbers: useSlot(editor, () => (showLineNumbers ? lineNumbers() : []), [showLineNumbers]),
		foldGutter: useSlot(editor, () => (showFoldGutter ? foldGutter({ markerDOM: createFoldMarker }) : []), [
			showFoldGutter,
		]),
		completion: useSlot(editor, () => {
			const override: CompletionSource[] = isCompleting ? [context => complete(context)] : [];
			// An editor that becomes read-only keeps the extension: without it, a list that is still being made would fail.
			return isCompleting || editor.current
				? [autocompletion({ override, maxRenderedOptions: 50 }), explicitChoice]
				: [];
		}, [isCompleting]),
		language: useSlot(editor, () => languageSupport(language), [language]),
		activeLine: useSlot(
			editor,
			() => (highlightActiveLine && !readOnly ? [highlightActiveLineOfText(), highlightActiveLineGutter()] : []),
			[readOnly, highlightActiveLine],
		),
		size: useSlot(editor, () => sizeRules({ minLines, maxLines, lineHeight }), [minLines, maxLines, lineHeight]),
		theme: useSlot(editor, () => editorThemes[theme], [theme]),
		placeholder: useSlot(editor, () => (placeholder ? placeholderText(placeholder) : []), [placeholder]),
		commands: useSlot(editor, () => (commands?.length ? keymap.of(commands) : []), [commands]),
		editable: useSlot(
			editor,
			() => (disabled ? EditorView.editable.of(false) : EditorView.contentAttributes.of({ tabindex: '0' })),
			[disabled],
		),
		readOnly: useSlot(editor, () => EditorState.readOnly.of(readOnly), [readOnly]),
		name: useSlot(
			editor,
			() =>
				EditorView.contentAttributes.of({
					...(ariaLabel && { 'aria-label': ariaLabel }),
					...(ariaLabelledBy && { 'aria-labelledby': ariaLabelledBy }),
					...(ariaDescribedBy && { 'aria-describedby': ariaDescribedBy }),
					...(ariaInvalid && { 'aria-invalid': String(ariaInvalid) }),
					...(!isField && !readOnly && { 'aria-description': getWayOut() }),
				}),
			[ariaLabel, ariaLabelledBy, ariaDescribedBy, ariaInvalid, isField, readOnly],
		),
	};

	const noteReport = useControlledText(editor, initialText ? undefined : text);
	const handleUpdate = useEffectEvent((update: ViewUpdate) => {
		fitHeight(update.view);
		if (!update.docChanged) return;
		noteReport(update.state.doc);
		onChangeText?.(textOf(update.state.doc), update);
	});
	const handleFocus = useEffectEvent((event: FocusEvent) => onFocus?.(event));
	const handleBlur = useEffectEvent((event: FocusEvent) => onBlur?.(event));
	const handlePaste = useEffectEvent((event: ClipboardEvent) => onPaste?.(event));

	const fitHeight = useEffectEvent((view: EditorView) =>
		view.requestMeasure({
			key: outer,
			read: () => heightOf(view, { maxLines, lineHeight, showScroll }),
			write(height) {
				const style = outer.current?.style;
				if (style && style.height !== `${height}px`) style.height = `${height}px`;
			},
		}),
	);

	const createEditor = useEffectEvent((parent: EditorContainer) => {
		const state = EditorState.create({
			doc: initialText || text,
			extensions: [
				EditorState.tabSize.of(2),
				slots.annotationsGutter(),
				slots.lineNumbers(),
				slots.foldGutter(),
				codeFolding(),
				history(),
				drawSelection(),
				indentOnInput(),
				bracketMatching(),
				takeTypedBrace,
				slots.language(),
				bidiIsolates(),
				// Characters for the direction of writing could show the end of a comment outside of it. The library leaves out four.
				highlightSpecialChars({ addSpecialChars: /[\u202a-\u202c\u2068]/ }),
				syntaxHighlighting(highlightStyles.light),
				syntaxHighlighting(highlightStyles.dark),
				slots.activeLine(),
				slots.size(),
				slots.theme(),
				slots.placeholder(),
				slots.commands(),
				closesBrackets ? [closeBrackets(), keymap.of(closeBracketsKeymap)] : [],
				editorKeymap(isField),
				// The keys of the list of completions come after those that decide whether an open list matters.
				slots.completion(),
				tooltips({ parent: document.body }),
				foundPlaces,
				slots.editable(),
				slots.readOnly(),
				slots.name(),
				EditorView.updateListener.of(update => handleUpdate(update)),
				EditorView.domEventHandlers({
					focus: event => void handleFocus(event),
					blur: event => void handleBlur(event),
					paste: event => void handlePaste(event),
				}),
			],
		});
		const view = new EditorView({
			parent,
			state: language === 'json' && initialJSONFoldAll ? startFolded(state) : state,
		});
		editor.current = view;
		parent._cm = view;
		letFind(view);
		fitHeight(view);
		onLoad?.(view);
		return view;
	});

	useLayoutEffect(() => {
		const parent = container.current;
		if (!parent) throw new Error("Can't mount editor: DOM node is missing");
		const view = createEditor(parent);
		return () => {
			delete parent._cm;
			editor.current = null;
			view.destroy();
		};
	}, []);

	useImperativeHandle(ref, () => createEditorHandle(() => editor.current), []);

	useAnnotations(editor, annotations);

	return (
		<div
			ref={outer}
			className={cx(
				frame,
				!showScroll && hiddenScrollBars,
				readOnly && hiddenCursor,
				disabled && disabledFrames[theme],
				className,
			)}
			style={{ minHeight: Math.max(lineHeight, (minLines ?? 0) * lineHeight) }}
		>
			<div {...containerProps} ref={container} className={fill} data-codemirror="true" />
		</div>
	);
}
