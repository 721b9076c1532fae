/*
 * Renders the modal form in which a search index is created or its definition changed. Both
 * exported dialogs wrap one shared component and differ in the slice of state they read, the thunk
 * they dispatch on submit and the action they dispatch on closing. The form lives in the store:
 * typing dispatches a change, the new text comes back through the selector and is parsed while
 * rendering. The parse result decides whether submitting is possible, what is marked in the editor
 * and which object the thunk gets, so a text that doesn't parse is never submitted.
 */
import {
	Banner,
	Body,
	css,
	ErrorSummary,
	FormModal,
	InfoSprinkle,
	Label,
	Link,
	Option,
	RadioBox,
	RadioBoxGroup,
	Select,
	spacing,
	TextInput,
	WarningSummary,
} from '@gannet/gannet-components/page';
import {
	CodemirrorMultilineEditor,
	createSearchIndexAutocompleter,
	type EditorAnnotation,
	type EditorHandle,
	goOnInEditor,
} from '@gannet/gannet-editor/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import { SKYLOFT_SEARCH_TEMPLATES, SKYLOFT_VECTOR_SEARCH_TEMPLATE } from '@gannet/query-vocabulary';
import { parse } from '@gannet/shell-literal-parser';
import { useId, useMemo, useRef, useState } from 'react';
import {
	createSearchIndex,
	getSearchIndexTitle,
	isSearchIndexEdited,
	type SearchIndexDescription,
	type SearchIndexDialogName,
	type SearchIndexForm,
	updateSearchIndex,
} from '../state/search-indexes';
import { indexesStore } from '../state/store';
import { indexDocs } from './index-docs';

/** Names a new index and says what it consists of. */
export function CreateSearchIndexDialog() {
	const dispatch = indexesStore.useDispatch();
	return (
		<SearchIndexDialog
			dialog="createIndex"
			onSubmit={description => void dispatch(createSearchIndex(description))}
			onClose={() => dispatch({ type: 'gannet-indexes/search-indexes/create-search-index-closed' })}
		/>
	);
}

/** Changes what an index consists of. */
export function UpdateSearchIndexDialog() {
	const dispatch = indexesStore.useDispatch();
	return (
		<SearchIndexDialog
			dialog="updateIndex"
			onSubmit={description => void dispatch(updateSearchIndex(description))}
			onClose={() => dispatch({ type: 'gannet-indexes/search-indexes/update-search-index-closed' })}
		/>
	);
}

interface SearchIndexDialogProps {
	/**
	 * Picks the slice of `searchIndexes` and, by comparison with 'createIndex', which fields and
	 * texts are shown.
	 */
	dialog: SearchIndexDialogName;
	/**
	 * Gets the parsed object, not the text from the editor.
	 */
	onSubmit: (description: SearchIndexDescription) => void;
	onClose: () => void;
}

/**
 * Returns either a definition or a mistake and doesn't throw, so it can run during rendering. A
 * text that parses to a number or to null becomes a mistake without a position: the dialog then
 * warns below the editor but marks nothing in it.
 */
function readDefinition(text: string): { definition: object } | { mistake: Error & { pos?: number } } {
	try {
		const definition = parse(text, { mode: 'loose' });
		if (typeof definition === 'object' && definition !== null) return { definition };
		return { mistake: new Error('The provided index definition is invalid.') };
	} catch (error) {
		// The parser's own error is passed on unchanged, because `annotate` reads `pos` from it
		// where there is one.
		return { mistake: error as Error };
	}
}

/**
 * The marker has no width: a mistake at 12 runs from 12 to 12. The test is against undefined and
 * not for truthiness, so that a mistake at position 0 is marked too.
 */
const annotate = ({ message, pos }: Error & { pos?: number }): EditorAnnotation[] =>
	pos === undefined ? [] : [{ from: pos, to: pos, severity: 'error', message }];

