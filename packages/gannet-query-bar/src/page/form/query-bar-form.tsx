/*
 * Renders the query bar as an HTML form on top of the query bar store. The option inputs write
 * their texts to the store, and the state of the buttons, the notice on the toggle and the refusal
 * message are derived from the fields that the store holds. A submit first has applyQuery decide
 * whether the fields make a query; if so, it is recorded in the history and handed to the parent.
 * While a query is being generated, the option inputs and the buttons for explain, reset, apply
 * and export are disabled, because the generated fields will replace the present ones.
 */
import type { AppliedQuery, QuerySource } from '@gannet/collection-tab-contracts';
import { Button, css, cx, Icon, OptionsToggle, palette, spacing, useDarkMode } from '@gannet/gannet-components/page';
import { AiEntryButton, AiPromptInput, useIsGenerating } from '@gannet/gannet-generative-ai/page';
import { useFavoriteQueryStorageAccess, useRecentQueryStorageAccess } from '@gannet/my-queries-storage/page';
import { type FormEvent, useId, useState } from 'react';
import { recordQuery } from '../history';
import { QueryHistoryButton } from '../history-panel/query-history-button';
import {
	areFieldsValid,
	defaultQuery,
	isQueryDefault,
	isSet,
	type QueryBarFields,
	type QueryOption,
} from '../query-options';
import { applyQuery, openExplainPlan, openExportToLanguage, queryBarStore, resetQuery } from '../store';
import { optionLabels, QueryOptionInput } from './query-option-input';
import { Refusal } from './refusal';

export interface QueryBarFormProps {
	/** The sub-tab that the form stands in. */
	source: QuerySource;
	buttonLabel?: string;
	/** Whether the user can see how the server runs the query. */
	showExplainButton?: boolean;
	/** The id that a button elsewhere names as its `form` to apply the query, too. */
	id?: string;
	/** Tells observers which result is shown. */
	resultId?: string | number;
	/**
	 * Called with the applied query after a successful submit; a refused submit doesn't reach it.
	 */
	onApply?: (query: AppliedQuery) => void;
	/**
	 * Called with the default query, and only when resetQuery reports that it has reset the
	 * fields.
	 */
	onReset?: (query: AppliedQuery) => void;
}

const { black, gray, white } = palette;
const formStyle = css({ border: '1px solid', borderRadius: 6, padding: 7 });
const formColors = {
	light: css({ borderColor: gray.light2, backgroundColor: white }),
	dark: css({ borderColor: gray.dark2, backgroundColor: black }),
};
const rowStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: spacing[200] });
const optionsStyle = css({ display: 'grid', gap: spacing[200], paddingTop: spacing[200] });

/** The rows below the filter. */
const optionRows: readonly (readonly QueryOption[])[] = [
	['project'],
	['sort', 'maxTimeMS'],
	['collation', 'skip', 'limit'],
	['hint'],
];

/** Tells which options are set, and what follows from that. */
function describeOptions(fields: QueryBarFields): string | undefined {
	// The order is that of the rows, not that in which the options were set: with a limit and a
	// sort the notice reads "Set: Sort, Limit." The filter isn't in optionRows, so it isn't
	// mentioned.
	const names = optionRows.flat().filter(option => isSet(fields[option], option));
	if (names.length === 0) return undefined;
	const list = `Set: ${names.map(option => optionLabels[option]).join(', ')}.`;
	return names.includes('project') ? `${list} With a projection documents can't be added, updated or deleted.` : list;
}

/** What the user sees of the query bar. */
export function QueryBarForm({
	source,
	buttonLabel = 'Apply',
	showExplainButton = false,
	id,
	resultId,
	onApply,
	onReset,
}: QueryBarFormProps) {
	const { dispatch, getState } = queryBarStore.useStore();
	// The fields as they stood at the last refused submit. Refusal compares the entries by
	// identity with those in the store, so they must be the store's own objects; a deep copy would
	// match nothing and show no message.
	const [refused, setRefused] = useState<QueryBarFields>();
	const isExpanded = queryBarStore.useSelector(state => state.expanded);
	const isChanged = queryBarStore.useSelector(({ fields }) => !isQueryDefault(fields));
	const isValid = queryBarStore.useSelector(({ fields }) => areFieldsValid(fields));
	const notice = queryBarStore.useSelector(({ fields }) => describeOptions(fields));
	const applyId = queryBarStore.useSelector(state => state.applyId);
	const recentAccess = useRecentQueryStorageAccess();
	const favoriteAccess = useFavoriteQueryStorageAccess();
	const theme = useDarkMode() ? 'dark' : 'light';
	// The element with this id is rendered even while the options are collapsed, so that
	// aria-controls of the toggle has a target in both states.
	const optionsId = useId();
	const { aiPrompt } = queryBarStore.useServices();
	// Called even without a prompt, because hooks must run in the same order on every render.
	const isGenerating = useIsGenerating(aiPrompt);

	const submit = (event: FormEvent) => {
		// Without this the browser would send the form itself and load a new page.
		event.preventDefault();
		// The disabled button doesn't rule out invalid fields here: Enter in a number field calls
		// requestSubmit, which works without the button. Then applyQuery gives nothing.
		const query = dispatch(applyQuery(source));
		// A success also clears what an earlier refusal left.
		setRefused(query ? undefined : getState().fields);
		if (!query) return;
		// Nobody waits for the history, so a slow or failing storage doesn't hold up the query.
		// Errors while recording are caught and logged there.
		void dispatch(recordQuery(query));
		onApply?.(query);
	};
	const reset = () => {
		if (dispatch(resetQuery(source))) onReset?.(defaultQuery);
	};
	return (
		<form
			id={id}
			className={cx(formStyle, formColors[theme])}
			noValidate
			onSubmit={submit}
			data-testid="query-bar"
			data-result-id={resultId}
			data-apply-id={applyId}
		>
			{aiPrompt && <AiPromptInput prompt={aiPrompt} />}
			<div className={rowStyle}>
				{recentAccess && favoriteAccess && <QueryHistoryButton />}
				<QueryOptionInput option="filter" disabled={isGenerating} />
				{aiPrompt && <AiEntryButton prompt={aiPrompt} type="query" />}
				{showExplainButton && (
					<Button
						size="small"
						title="View the execution plan for the current query"
						aria-label="Explain query"
						disabled={!isValid || isGenerating}
						onClick={() => dispatch(openExplainPlan())}
					>
						Explain
					</Button>
				)}
				<Button size="small" aria-label="Reset query" disabled={!isChanged || isGenerating} onClick={reset}>
					Reset
				</Button>
				<Button size="small" variant="primary" type="submit" disabled={!isValid || isGenerating}>
					{buttonLabel}
				</Button>
				<Button
					size="small"
					title="Open export to language"
					aria-label="Open export to language"
					leftGlyph={<Icon glyph="Code" />}
					disabled={isGenerating}
					onClick={() => dispatch(openExportToLanguage())}
				/>
				<OptionsToggle
					isExpanded={isExpanded}
					aria-controls={optionsId}
					notice={notice}
					onToggleOptions={() => dispatch({ type: 'gannet-query-bar/ToggleQueryOptions' })}
				/>
			</div>
			<div id={optionsId}>
				{isExpanded && (
					<div className={optionsStyle}>
						{optionRows.map(row => (
							<div key={row[0]} className={rowStyle}>
								{row.map(option => (
									<QueryOptionInput key={option} option={option} disabled={isGenerating} />
								))}
							</div>
						))}
					</div>
				)}
			</div>
			<Refusal fields={refused} />
		</form>
	);
}
