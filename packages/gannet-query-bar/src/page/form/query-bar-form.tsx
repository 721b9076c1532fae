import type { AppliedQuery, QuerySource } from '@gannet/collection-tab-contracts';

export interface QueryBarFormProps {
	/** The sub-tab. */
	source: QuerySource;
	buttonLabel?: string;
	/** Tells observers which result is shown. */
	resultId?: string | number;
	onApply?: (query: AppliedQuery) => void;
	onReset?: (query: AppliedQuery) => void;
}

export const QueryBarForm = (_props: QueryBarFormProps) => null;