/** Which servers can search vectors. */
const knowsVectorSearch = (version: string) =>
	isVersionAtLeast(version, '7.0.2') || (isVersionAtLeast(version, '6.0.11') && !isVersionAtLeast(version, '7.0.0'));

const bodyStyle = css({ display: 'grid', gap: spacing[400], paddingTop: spacing[400] });
const headingStyle = css({ display: 'flex', flexWrap: 'wrap', justifyContent: 'space-between', gap: spacing[400] });
const templateStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100] });
const selectStyle = css({ width: 200 });
const editorStyle = css({ border: '1px solid', borderRadius: 6, padding: spacing[100], overflow: 'hidden' });

function SearchIndexDialog({ dialog, onSubmit, onClose }: SearchIndexDialogProps) {
	const dispatch = indexesStore.useDispatch();
	const namespace = indexesStore.useSelector(state => state.namespace);
	// There is a gap between the two version ranges: 6.0.11 and 7.0.2 qualify, while 6.0.10, 7.0.0
	// and 7.0.1 don't.
	const hasVectorSearch = knowsVectorSearch(indexesStore.useSelector(state => state.serverVersion));
	const state = indexesStore.useSelector(state => state.searchIndexes[dialog]);
	const { isModalOpen, isBusy, error, form } = state;
	const { name, type, text } = form;
	// Sends just the changed fields, with the dialog's name to tell whose form is meant.
	const change = (changes: Partial<SearchIndexForm>) =>
		dispatch({ type: 'gannet-indexes/search-indexes/form-changed', dialog, changes });

	// Kept per text, so that a render for another reason neither parses again nor gives the
	// annotations below a new error object to depend on.
	const read = useMemo(() => readDefinition(text), [text]);
	const mistake = 'mistake' in read ? read.mistake : undefined;
	const annotations = useMemo(() => mistake && annotate(mistake), [mistake]);
	const fields = useAutocompleteFields(namespace);
	const completer = useMemo(() => createSearchIndexAutocompleter({ fields }), [fields]);

	const editor = useRef<EditorHandle>(null);
	// Doesn't dispatch anything itself. It works through the editor's ref, so the editor has to be
	// mounted by the time a template is chosen.
	const applySnippet = (snippet: string) => goOnInEditor(editor, snippet);
	// The check narrows the union and also makes a submit without a definition do nothing.
	// Spreading `false` adds no property, so on servers without vector search `type` is absent,
	// not undefined.
	const submit = () => {
		if ('definition' in read) onSubmit({ name, definition: read.definition, ...(hasVectorSearch && { type }) });
	};

	// One generated prefix ties the labels to their controls and keeps the ids apart when both
	// dialogs are mounted.
	const id = useId();
	const isVector = type === 'vectorSearch';
	const isNew = dialog === 'createIndex';
	const kind = isVector ? 'Vector Search' : 'Search';
	return (
		<FormModal
			open={isModalOpen}
			isEdited={isSearchIndexEdited(state)}
			title={getSearchIndexTitle(dialog, form)}
			submitButtonText={isNew ? 'Create Search Index' : 'Save'}
			submitDisabled={isBusy || mistake !== undefined}
			onSubmit={submit}
			onCancel={onClose}
			initialFocus={isNew ? 'input' : '.cm-content'}
			data-testid="search-index-modal"
		>
			<div className={bodyStyle}>
				{isNew && (
					<TextInput
						label="Name of Search Index"
						value={name}
						state={name ? 'none' : 'error'}
						errorMessage="Please enter the name of the index."
						onChange={({ currentTarget }) => change({ name: currentTarget.value })}
						onKeyDown={event => {
							// An Enter that confirms a composed character, as in Japanese input,
							// belongs to the input method and must not move the focus.
							if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
							// Enter leads on to the definition, at which nobody has looked yet.
							event.preventDefault();
							editor.current?.focus();
						}}
					/>
				)}
				{isNew && hasVectorSearch && (
					<div>
						<Label id={`${id}-type`} htmlFor={`${id}-types`}>
							Skyloft Search Index type
						</Label>
						<RadioBoxGroup
							id={`${id}-types`}
							aria-labelledby={`${id}-type`}
							size="compact"
							value={type}
							onChange={({ target }) => {
								change({ type: target.value as SearchIndexForm['type'] });
								// The outer `isVector` still holds the type of the last render at
								// this point, so the new one is read from the event.
								const isVector = target.value === 'vectorSearch';
								// The first regular template is also the one that a newly mounted
								// `TemplateSelect` shows as chosen, so the select and the editor
								// agree after switching back from vectors.
								applySnippet((isVector ? SKYLOFT_VECTOR_SEARCH_TEMPLATE : SKYLOFT_SEARCH_TEMPLATES[0]).snippet);
							}}
						>
							<RadioBox value="search">Search</RadioBox>
							<RadioBox value="vectorSearch">Vector Search</RadioBox>
						</RadioBoxGroup>
					</div>
				)}
				<div className={headingStyle}>
					<div>
						<Label id={`${id}-definition`} htmlFor={`${id}-editor`}>
							Index Definition
						</Label>
						{isNew && (
							<Body>
								By default, {kind.toLowerCase()} indexes will have the following search configurations. You can refine
								this later.
							</Body>
						)}
						<Link href={isVector ? indexDocs.vectorSearchTutorials : indexDocs.searchTutorials} target="_blank">
							View Skyloft {kind} tutorials
						</Link>
					</div>
					{!isVector && <TemplateSelect hasVectorSearch={hasVectorSearch} onChoose={applySnippet} />}
				</div>
				<div className={editorStyle}>
					<CodemirrorMultilineEditor
						ref={editor}
						id={`${id}-editor`}
						aria-labelledby={`${id}-definition`}
						text={text}
						onChangeText={text => change({ text })}
						annotations={annotations}
						completer={completer}
						minLines={16}
					/>
				</div>
				{mistake && <WarningSummary warnings={mistake.message} />}
				{!mistake && error && <ErrorSummary errors={error} />}
				{!isNew && (
					<Banner>
						Note: Updating the index may slow down your device temporarily due to resource usage. Save indexes only with
						changes to avoid reindexing.
					</Banner>
				)}
			</div>
		</FormModal>
	);
}

