import { rafraf, useDarkMode } from '@gannet/gannet-components/page';
import {
	CodemirrorInlineEditor,
	createQueryWithHistoryAutocompleter,
	type EditorHandle,
	toShellSyntax,
} from '@gannet/gannet-editor/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import { useAiFilterPlaceholder } from '@gannet/gannet-generative-ai/page';
import parseQuery from '@gannet/veltodb-query-parser';
import { type ComponentProps, type RefObject, useMemo, useRef } from 'react';
import { applyFromHistory, historyItemsFor } from '../history';
import { type QueryOption, queryOptions } from '../query-options';
import { queryBarStore } from '../store';

type EditorProps = ComponentProps<typeof CodemirrorInlineEditor>;
type Editor = NonNullable<EditorHandle['editor']>;

/** Shift and Enter begin a new line. */
const commands: EditorProps['commands'] = [
	{
		key: 'Enter',
		run(editor) {
			addMissingBraces(editor);
			editor.dom.closest('form')?.requestSubmit();
			return true;
		},
	},
];

interface DocumentOptionEditorProps
	extends Pick<
		EditorProps,
		| 'id'
		| 'text'
		| 'onChangeText'
		| 'disabled'
		| 'onBlur'
		| 'aria-label'
		| 'aria-labelledby'
		| 'aria-describedby'
		| 'aria-invalid'
	> {
	option: QueryOption;
	placeholder: string;
}

/** The editor of an option that is a document. It knows the collection's fields and the user's earlier queries. */
export function DocumentOptionEditor({ option, placeholder, onBlur, ...editorProps }: DocumentOptionEditorProps) {
	const editor = useRef<EditorHandle>(null);
	/**
	 * Whether the focus comes by a key, which opens the list of completions. After a click, or on coming back to the window, the
	 * list would lie over what is clicked next.
	 */
	const comesByKey = useRef(true);
	const { aiPrompt } = queryBarStore.useServices();
	return (
		<CodemirrorInlineEditor
			{...editorProps}
			ref={editor}
			placeholder={useAiFilterPlaceholder(placeholder, option === 'filter' ? aiPrompt : undefined)}
			completer={useCompleter(option, editor)}
			commands={commands}
			onPointerDown={() => {
				comesByKey.current = false;
			}}
			onClick={() => enterBraces(editor.current)}
			onFocus={() => {
				const isCompleting = comesByKey.current;
				if (isBlank(editor.current?.editorContents)) rafraf(() => beginDocument(editor.current, isCompleting));
			}}
			onBlur={event => {
				comesByKey.current = document.hasFocus();
				if (editor.current?.editor) addMissingBraces(editor.current.editor);
				onBlur?.(event);
			}}
			onPaste={event => pasteDocument(editor.current, event)}
		/>
	);
}

function useCompleter(option: QueryOption, editor: RefObject<EditorHandle | null>): EditorProps['completer'] {
	const dispatch = queryBarStore.useDispatch();
	const theme = useDarkMode() ? 'dark' : 'light';
	const fields = useAutocompleteFields(queryBarStore.useSelector(state => state.namespace));
	const serverVersion = queryBarStore.useSelector(state => state.serverVersion);
	const recentQueries = queryBarStore.useSelector(state => state.recentQueries);
	const favoriteQueries = queryBarStore.useSelector(state => state.favoriteQueries);
	return useMemo(
		() =>
			createQueryWithHistoryAutocompleter({
				queryProperty: option,
				savedQueries: [
					...historyItemsFor(option, 'recent', recentQueries),
					...historyItemsFor(option, 'favorite', favoriteQueries),
				],
				options: { fields, serverVersion },
				theme,
				onApply({ queryProperties, texts }) {
					// An earlier filter comes with all options of its query, any other option alone.
					const query = { ...queryProperties, texts };
					dispatch(applyFromHistory(query, option === 'filter' ? [] : queryOptions.filter(name => name !== option)));
					rafraf(() => editor.current?.cursorDocEnd());
				},
			}),
		[option, editor, dispatch, theme, fields, serverVersion, recentQueries, favoriteQueries],
	);
}

const isBlank = (text: string | null | undefined) => text === '' || text === '{}';

/** Gives an editor that the user has entered its braces, and may show what can stand in them. */
function beginDocument(handle: EditorHandle | null, isCompleting: boolean) {
	if (!handle?.editor?.hasFocus) return;
	const { editor } = handle;
	const { doc } = editor.state;
	if (isBlank(handle.editorContents)) handle.openBraces();
	// A user who types quickly has begun a name by now.
	else if (/^[\w$'"]/.test(doc.line(1).text)) addBraces(editor);
	else return;
	if (isCompleting) handle.startCompletion();
}

/** A click beside empty braces means what is to stand between them. */
function enterBraces(handle: EditorHandle | null) {
	const editor = handle?.editor;
	if (handle?.editorContents === '{}' && editor?.state.selection.main.empty)
		editor.dispatch({ selection: { anchor: 1 } });
}

const addBraces = (editor: Editor) =>
	editor.dispatch({
		changes: [
			{ from: 0, insert: '{' },
			{ from: editor.state.doc.length, insert: '}' },
		],
	});

/** Fields such as `name: "x"` lack their braces once the whole text was typed over. */
function addMissingBraces(editor: Editor) {
	const text = editor.state.doc.toString();
	if (text.includes(':') && !isReadable(text) && isReadable(`{${text}}`)) addBraces(editor);
}

/** A whole document that is pasted between empty braces takes their place. */
function pasteDocument(handle: EditorHandle | null, event: ClipboardEvent) {
	const editor = handle?.editor;
	const text = toShellSyntax(event.clipboardData?.getData('text/plain').trim() ?? '');
	if (!editor || !text || handle.editorContents !== '{}') return;
	const { from, to } = editor.state.selection.main;
	if (from !== 1 || to !== 1 || isReadable(`{${text}}`) || !isReadable(text)) return;
	event.preventDefault();
	editor.dispatch({
		changes: { from: 0, to: 2, insert: text },
		selection: { anchor: Math.max(0, text.lastIndexOf('}')) },
	});
}

function isReadable(text: string): boolean {
	try {
		return Boolean(parseQuery(text));
	} catch {
		return false;
	}
}
