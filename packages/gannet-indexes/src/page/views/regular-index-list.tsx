/*
 * Shows the regular indexes as a table and lets the user hide, unhide or drop them. The lists in
 * the store become rows through `toIndexRows`, each row gets a function that draws its expanded
 * content, and the column definitions pass the row on to small cell components. Buttons dispatch
 * to the store and change nothing here; the rows follow when the store does. Rows of unfinished
 * indexes have no `index`, so each cell that needs its details has to do without them.
 */
import { useCanWrite } from '@gannet/gannet-app-stores/page';
import {
	Badge,
	BadgeVariant,
	Banner,
	css,
	IndexKeysBadge,
	InlineInfoLink,
	type ItemAction,
	ItemActionGroup,
	spacing,
	Tooltip,
	useKeptFocus,
} from '@gannet/gannet-components/page';
import { abbreviate, isVersionAtLeast, sizeUnits } from '@gannet/gannet-utils';
import type { ColumnDef } from '@tanstack/react-table';
import { type ReactNode, useEffect, useMemo } from 'react';
import { hasContent } from '../state/fetching';
import { changeVisibility, dropIndex } from '../state/index-changes';
import { startPolling, stopPolling } from '../state/polling';
import { removeFailedIndex } from '../state/regular-indexes';
import { indexesStore } from '../state/store';
import { getIndexPage } from './index-docs';
import { getPropertyKey, type IndexRow, toIndexRows } from './index-rows';
import { actionsColumn, greaterFirst, IndexTable, MissingIndexes, sortable } from './index-table';

/**
 * `IndexTable` demands this function on every item, so it is added to the rows here rather than in
 * `toIndexRows`, which stays free of markup.
 */
type ListedIndex = IndexRow & { renderExpandedContent: () => ReactNode };

const badgesStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[100] });
/** The reason of a failure can be long; the columns keep their widths. */
const expandedStyle = css({
	display: 'grid',
	gap: spacing[200],
	width: 0,
	minWidth: '100%',
	overflowWrap: 'anywhere',
});
const lineStyle = css({ whiteSpace: 'nowrap' });
const listStyle = css({ margin: 0, padding: 0, listStyle: 'none', overflowWrap: 'anywhere' });

interface LinkedBadgeProps {
	text: string;
	variant?: BadgeVariant;
	tooltip?: ReactNode;
}

/** A badge, beside it the way to its page in the documentation. */
function LinkedBadge({ text, variant, tooltip }: LinkedBadgeProps) {
	// Undefined for a text that has no page; the badge then stands without a link.
	const page = getIndexPage(text);
	return (
		<>
			<Tooltip enabled={Boolean(tooltip)} trigger={<Badge variant={variant}>{text}</Badge>}>
				{tooltip}
			</Tooltip>
			{page && <InlineInfoLink aria-label={`About the index property ${text}`} href={page} />}
		</>
	);
}

/** Options that say how a special kind of index is made. */
const kindOptions = ['weights', 'default_language', 'language_override', 'wildcardProjection', 'columnstoreProjection'];
const specialTypes = ['text', 'wildcard', 'columnstore'];

function TypeCell({ type, index }: IndexRow) {
	// Comparing with undefined keeps options whose value is false, 0 or empty. A row without
	// `index` ends up with no options, and an empty list turns the tooltip off through the `false`
	// it passes on.
	const options = specialTypes.includes(type) ? kindOptions.filter(name => index?.extra[name] !== undefined) : [];
	return (
		<div className={badgesStyle}>
			<LinkedBadge
				text={type}
				variant={BadgeVariant.DarkGray}
				tooltip={
					options.length > 0 && (
						<ul className={listStyle}>
							{options.map(name => (
								<li key={name}>
									{name}: {JSON.stringify(index?.extra[name])}
								</li>
							))}
						</ul>
					)
				}
			/>
		</div>
	);
}

const spacedUnits = sizeUnits.map(unit => ` ${unit}`);

/** Empty until the index is there. */
function SizeCell({ index, size, relativeSize = 0 }: IndexRow) {
	// Rows of unfinished indexes carry a size of 0 as a filler, which must not be shown as if it
	// were measured.
	if (!index) return null;
	if (size === undefined) {
		return (
			<Tooltip trigger={<span>Unavailable</span>}>
				Either the server does not support the $collStats stage or the user is not authorized to use it.
			</Tooltip>
		);
	}
	return (
		<Tooltip trigger={<span className={lineStyle}>{abbreviate(size, spacedUnits)}</span>}>
			{relativeSize.toFixed(2)}% compared to largest index
		</Tooltip>
	);
}