interface TemplateSelectProps {
	hasVectorSearch: boolean;
	onChoose: (snippet: string) => void;
}

function TemplateSelect({ hasVectorSearch, onChoose }: TemplateSelectProps) {
	const id = useId();
	const [first] = SKYLOFT_SEARCH_TEMPLATES;
	// This choice is lost when the vector type unmounts the select. Back at the text type, it
	// starts from the first template again.
	const [chosen, setChosen] = useState(first.name);
	// This template is the old way for vectors, and left out where they have a type of their own.
	const templates = SKYLOFT_SEARCH_TEMPLATES.filter(
		({ name }) => !hasVectorSearch || name !== 'KNN Vector field mapping',
	);
	return (
		<div>
			<div className={templateStyle}>
				<Label id={id} htmlFor={`${id}-select`}>
					Template
				</Label>
				<InfoSprinkle>
					Selecting a new template will replace your existing index definition in the code editor.
				</InfoSprinkle>
			</div>
			<Select
				id={`${id}-select`}
				className={selectStyle}
				aria-labelledby={id}
				size="small"
				allowDeselect={false}
				value={chosen}
				onChange={name => {
					setChosen(name);
					// The options come from the same filtered list, so a chosen name is found in
					// it. `setChosen` changes what the select shows, `onChoose` what the editor
					// gets.
					onChoose(templates.find(template => template.name === name)?.snippet ?? '');
				}}
			>
				{templates.map(({ name }) => (
					<Option key={name} value={name}>
						{name}
					</Option>
				))}
			</Select>
		</div>
	);
}
