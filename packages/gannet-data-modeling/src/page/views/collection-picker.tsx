/*
 * Lets the user search and tick collections, and shows how many are chosen. The selection lives in
 * the store, where both components read it, while the search text is local to the picker.
 */
import { Body, css, SearchInput, SelectList, spacing } from '@gannet/gannet-components/page';
import difference from 'lodash/difference';
import { useMemo, useState } from 'react';
import { dataModelingStore } from '../state/store';
import { filterByPattern } from './pattern';

const listStyle = css({ height: 300, marginTop: spacing[400] });

/** Chooses among the collections of a database. Those that the search hides stay as they are. */
export function CollectionPicker() {
	const dispatch = dataModelingStore.useDispatch();
	const { databaseCollections, selectedCollections } = dataModelingStore.useSelector(
		state => state.generateDiagramWizard,
	);
	const [search, setSearch] = useState('');
	// A null selection gives an empty set.
	const chosen = new Set(selectedCollections);
	const shown = useMemo(
		() => filterByPattern(databaseCollections ?? [], search, name => [name]),
		[databaseCollections, search],
	);
	return (
		<>
			<SearchInput
				aria-label="Search collections"
				placeholder="Search"
				value={search}
				onChange={event => setSearch(event.currentTarget.value)}
				onSubmit={event => event.stopPropagation()} // Enter in the fields of the dialog leads on
			/>
			{search && shown.length === 0 && <Body>No results found.</Body>}
			<SelectList
				className={listStyle}
				items={shown.map(name => ({ id: name, name, selected: chosen.has(name) }))}
				label={{ name: 'Collection Name', displayLabelKey: 'name', ariaLabelKey: 'name' }}
				onChange={items => {
					const checked = items.filter(({ selected }) => selected).map(({ name }) => name);
					// The list knows only the shown entries, so chosen ones that the search hides
					// must be added back. With `a` and `c` chosen and only `b` shown, ticking `b`
					// stores `b`, `a`, `c`. Without this step, `a` and `c` would be lost.
					const hidden = difference([...chosen], shown);
					dispatch({
						type: 'data-modeling/generate-diagram-wizard/SELECT_COLLECTIONS',
						collections: [...checked, ...hidden],
					});
				}}
			/>
		</>
	);
}

export function SelectedCount() {
	const { databaseCollections, selectedCollections } = dataModelingStore.useSelector(
		state => state.generateDiagramWizard,
	);
	// Before the collections are fetched this reads 0/0. The singular is used for a total of
	// exactly 1.
	const total = databaseCollections?.length ?? 0;
	return (
		<>
			<strong>
				{selectedCollections?.length ?? 0}/{total}
			</strong>{' '}
			total {total === 1 ? 'collection' : 'collections'} selected.
		</>
	);
}
