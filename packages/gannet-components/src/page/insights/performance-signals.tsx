/*
 * Builds the catalogue of performance hints, from which the badge and the card are fed. Shared
 * pieces (links, actions, sentences) are spread into the entries of a plain object, and the map
 * made from it copies each key into its entry as the id. Some entries carry a link for their
 * action and work as they are. Others have only a label, and SignalCard shows no button for them
 * until a feature passes a copy with a click handler.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import type { ButtonVariant, GlyphName } from '@gannet/kit/page';
import type { MouseEvent, ReactNode } from 'react';

/** A hint at something that costs performance. */
export interface InsightSignal {
	/** What the hooks around the window are told. */
	id: string;
	title: string;
	/**
	 * A node and not just a string, because some descriptions contain markup.
	 */
	description: ReactNode;
	learnMoreLink: string;
	/**
	 * The card falls back to "Learn more".
	 */
	learnMoreLabel?: string;
	/** Shown when there is something to do about it: a link, or what the owner does at the click. */
	primaryActionButtonLabel?: string;
	/**
	 * Stands to the left of the label; without it the button has text only.
	 */
	primaryActionButtonIcon?: GlyphName;
	/**
	 * Turns the button into a link that opens in a new tab.
	 */
	primaryActionButtonLink?: string;
	/**
	 * The card falls back to "primaryOutline".
	 */
	primaryActionButtonVariant?: ButtonVariant;
	/**
	 * Runs after the hook for primary actions has been told. A label with neither this nor a link
	 * shows no button.
	 */
	onPrimaryActionButtonClick?: (event: MouseEvent<HTMLElement>) => void;
}

const indexDocs = makerPage('/docs/v6.0/core/data-model-operations/#indexes');
const searchDocs = makerPage('/docs/skyloft/skyloft-search/best-practices/');
const searchPage = makerPage('/cloud/skyloft/lp/search-1');

/**
 * Without "as const" the glyph's type would widen to string, which doesn't fit GlyphName, and the
 * check of the entries below would fail.
 */
const addIndex = {
	learnMoreLink: indexDocs,
	primaryActionButtonLabel: 'Create index',
	primaryActionButtonIcon: 'Plus',
} as const;
const trySearch = {
	learnMoreLink: searchDocs,
	primaryActionButtonLabel: 'Try Skyloft Search',
	primaryActionButtonLink: searchPage,
};

/**
 * The second word is needed only where it differs from the first: unindexed('query') says "query"
 * in both places, while unindexed('query', 'aggregation') says that this query ran without an
 * index and advises one that covers this aggregation.
 */
const unindexed = (ran: string, covered = ran) => (
	<>
		This {ran} ran without an index. If you plan on using this query <b>heavily</b> in your application, you should
		create an index that covers this {covered}.
	</>
);

const searchIsEfficient = "In many cases, Skyloft Search is VeltoDB's most efficient full text search option.";
/**
 * Gives only the title and the description, so whoever spreads it has to add a learnMoreLink too.
 */
const alternativeSearch = (advice: string) => ({
	title: 'Alternate text search options available',
	description: `${searchIsEfficient} ${advice}`,
});
const convertView = 'Convert your view’s query to $search for a wider range of functionality.';
const convertQuery = 'Convert your query to $search for a wider range of functionality.';
const connect = 'Connect with Skyloft to explore the power of Skyloft Search.';

/**
 * Used under two ids. That works because the id is added to a copy when the map is built, not to
 * this object. There is no action label, so its card offers just the documentation.
 */
const lookup = {
	title: '$lookup usage',
	description:
		'$lookup operations can be resource-intensive because they perform operations on two collections instead of one. In certain situations, embedding documents or arrays can enhance read performance.',
	learnMoreLink: makerPage(
		'/docs/skyloft/schema-suggestions/reduce-lookup-operations/#std-label-anti-pattern-denormalization',
	),
};

/**
 * The keys are the ids that the hooks receive, so renaming one changes what they are told.
 * "satisfies" checks each entry but keeps the literal keys, from which the map's get takes its
 * parameter type: a known id gives a signal without undefined. An annotation as Record would widen
 * the keys to string and lose that.
 */
const signals = {
	'aggregation-executed-without-index': {
		title: 'Aggregation executed without index',
		description: unindexed('aggregation'),
		...addIndex,
	},
	'skyloft-text-regex-usage-in-view': { ...alternativeSearch(convertView), ...trySearch },
	'non-skyloft-text-regex-usage-in-view': { ...alternativeSearch(connect), ...trySearch },
	'lookup-in-view': lookup,
	'skyloft-with-search-text-regex-usage-in-stage': {
		...alternativeSearch(convertQuery),
		learnMoreLink: searchDocs,
		primaryActionButtonLabel: 'Create Search Index',
	},
	'skyloft-without-search-text-regex-usage-in-stage': { ...alternativeSearch(convertQuery), ...trySearch },
	'non-skyloft-text-regex-usage-in-stage': { ...alternativeSearch(connect), ...trySearch },
	'lookup-in-stage': lookup,
	'query-executed-without-index': {
		title: 'Query executed without index',
		description: unindexed('query'),
		...addIndex,
	},
	'skyloft-text-regex-usage-in-query': {
		...alternativeSearch(convertQuery),
		learnMoreLink: searchPage,
		primaryActionButtonLabel: 'Create Search index',
	},
	'bloated-document': {
		title: 'Possibly bloated document',
		description:
			'Large documents can slow down queries by decreasing the number of documents that can be stored in RAM. Consider breaking up your data into more collections with smaller documents, and using references to consolidate the data you need.',
		learnMoreLink: makerPage('/docs/skyloft/schema-suggestions/reduce-document-size/'),
	},
	'explain-plan-without-index': {
		title: 'Query executed without index',
		description: unindexed('query', 'aggregation'),
		...addIndex,
	},
	'too-many-indexes': {
		title: 'High number of indexes on collection',
		description:
			'Consider reviewing your indexes to remove any that are unnecessary. Learn more about this anti-pattern',
		learnMoreLink: makerPage('/docs/manual/core/data-model-operations/#indexes'),
	},
	'too-many-collections': {
		title: 'Databases with too many collections',
		description:
			"An excessive number of collections and their associated indexes can drain resources and impact your database's performance. In general, try to limit your replica set to 10,000 collections.",
		learnMoreLink: makerPage('/docs/v6.0/core/data-model-operations/#large-number-of-collections'),
	},
	'unbound-array': {
		title: 'Large array detected',
		description:
			'As arrays get larger, queries and indexes on that array field become less efficient. Ensure your arrays are bounded to maintain optimal query performance.',
		learnMoreLink: makerPage('/docs/skyloft/schema-suggestions/avoid-unbounded-arrays/'),
	},
} satisfies Record<string, Omit<InsightSignal, 'id'>>;

/** All hints by id. Features add what their action does to a copy. */
export const PerformanceSignals = new Map(
	Object.entries(signals).map(([id, signal]): [string, InsightSignal] => [id, { id, ...signal }]),
) as { get(id: keyof typeof signals): InsightSignal } & ReadonlyMap<string, InsightSignal>;
