/*
 * Draws one database or collection as a clickable card with its name, badges, statistics and an
 * optional delete button. The view type decides the layout: in a list the badges sit in the title
 * row and the statistics side by side, in a grid both go below the title. The load status reaches
 * each statistic, which chooses between a placeholder, a dash and the value. Two preferences
 * switch the statistics and their insights on.
 */
import {
	Badge,
	type BadgeVariant,
	css,
	cx,
	Icon,
	IconButton,
	InlineDefinition,
	type InsightSignal,
	KeylineCard,
	mergeProps,
	Placeholder,
	palette,
	SignalPopover,
	spacing,
	Tooltip,
	useDarkMode,
	useDefaultAction,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import type { LoadStatus } from '@gannet/instance-model';
import { type ComponentProps, type ReactNode, useId } from 'react';
import type { ViewType } from './view-type';

/** One statistic of a card. */
export interface NamespaceParam {
	/**
	 * Serves as the React key too, so it must be unique within a card.
	 */
	label: string;
	/**
	 * Shown as a dash when it is missing or empty.
	 */
	value?: string;
	/** Explains the value. */
	hint?: string | false;
	/** What could be done better. */
	insight?: InsightSignal | false;
}

export interface NamespaceItemBadge {
	/**
	 * Both the React key and the end of the badge's test id, so it must be unique within a card.
	 */
	id: string;
	name: string;
	icon?: ComponentProps<typeof Icon>['glyph'];
	variant?: BadgeVariant;
	hint?: ReactNode;
}

/**
 * The native `id` and `onClick` are left out because the card gives them its own meaning. What
 * remains goes to the outermost element, and its `tabIndex` to the delete button as well, so that
 * both enter and leave the tab order together.
 */
interface NamespaceItemCardProps extends Omit<ComponentProps<'div'>, 'id' | 'onClick'> {
	/**
	 * Identifies the item to the two handlers. It ends up in `data-id`, not in the element's DOM
	 * id.
	 */
	id: string;
	type: 'database' | 'collection';
	name: string;
	/**
	 * One status for all statistics of the card.
	 */
	status: LoadStatus;
	data: readonly NamespaceParam[];
	badges?: readonly NamespaceItemBadge[];
	viewType: ViewType;
	/** The user's privileges name it, but the server doesn't have it. */
	isNonExistent?: boolean;
	onItemClick: (id: string) => void;
	/** Undefined where nothing can be dropped. */
	onItemDeleteClick?: (id: string) => void;
}

// The button stays in the page, so that the focus can come back to it.
const deleteStyle = css({
	flex: 'none',
	marginLeft: 'auto',
	'[role=gridcell]:not(:hover, :focus-visible, :has(:focus-visible)) &': { opacity: 0 },
});
const cardStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[200],
	padding: spacing[400],
	overflow: 'hidden',
});
// The card has a border of its own.
const nonExistentStyle = css({ '&&': { borderStyle: 'dashed' } });
/**
 * The zero `minWidth` lets the row shrink below the width of its content, without which a long
 * name could not be cut off.
 */
const titleStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], minWidth: 0, minHeight: 24 });
/**
 * The ellipsis needs the hidden overflow, the single line and the zero `minWidth` together. The
 * full name stays available in the `title` attribute.
 */
const nameStyle = css({
	minWidth: 0,
	margin: 0,
	overflow: 'hidden',
	textOverflow: 'ellipsis',
	whiteSpace: 'nowrap',
	fontSize: 16,
	fontWeight: 'bold',
	lineHeight: '24px',
});
const nameColors = { light: css({ color: palette.green.dark2 }), dark: css({ color: palette.green.light2 }) };
const iconStyle = css({ display: 'inline-flex' });
const dimmedStyle = css({ color: palette.gray.base });

