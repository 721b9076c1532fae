/*
 * Turns a sentence with gaps into the body of a $search stage. Each control passes its one changed
 * property to change, which merges it into the kept state, has describeTextSearch judge the whole
 * and reports the result through onChange. The form shows no errors of its own about the choices.
 */
import { listSearchIndexes } from '../../state/wizard';
import { describeTextSearch, type TextSearch } from '../../wizard/bodies';
import { Choice, CountField, CustomCombobox, FieldsCombobox, FormRow, TextField } from './form-parts';
import { type FormProps, useFormState } from './use-form-state';
import { useLoaded } from './use-loaded';

/**
 * Not yet a valid search, as it has neither fields nor text. maxEdits has no effect before the
 * type is 'fuzzy'.
 */
const newSearch: TextSearch = { type: 'text', path: 'fields', maxEdits: 2, fields: [], text: '', indexName: '' };

export function TextSearchForm({ fields, onChange }: FormProps) {
	const [search, change] = useFormState(newSearch, describeTextSearch, onChange);
	// The key never changes, so the indexes load once per mount. After a failure the list is
	// empty, but a name can still be typed.
	const indexes = useLoaded(listSearchIndexes, 'indexes');
	return (
		<>
			<FormRow>
				Perform a
				<Choice
					label="Select search type"
					options={{ text: 'text search', fuzzy: 'fuzzy search' }}
					value={search.type}
					onChange={type => change({ type })}
				/>
				with maxEdits
				<CountField
					label="maxEdits"
					placeholder="e.g 2"
					disabled={search.type !== 'fuzzy'}
					value={search.maxEdits}
					onChange={maxEdits => change({ maxEdits })}
				/>
			</FormRow>
			<FormRow>
				for all documents where
				<Choice
					label="Select search path"
					options={{ fields: 'field names', wildcard: 'any fields' }}
					value={search.path}
					onChange={path => change({ path })}
				/>
				<FieldsCombobox
					fields={fields}
					disabled={search.path === 'wildcard'}
					value={search.fields}
					onChange={fields => change({ fields })}
				/>
			</FormRow>
			<FormRow>
				contains
				<TextField label="text" value={search.text} onChange={text => change({ text })} />
				using
				<CustomCombobox
					label="Select or type a search index"
					customPrefix="Index"
					options={indexes.value.map(name => ({ name }))}
					searchState={indexes.status}
					searchLoadingMessage="Fetching search indexes ..."
					searchErrorMessage="Failed to fetch the search indexes. Type the index name manually."
					value={search.indexName}
					onChange={indexName => change({ indexName })}
				/>
			</FormRow>
		</>
	);
}
