/*
 * Shows the editors with sample data: inline fields with completion from saved queries, a pipeline
 * with remarks and a custom action, and a read-only JSON document with an expand button. `Field`
 * owns its text, so typing and applying a saved query both go through the same state.
 */
import { useDarkMode } from '@gannet/gannet-components/page';
import { toJSString } from '@gannet/veltodb-query-parser';
import { type ComponentProps, useMemo, useState } from 'react';
import { createAggregationAutocompleter } from './completion/aggregation-completer';
import { createQueryWithHistoryAutocompleter } from './completion/query-history-completer';
import { CodemirrorInlineEditor } from './editor/inline-editor';
import { CodemirrorMultilineEditor } from './editor/multiline-editor';

const fields = ['name', 'price', 'tags', 'address.city'];
const savedQueries = [
	{ type: 'recent' as const, lastExecuted: new Date(2024, 0, 5), queryProperties: { filter: { name: 'Ann' } } },
	{
		type: 'favorite' as const,
		lastExecuted: new Date(),
		queryProperties: { filter: { price: { $gt: 5 } }, sort: { price: -1 } },
	},
];

function Field(props: ComponentProps<typeof CodemirrorInlineEditor>) {
	// The given text is only the start; below, the state's `text` stands after the spread and
	// replaces it.
	const [text, setText] = useState(props.text ?? '');
	const theme = useDarkMode() ? 'dark' : 'light';
	// Remade when the theme changes and not at each key. `setText` stays the same between
	// drawings, so the kept completer never holds an outdated one.
	const completer = useMemo(
		() =>
			createQueryWithHistoryAutocompleter({
				savedQueries,
				queryProperty: 'filter',
				// A saved query without a filter empties the field.
				onApply: ({ queryProperties }) => setText(toJSString(queryProperties.filter) ?? ''),
				theme,
				options: { fields },
			}),
		[theme],
	);
	return <CodemirrorInlineEditor {...props} text={text} onChangeText={setText} completer={completer} />;
}

/**
 * The `$sort` stage isn't closed, so the final `]` comes where a `}` is due.
 */
const pipeline = `[
  // What sells best in each city
  { $match: { price: { $gte: 5, $ne: null }, sold: true } },
  { $group: { _id: "$address.city", count: { $sum: 1 } } },
  { $set: { since: ISODate("2024-01-01"), name: /^an/i } },
  { $sort: { count: -1 }
]`;
/**
 * Positions are computed from the text, so they follow when the sample changes, as long as the
 * searched pieces stay in it. The first marks the last character, `]`; the second covers `$ne:
 * null`, ending before ` }, sold`; the third covers just `$group`.
 */
const annotations = [
	{ from: pipeline.length - 1, to: pipeline.length, severity: 'error' as const, message: 'Unexpected token' },
	{
		from: pipeline.indexOf('$ne'),
		to: pipeline.indexOf(' }, sold'),
		severity: 'warning' as const,
		message: 'No index serves this',
	},
	{
		from: pipeline.indexOf('$group'),
		to: pipeline.indexOf(': { _id'),
		severity: 'info' as const,
		message: 'Runs in memory',
	},
];
const pipelineCompleter = createAggregationAutocompleter({ fields, utmSource: 'gannet', utmMedium: 'product' });

/**
 * Hides the page's global `document` throughout this module.
 */
const document = JSON.stringify(
	{ _id: { $oid: '65a5b1f0c1d2e3f405060708' }, name: 'Ann', tags: ['a', 'b'], address: { city: 'Oslo', zip: 150 } },
	null,
	2,
);

export default {
	'Inline editor': () => (
		<>
			<Field aria-label="Filter" placeholder="Type a query: { field: 'value' }" />
			<Field aria-label="Sort" text="{ price: -1, name: 'Ann' }" />
			<Field aria-label="Disabled" text="{ price: -1 }" disabled />
		</>
	),
	'Multi-line editor': () => (
		<CodemirrorMultilineEditor
			aria-label="Pipeline"
			initialText={pipeline}
			annotations={annotations}
			completer={pipelineCompleter}
			customActions={[{ icon: 'Download', label: 'Save', action: () => true }]}
		/>
	),
	'JSON, folded': function Folded() {
		// The editor doesn't keep this itself: its button calls `onExpand`, and the value given
		// back picks the arrow and the label.
		const [expanded, setExpanded] = useState(false);
		return (
			<CodemirrorMultilineEditor
				aria-label="Document"
				language="json"
				initialText={document}
				minLines={3}
				readOnly
				showLineNumbers={false}
				expanded={expanded}
				onExpand={() => setExpanded(!expanded)}
			/>
		);
	},
};
