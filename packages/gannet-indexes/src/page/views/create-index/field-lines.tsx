/*
 * Edits the ordered list of fields that make up the index draft. The lines come from the store and
 * each change goes back as an action that names the line by its place, while React tells the lines
 * apart by their id, so a line keeps its inputs when one before it is removed. The plain dialog
 * and the guided form both use it. The only thing kept here is a flag that moves the focus into a
 * line just added.
 */
import {
	ComboboxOption,
	ComboboxWithCustomOption,
	css,
	ListEditor,
	Option,
	Select,
	spacing,
} from '@gannet/gannet-components/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import { useCallback, useMemo, useRef } from 'react';
import { chooseFieldName } from '../../state/create-index';
import { indexesStore } from '../../state/store';
import { useDialogTracking } from './use-dialog-tracking';

const lineStyle = css({ display: 'flex', flexWrap: 'wrap', gap: spacing[200] });
const nameStyle = css({ flex: '1 1 200px', width: 'auto' });
const typeStyle = css({ flex: '0 1 160px' });

/**
 * These strings are both the labels and the values stored in the draft. The guidance looks them up
 * in `keyValues` and compares with '2dsphere' and 'text', so a change here has to be made there
 * too.
 */
const types = ['1 (asc)', '-1 (desc)', '2dsphere', 'text'];

/** Servers from this version on have indexes by columns. */
export const columnstoreVersion = '20.0.0-alpha0';

/** The fields of the index in their order, each with its direction or kind. */
export function FieldLines() {
	const dispatch = indexesStore.useDispatch();
	const namespace = indexesStore.useSelector(state => state.namespace);
	const fields = indexesStore.useSelector(state => state.createIndex.fields);
	const hasColumnstore = isVersionAtLeast(
		indexesStore.useSelector(state => state.serverVersion),
		columnstoreVersion,
	);
	const known = useAutocompleteFields(namespace);
	// `_id` is left out of the suggestions only; the combobox still takes a name typed by hand.
	const options = useMemo(
		() => known.filter(({ name }) => name !== '_id').map(({ name }) => ({ value: name })),
		[known],
	);
	const track = useDialogTracking();
	// A ref and not state, as setting it must not cause a render.
	const isAdding = useRef(false);
	// React calls this with the element when a line mounts and with null when it goes. The
	// callback has to stay the same between renders, or React would detach and attach it on every
	// line each time and the flag could be used up by the wrong one. Lines that are there when the
	// form opens find the flag false and leave the focus alone.
	const enterNewLine = useCallback((line: HTMLDivElement | null) => {
		if (line && isAdding.current) line.querySelector('input')?.focus();
		isAdding.current = false;
	}, []);
	return (
		<ListEditor
			items={fields}
			itemKey={({ id }) => id}
			onAddItem={() => {
				// Set before the dispatch, so that it is in place by the time the new line mounts.
				isAdding.current = true;
				dispatch({ type: 'gannet-indexes/create-index/fields/field-added' });
				track('New Index Field Added');
			}}
			onRemoveItem={idx => dispatch({ type: 'gannet-indexes/create-index/fields/field-removed', idx })}
			renderItem={({ name, type }, place) => (
				<div ref={enterNewLine} className={lineStyle} data-testid="index-field">
					<ComboboxWithCustomOption
						className={nameStyle}
						aria-label="Index fields"
						placeholder="Select or type a field name"
						clearable={false}
						overflow="scroll-x"
						options={options}
						value={name || null}
						onChange={name => dispatch(chooseFieldName(place, name))}
						renderOption={({ value }, index, isCustom) => (
							<ComboboxOption key={index} value={value} displayName={isCustom ? `Field: "${value}"` : value} />
						)}
					/>
					<Select
						className={typeStyle}
						aria-label="Type"
						placeholder="Select a type"
						allowDeselect={false}
						value={type}
						onChange={fType =>
							dispatch({ type: 'gannet-indexes/create-index/fields/field-type-updated', idx: place, fType })
						}
					>
						{types.map(type => (
							<Option key={type} value={type}>
								{type}
							</Option>
						))}
						{hasColumnstore ? <Option value="columnstore">columnstore (Preview)</Option> : null}
					</Select>
				</div>
			)}
		/>
	);
}