/** A database or a collection, to open with a click. */
export function NamespaceItemCard({
	id,
	type,
	name,
	status,
	data,
	badges = [],
	viewType,
	isNonExistent = false,
	onItemClick,
	onItemDeleteClick,
	className,
	...rest
}: NamespaceItemCardProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	// When this is off, the card has neither the statistics nor the `aria-describedby` that would
	// point to them.
	const enableDbAndCollStats = usePreference('enableDbAndCollStats');
	const defaultAction = useDefaultAction(() => onItemClick(id));
	// Ties the card to its `dl`, so that the statistics are read as its description.
	const statisticsId = useId();
	// Made once and placed in one of two spots, depending on the view. Without badges this is
	// `false`, which React renders as nothing, so no empty group takes up a gap.
	const badgeGroup = badges.length > 0 && <BadgeGroup badges={badges} />;
	return (
		<KeylineCard
			{...mergeProps(defaultAction, rest)}
			contentStyle="clickable"
			className={cx(cardStyle, isNonExistent && nonExistentStyle, className)}
			aria-label={name}
			aria-describedby={enableDbAndCollStats ? statisticsId : undefined}
			data-testid={`${type}-${viewType}-item`}
			data-id={id}
		>
			<div className={titleStyle}>
				<p title={name} className={cx(nameStyle, isNonExistent ? dimmedStyle : nameColors[theme])}>
					{name}
				</p>
				{isNonExistent && (
					<Tooltip
						trigger={
							<span className={cx(iconStyle, dimmedStyle)}>
								<Icon glyph="InfoWithCircle" />
							</span>
						}
					>
						Your privileges grant you access to this namespace, but it does not currently exist
					</Tooltip>
				)}
				{viewType === 'list' && badgeGroup}
				{onItemDeleteClick && !isNonExistent && (
					<IconButton
						aria-label={`Delete ${type}`}
						title={`Delete ${type}`}
						tabIndex={rest.tabIndex}
						className={deleteStyle}
						onClick={event => {
							// Without this the click would bubble up to the card and open the item
							// that is about to be deleted.
							event.stopPropagation();
							onItemDeleteClick(id);
						}}
					>
						<Icon glyph="Trash" role="presentation" />
					</IconButton>
				)}
			</div>
			{viewType === 'grid' && badgeGroup}
			{enableDbAndCollStats && (
				<dl id={statisticsId} className={statisticsStyles[viewType]}>
					{data.map(param => (
						<Statistic key={param.label} {...param} hint={!isNonExistent && param.hint} status={status} />
					))}
				</dl>
			)}
		</KeylineCard>
	);
}

const badgesStyle = css({ display: 'flex', flexShrink: 0, gap: spacing[100] });
const badgeStyle = css({ gap: spacing[100] });

const BadgeGroup = ({ badges }: { badges: readonly NamespaceItemBadge[] }) => (
	<div className={badgesStyle}>
		{badges.map(({ id, name, icon, variant, hint }) => {
			// The key is set here and on the tooltip, since either can be the outermost element of
			// the list entry.
			const badge = (
				<Badge key={id} variant={variant} className={badgeStyle} data-testid={`collection-badge-${id}`}>
					{icon && <Icon glyph={icon} size="small" role="presentation" />}
					{name}
				</Badge>
			);
			return hint ? (
				<Tooltip key={id} trigger={badge}>
					{hint}
				</Tooltip>
			) : (
				badge
			);
		})}
	</div>
);

/**
 * In a list each statistic gets a column of its own, at least as wide as its content, and the
 * child rule puts the label above the value. Four statistics thus make four columns. In a grid
 * they are rows, with label and value side by side.
 */
const statisticsStyles = {
	list: css({
		display: 'grid',
		gridAutoFlow: 'column',
		gridAutoColumns: 'minmax(max-content, 1fr)',
		gap: spacing[200],
		margin: 0,
		'& > div': { flexDirection: 'column' },
	}),
	grid: css({ display: 'grid', gap: spacing[100], margin: 0 }),
};
const statisticStyle = css({ display: 'flex', gap: spacing[100], minWidth: 0 });
const labelStyle = css({ fontWeight: 'bold', whiteSpace: 'nowrap' });
const valueStyle = css({ display: 'flex', gap: spacing[200], margin: 0, whiteSpace: 'nowrap' });

function Statistic({ label, value, hint, insight, status }: NamespaceParam & { status: LoadStatus }) {
	const showInsights = usePreference('showInsights');
	// A refresh doesn't count as loading: the old value stays in view, only dimmed, until the new
	// one arrives.
	const isLoading = status === 'initial' || status === 'fetching';
	// After an error even a known value gives way to the dash. Values are strings, so "0" is
	// truthy and shown as it is, while an empty string becomes a dash.
	const shown = (status !== 'error' && value) || '—';
	return (
		<div className={statisticStyle}>
			<dt className={labelStyle}>
				{hint ? <InlineDefinition definition={hint}>{label}:</InlineDefinition> : `${label}:`}
			</dt>
			<dd className={cx(valueStyle, (status === 'refreshing' || shown === '—') && dimmedStyle)}>
				{isLoading ? <Placeholder maxChar={10} /> : shown}
				{showInsights && insight && <SignalPopover signals={insight} />}
			</dd>
		</div>
	);
}
