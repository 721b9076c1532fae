import { useState } from 'react';
import { makeOnceLogger } from '../foundation/once-logger';

export interface SelectionDiff {
	diffType: 'insert' | 'delete';
	/** All former values when everything was cleared. */
	value: string | string[];
}

export interface SingleSelection {
	multiselect?: false;
	/** The chosen option's value. Without it the combobox keeps its own. */
	value?: string | null;
	initialValue?: string | null;
	onChange?: (value: string | null) => void;
}

export interface MultipleSelection {
	multiselect: true;
	value?: string[] | null;
	initialValue?: string[] | null;
	onChange?: (value: string[], diff: SelectionDiff) => void;
}

export type Selection = string | null | string[];

const logger = makeOnceLogger();

/** What of the given selection there are options for. */
function knownSelection(given: Selection | undefined, multiselect: boolean, names: Map<string, string>): Selection {
	if (multiselect) {
		if (Array.isArray(given)) return given.filter(value => names.has(value));
		if (given != null) {
			logger.error(
				`Error in Combobox: multiselect is set to \`true\`, but received a ${typeof given} value: "${given}"`,
			);
		}
		return [];
	}
	if (Array.isArray(given)) {
		logger.error('Error in Combobox: multiselect is set to `false`, but received an Array value');
		return null;
	}
	return given && names.has(given) ? given : null;
}

/** The chosen value, or the list of them, whether the owner keeps it or the combobox. */
export function useSelection(
	{ multiselect = false, value, initialValue, onChange }: SingleSelection | MultipleSelection,
	names: Map<string, string>,
) {
	const [ownSelection, setOwnSelection] = useState(() => knownSelection(initialValue, multiselect, names));
	const selection = value === undefined ? ownSelection : knownSelection(value, multiselect, names);

	/** Chooses a value; a list loses it when it has it already. Null clears everything. Tells whether a list has grown. */
	function applySelection(next: string | null): boolean {
		if (!Array.isArray(selection)) {
			setOwnSelection(next);
			(onChange as SingleSelection['onChange'])?.(next);
			return false;
		}
		const isNew = next !== null && !selection.includes(next);
		const list = isNew ? [...selection, next] : selection.filter(each => next !== null && each !== next);
		setOwnSelection(list);
		const diff: SelectionDiff = { diffType: isNew ? 'insert' : 'delete', value: next ?? selection };
		(onChange as MultipleSelection['onChange'])?.(list, diff);
		return isNew;
	}
	return { selection, applySelection };
}
