/*
 * Turns the serialized plan from the store into a card of figures, followed by a verdict on
 * indexes. The verdict names the indexes that were used, warns about a collection scan, or stays
 * empty. From the warning, people who may create an index can go on to do so, which closes the
 * dialog through the store.
 */
import type { Document } from '@gannet/bson';
import { useCanCreateIndex } from '@gannet/gannet-collection/page';
import {
	Body,
	css,
	cx,
	Icon,
	IndexBadge,
	IndexIcon,
	InlineDefinition,
	KeylineCard,
	PerformanceSignals,
	palette,
	SignalPopover,
	Subtitle,
	spacing,
	useDarkMode,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import isEmpty from 'lodash/isEmpty';
import uniqBy from 'lodash/uniqBy';
import type { ComponentProps, ReactNode } from 'react';
import type { IndexType, UsedIndex } from '..';
import { explainPlanStore, openCreateIndex } from './store';

const { gray, yellow } = palette;

/**
 * May shrink but not grow, so spare width goes to the plan beside it.
 */
const panelStyle = css({ flex: '0 1 372px', padding: spacing[400] });
const listStyle = css({ display: 'grid', gap: spacing[200], margin: `${spacing[200]}px 0 0`, padding: 0 });
const lineStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
/**
 * Keyed by theme, as are the warning colors, so that a component picks its class with the result
 * of `useDarkMode`.
 */
const glyphColors = { light: css({ color: gray.dark1 }), dark: css({ color: gray.light1 }) };
const warningColors = { light: css({ color: yellow.dark2 }), dark: css({ color: yellow.base }) };
/** Room for the insight to grow in, so that it doesn't move from under the pointer. */
const insightStyle = css({ display: 'flex', flex: 'none', width: 88 });
const indexesStyle = css({ display: 'grid', gap: spacing[200] });
const keysStyle = css({ display: 'flex', flexWrap: 'wrap', gap: spacing[100] });

/**
 * One row of the card. The icon is decoration, hence its presentation role; the text beside it
 * carries the meaning.
 */
const Line = ({ glyph, children }: { glyph: ComponentProps<typeof Icon>['glyph']; children: ReactNode }) => (
	<Body as="div" className={lineStyle}>
		<Icon glyph={glyph} role="presentation" className={glyphColors[useDarkMode() ? 'dark' : 'light']} />
		{children}
	</Body>
);

/** The key figures of a run. */
export function PlanSummary({ plan }: { plan: Document }) {
	// Defaults replace undefined figures with 0, but `nReturned` has none: when it is undefined
	// its row is left out, while a real 0 is shown as '0 documents returned'.
	const { nReturned, totalDocsExamined = 0, executionTimeMillis = 0, totalKeysExamined = 0 } = plan;
	// Pairs a value with its label and puts the longer explanation into the definition. The test
	// id goes on the whole, so a test reads value and label together.
	const figure = (testId: string, value: ReactNode, label: string, definition: string) => (
		<InlineDefinition definition={definition} data-testid={testId}>
			<strong>{value}</strong>&nbsp;{label}
		</InlineDefinition>
	);
	return (
		<KeylineCard className={panelStyle} data-testid="explain-plan-summary">
			<Subtitle as="h2">Query Performance Summary</Subtitle>
			<div className={listStyle}>
				{nReturned !== undefined && (
					<Line glyph="Return">
						{figure('docsReturned', nReturned, 'documents returned', 'Number of documents returned by the query.')}
					</Line>
				)}
				<Line glyph="File">
					{figure(
						'docsExamined',
						totalDocsExamined,
						'documents examined',
						'Number of documents examined during query execution. When an index covers a query, this value is 0.',
					)}
				</Line>
				<Line glyph="Clock">
					{figure(
						'executionTimeMs',
						<>{executionTimeMillis}&nbsp;ms</>,
						'execution time',
						'Total time in milliseconds for query plan selection and query execution.',
					)}
				</Line>
				<Line glyph="SortAscending">
					{figure(
						'sortedInMemory',
						plan.inMemorySort ? 'Is' : 'Is not',
						plan.isSortedOnDisk ? 'sorted on disk' : 'sorted in memory',
						'Indicates whether the sort operation occurred in system memory. In-memory sorts perform better than on-disk sorts.',
					)}
				</Line>
				<Line glyph="Key">
					{figure(
						'indexKeysExamined',
						totalKeysExamined,
						'index keys examined',
						'Number of indexes examined to fulfill the query.',
					)}
				</Line>
				<IndexVerdict plan={plan} />
			</div>
		</KeylineCard>
	);
}

/**
 * A type without a label here counts as 'no index to name' in `IndexVerdict`, so a new kind of
 * index use needs an entry to be shown.
 */
const labels: { readonly [Type in IndexType]?: string } = {
	COVERED: 'Query covered by index:',
	MULTIPLE: 'Query used the following indexes (shard results differ):',
	INDEX: 'Query used the following index:',
};

/**
 * Chooses between a list of indexes, a warning and nothing, going by whether the plan's type has a
 * label.
 */
function IndexVerdict({ plan }: { plan: Document }) {
	// A plan without a type falls back to one that has no label, so no indexes are listed for it.
	const type: IndexType = plan.indexType ?? 'UNAVAILABLE';
	const label = labels[type];
	// Some queries need no index, such as one that can't find anything.
	if (!label) return plan.isCollectionScan && <MissingIndex />;
	// The same index can be listed more than once, for example by several shards. Entries `a_1`,
	// `a_1` and `b_1` become two rows, and the first entry of a name supplies the fields. An entry
	// without fields is shown by its name, or not at all if it has no name either.
	const indexes: UsedIndex[] = uniqBy(plan.usedIndexes as UsedIndex[], 'index');
	return (
		<>
			<Body as="div">
				<InlineDefinition
					definition={
						<>
							The index(es) used to fulfill the query. A value of <IndexIcon direction={1} /> indicates an ascending
							index, and a value of <IndexIcon direction={-1} /> indicates a descending index.
						</>
					}
				>
					{label}
				</InlineDefinition>
			</Body>
			<div className={indexesStyle} data-testid="explain-index-keys">
				{indexes.map(({ index, fields }) =>
					isEmpty(fields) ? (
						index && <div key={index}>{index}</div>
					) : (
						// biome-ignore lint/a11y/useSemanticElements: badges are no list items of their own.
						<div key={index} role="list" aria-label={index ?? undefined} className={keysStyle}>
							{Object.entries(fields).map(([field, value]) => (
								<IndexBadge key={field} field={field} value={value} />
							))}
						</div>
					),
				)}
			</div>
		</>
	);
}

/**
 * The warning for a collection scan. The text and icon are there regardless of preferences; the
 * insight with its action depends on `showInsights`.
 */
function MissingIndex() {
	const dispatch = explainPlanStore.useDispatch();
	// Decides about the action alone: without the ability to create an index, the insight is still
	// shown but gets no click handler.
	const canCreate = useCanCreateIndex();
	const isInsightShown = usePreference('showInsights');
	// Supplies the ready-made insight, to which the click handler is added when rendering.
	const signal = PerformanceSignals.get('explain-plan-without-index');
	return (
		<Body as="div" className={lineStyle}>
			<Icon glyph="Warning" role="presentation" className={cx(warningColors[useDarkMode() ? 'dark' : 'light'])} />
			No index available for this query.
			{isInsightShown && (
				<span className={insightStyle}>
					<SignalPopover
						signals={{
							...signal,
							onPrimaryActionButtonClick: canCreate ? () => dispatch(openCreateIndex()) : undefined,
						}}
					/>
				</span>
			)}
		</Body>
	);
}
