/*
 * Turns an answer of the AI into fields of the query bar. Options that come as strings are checked
 * and dispatched to the store, but not applied. If there are none, a pipeline is passed on as an
 * event, and the caller gets an error with or without one.
 */
import { type AcceptedAnswer, type AiContent, UnusableAnswerError } from '@gannet/gannet-generative-ai/page';
import { areFieldsValid, createFields, editField, isQueryDefault, queryOptions } from './query-options';
import type { QueryBarThunk } from './store';

/** Shows a generated query, which the user may change and apply. What needs more than a query goes to the pipeline. */
export const acceptGeneratedQuery =
	(
		{ query, aggregation }: AiContent,
		request: { userInput: string; requestId: string },
	): QueryBarThunk<AcceptedAnswer> =>
	(dispatch, _getState, { preferences, localAppRegistry }) => {
		// Spreading a missing query gives an empty object, so the shape below is empty as well.
		const texts: Readonly<Record<string, unknown>> = { ...query };
		const shape = queryOptions.filter(option => typeof texts[option] === 'string');
		if (shape.length === 0) {
			if (!aggregation?.pipeline) {
				throw new UnusableAnswerError(
					'no_usable_query_from_ai',
					'No query was returned from the ai. Consider re-wording your prompt.',
				);
			}
			// This has to precede the throw, which still tells the caller that the query bar got
			// nothing.
			localAppRegistry.emit('generate-aggregation-from-query', { ...request, aggregation });
			throw new UnusableAnswerError(
				'ai_generated_aggregation_instead_of_query',
				'Query requires stages from aggregation framework therefore an aggregation was generated.',
				true,
			);
		}
		const { maxTimeMS } = preferences.getPreferences();
		const defaults = createFields();
		// Options that the answer lacks fall back to their defaults, so an earlier sort doesn't
		// survive a new filter.
		const generated = shape.map(option => [
			option,
			editField(defaults[option], option, texts[option] as string, maxTimeMS),
		]);
		const fields = { ...defaults, ...Object.fromEntries(generated) };
		dispatch({ type: 'gannet-query-bar/ai-query/AIQuerySucceeded', fields });
		return { shape, isEmpty: areFieldsValid(fields) && isQueryDefault(fields) };
	};
