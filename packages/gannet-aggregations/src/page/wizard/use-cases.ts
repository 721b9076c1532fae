/** The tasks that a form helps with, in the order of the panel. */
export const useCases = [
	{
		id: 'match',
		title: 'Find all the documents that match one or more conditions',
		stageOperator: '$match',
	},
	{ id: 'basic-group', title: 'Group my documents based on their field values', stageOperator: '$group' },
	{ id: 'group-with-statistics', title: 'Compute values within the groups I create', stageOperator: '$group' },
	{
		id: 'group-with-subset',
		title: 'Return a subset of values based on their order or rank',
		stageOperator: '$group',
	},
	{ id: 'project', title: 'Include or exclude a subset of fields from my documents', stageOperator: '$project' },
	{ id: 'sort', title: 'Sort documents based on a single or set of fields', stageOperator: '$sort' },
	{
		id: 'lookup',
		title: 'Join documents from different collections to compare their field values',
		stageOperator: '$lookup',
	},
	{
		id: 'text-search',
		title: 'Search for a text field across all documents in a collection',
		stageOperator: '$search',
	},
] as const;

/**
 * The union of the literal entries, which 'as const' makes possible. Without it, id would be a
 * plain string.
 */
export type UseCase = (typeof useCases)[number];
/**
 * The ids double as keys of the form table in the wizard card, as React keys and as drag ids, so
 * they have to be unique, while operators may repeat, as $group does.
 */
export type UseCaseId = UseCase['id'];