/** Breaks after the day of the week, so that a narrow column has two lines. */
function describeStart(since: Date): string {
	// `toDateString` gives weekday, month, day and year with spaces between them. The last three
	// are joined again with non-breaking spaces, which leaves the gap after the weekday as the
	// only place to break.
	const [weekday, ...date] = since.toDateString().split(' ');
	return `(since\u00a0${weekday} ${date.join('\u00a0')})`;
}

function UsageCell({ index }: IndexRow) {
	if (!index) return null;
	const { usageCount: count, usageSince } = index;
	// A count of 0 is a real answer and is shown; only a missing one means that the server told
	// nothing.
	if (count === undefined) {
		return (
			<Tooltip trigger={<span>Usage data unavailable</span>}>
				Either the server does not support the $indexStats command or the user is not authorized to execute it.
			</Tooltip>
		);
	}
	return (
		<Tooltip
			trigger={
				<span>
					{count}&nbsp;{usageSince && describeStart(usageSince)}
				</span>
			}
		>
			{count} index hits since index creation or last server restart, counted by one member of the replica set alone,
			and on a cluster by one of each shard. Other members may use the index, too.
		</Tooltip>
	);
}

function PropertiesCell({ index }: IndexRow) {
	if (!index) return null;
	const { extra, properties, cardinality } = index;
	// Both texts are made for every index, even one without these options, but a text is seen only
	// if `properties` names its key. Other properties find nothing here and so have no tooltip.
	const tooltips: { readonly [Property in string]?: string } = {
		ttl: `expireAfterSeconds: ${extra.expireAfterSeconds}`,
		partial: `partialFilterExpression: ${JSON.stringify(extra.partialFilterExpression)}`,
	};
	return (
		<div className={badgesStyle}>
			{properties.map(property => (
				<LinkedBadge key={property} text={property} tooltip={tooltips[property]} />
			))}
			{cardinality === 'compound' && <LinkedBadge text="compound" />}
			{extra.hidden && <LinkedBadge text="HIDDEN" />}
		</div>
	);
}

/**
 * Needs an entry for each status a row can have, since `StatusCell` takes text and variant from
 * the result without a check.
 */
const statuses = {
	ready: { text: 'Ready', variant: BadgeVariant.Green },
	building: { text: 'Building', variant: BadgeVariant.Blue },
	inprogress: { text: 'In Progress', variant: BadgeVariant.Blue },
	failed: { text: 'Failed', variant: BadgeVariant.Red },
	hiding: { text: 'Hiding', variant: BadgeVariant.Blue },
	unhiding: { text: 'Unhiding', variant: BadgeVariant.Blue },
	dropping: { text: 'Dropping', variant: BadgeVariant.Blue },
};

function StatusCell({ status, error }: IndexRow) {
	const { text, variant } = statuses[status];
	// A rolling build has a fixed explanation, any other status only the error of its row. Without
	// either the tooltip is off.
	const reason = status === 'building' ? 'This index is being built in a rolling process' : error;
	return (
		<Tooltip enabled={Boolean(reason)} trigger={<Badge variant={variant}>{text}</Badge>}>
			{reason}
		</Tooltip>
	);
}

type Action = 'hide' | 'unhide' | 'drop';

function getActions({ name, status, index }: IndexRow, serverVersion: string): ItemAction<Action>[] {
	// While an index is being built, hidden, unhidden or dropped, its buttons can't be used, so no
	// second change starts from this row.
	const isDisabled = status !== 'ready' && status !== 'failed';
	const drop: ItemAction<Action> = { action: 'drop', label: `Drop Index ${name}`, icon: 'Trash', isDisabled };
	// Has to come before the check of `index`: a failed build has none and would otherwise lose
	// the button that removes it.
	if (status === 'failed') return [drop];
	// Indexes still being built get no buttons, and neither does `_id_`, whatever its status.
	if (!index || name === '_id_') return [];
	// Older servers are offered no hiding. From 4.4.0 on, the current `hidden` flag decides which
	// of the two directions is offered.
	if (!isVersionAtLeast(serverVersion, '4.4.0')) return [drop];
	const visibility: ItemAction<Action> = index.extra.hidden
		? { action: 'unhide', label: `Unhide Index ${name}`, tooltip: 'Unhide Index', icon: 'Visibility' }
		: { action: 'hide', label: `Hide Index ${name}`, tooltip: 'Hide Index', icon: 'VisibilityOff' };
	return [{ ...visibility, isDisabled }, drop];
}

