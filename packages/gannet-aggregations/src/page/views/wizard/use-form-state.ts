import { useTabState } from '@gannet/gannet-workspaces/page';
import { createContext, useContext } from 'react';
import type { FormResult } from '../../wizard/bodies';
import type { WizardField } from '../../wizard/fields';

export interface FormProps {
	/** The fields of the documents that reach the stage. */
	fields: readonly WizardField[];
	/** Called after each choice of the user. */
	onChange: (result: FormResult) => void;
}

/** The id of the card around a form. */
export const CardId = createContext(0);

/** What the user has chosen in a form, also before a look at another sub-tab, and the function that changes some of it. */
export function useFormState<State extends object>(
	initial: State,
	describe: (state: State) => FormResult,
	onChange: FormProps['onChange'],
) {
	const [state, setState] = useTabState(`wizard form ${useContext(CardId)}`, initial);
	const change = (changes: Partial<State>) => {
		const next = { ...state, ...changes };
		setState(next);
		onChange(describe(next));
	};
	return [state, change] as const;
}