function ActionsCell(row: IndexRow) {
	const dispatch = indexesStore.useDispatch();
	const serverVersion = indexesStore.useSelector(state => state.serverVersion);
	const act = (action: Action) => {
		// A failed build is removed by the id of its row, not dropped by name: `toIndexRows` keeps
		// a finished index of the same name in the list beside it, and a drop by name would be
		// aimed at that one.
		if (row.status === 'failed') dispatch(removeFailedIndex(row.id));
		else void dispatch(action === 'drop' ? dropIndex(row.name) : changeVisibility(row.name, action));
	};
	return (
		// Whoever has hidden an index finds the button that shows it again in the same place.
		<div {...useKeptFocus<HTMLDivElement>({ hasRows: true })}>
			<ItemActionGroup actions={getActions(row, serverVersion)} onAction={act} data-testid="index-actions" />
		</div>
	);
}

/**
 * Adapts a component that takes a row's properties to what the table calls for a cell. It is
 * rendered as an element rather than called as a function, so `ActionsCell` can use hooks of its
 * own.
 */
const draw =
	(Content: (row: IndexRow) => ReactNode): ColumnDef<ListedIndex>['cell'] =>
	({ row }) => <Content {...row.original} />;

/**
 * `greaterFirst` reverses the usual order: for sizes 300 and 100 it returns -1, so the first click
 * on a header already puts 300 on top. The name column does without it and starts from the
 * beginning of the alphabet.
 */
const byValue = { ...sortable, sortingFn: greaterFirst<ListedIndex> };

const columns: ColumnDef<ListedIndex>[] = [
	{ ...sortable, id: 'name', header: 'Name & Definition', accessorKey: 'name', size: 260 },
	{ ...byValue, id: 'type', header: 'Type', accessorKey: 'type', cell: draw(TypeCell) },
	{ ...byValue, id: 'size', header: 'Size', accessorKey: 'size', size: 100, cell: draw(SizeCell) },
	{
		...byValue,
		id: 'usage',
		header: 'Usage',
		size: 200,
		// An unfinished index counts as 0 and sorts with the unused ones. A finished one without
		// usage data gives undefined, which `greaterFirst` treats as equal to everything.
		accessorFn: ({ index }) => (index ? index.usageCount : 0),
		cell: draw(UsageCell),
	},
	{
		...byValue,
		id: 'properties',
		header: 'Properties',
		accessorFn: getPropertyKey,
		size: 180,
		cell: draw(PropertiesCell),
	},
	{ ...byValue, id: 'status', header: 'Status', accessorKey: 'status', size: 110, cell: draw(StatusCell) },
];
/**
 * Both arrays are made once, outside the component, so the table gets the same columns at each
 * render. `IndexTable` recognises the last one by its id and keeps it in sight.
 */
const columnsWithActions: ColumnDef<ListedIndex>[] = [...columns, { ...actionsColumn, cell: draw(ActionsCell) }];

/** The indexes that the server uses for queries, and those that are on their way. */
export function RegularIndexList() {
	const dispatch = indexesStore.useDispatch();
	const regularIndexes = indexesStore.useSelector(state => state.regularIndexes);
	const canChange = useCanWrite();
	// Polling lasts as long as the list is mounted; without the cleanup it would go on after the
	// user has switched to the search indexes.
	useEffect(() => {
		dispatch(startPolling('regular-indexes'));
		return () => dispatch(stopPolling('regular-indexes'));
	}, [dispatch]);

	// Taken apart so that the rows depend on these four lists alone. A change of the fetching
	// status by itself doesn't make new rows.
	const { indexes, inProgressIndexes, rollingIndexes, pending } = regularIndexes;
	const data = useMemo(
		() =>
			toIndexRows({ indexes, inProgressIndexes, rollingIndexes, pending }).map(
				(row): ListedIndex => ({
					...row,
					// Uses the keys of the row, not of `index`, so that unfinished and failed
					// indexes can be opened, too.
					renderExpandedContent: () => (
						<div className={expandedStyle}>
							{row.error && <Banner variant="danger">{row.error}</Banner>}
							<IndexKeysBadge keys={row.keys} data-testid="index-keys" />
						</div>
					),
				}),
			),
		// A row is drawn anew only when it is new, and its buttons come and go with the right to change it.
		[indexes, inProgressIndexes, rollingIndexes, pending, canChange],
	);
	// Must stay below the hooks above, which have to run at every render whether or not there is a
	// list.
	if (!hasContent(regularIndexes)) return <MissingIndexes subject="indexes" list={regularIndexes} />;
	return (
		<IndexTable
			aria-label="Indexes"
			data={data}
			columns={canChange ? columnsWithActions : columns}
			getRowId={({ id }) => id}
			sortingStateId="regular-indexes-sorting-state"
		/>
	);
}
