/*
 * Draws one cell of the virtual grid of saved items and turns what is done with it into store
 * actions. A click on the card opens the item, while a choice in the menu is looked up in effects
 * by its action; both ways end in a dispatch to myQueriesStore. The card keeps nothing of its own
 * but a ref that guards the opening. Opening also needs the active connections, which are read on
 * each render.
 */
import {
	Badge,
	BadgeVariant,
	css,
	cx,
	Icon,
	type ItemAction,
	ItemActionMenu,
	KeylineCard,
	mergeProps,
	spacing,
	useDefaultAction,
	useFormattedDate,
	type VirtualGridCellProps,
} from '@gannet/gannet-components/page';
import { useActiveConnections } from '@gannet/gannet-connections/page';
import { type ComponentProps, useRef } from 'react';
import { onOpenItem, onOpenItemForDiffTarget } from '../state/open-item';
import { onCopyToClipboard, onDeleteItem, type SavedItem } from '../state/saved-items';
import { myQueriesStore } from '../state/store';

type CardAction = 'copy' | 'rename' | 'delete' | 'open-in';

const actions: ItemAction<CardAction>[] = [
	{ action: 'copy', label: 'Copy' },
	{ action: 'rename', label: 'Rename' },
	{ action: 'delete', label: 'Delete' },
	{ action: 'open-in', label: 'Open in' },
];

/**
 * Keyed by the type of the item; a type without an entry would leave only the dot in the badge.
 */
const methods = { query: 'find', updatemany: 'updatemany', aggregation: 'aggregate' };

const cardStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[300],
	minHeight: 0,
	padding: spacing[400],
	overflow: 'hidden',
});
const topStyle = css({ display: 'flex', alignItems: 'center', minHeight: 28 });
const methodStyle = css({ textTransform: 'none' });
// The menu stays in the page, so that the focus can come back to it.
const menuStyle = css({
	'[role=gridcell]:not(:hover, :focus-visible, :has(:focus-visible, [aria-expanded=true])) &': { opacity: 0 },
});
/**
 * The clamp to two lines needs the -webkit-box display, the vertical orientation and the hidden
 * overflow together.
 */
const nameStyle = css({
	display: '-webkit-box',
	margin: 0,
	overflow: 'hidden',
	WebkitLineClamp: 2,
	WebkitBoxOrient: 'vertical',
	overflowWrap: 'anywhere',
	fontSize: 14,
	fontWeight: 'bold',
	lineHeight: '20px',
});
const detailsStyle = css({ display: 'grid', gap: spacing[100], marginTop: 'auto' });
/**
 * With minWidth 0 the row may become narrower than its text, so that a long name ends in an
 * ellipsis.
 */
const detailStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], minWidth: 0 });
const textStyle = css({ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' });

interface SavedItemCardProps extends Omit<VirtualGridCellProps, 'index'> {
	item: SavedItem;
}

/** A saved query or pipeline, to open with a click. */
export function SavedItemCard({ item, className, ...cell }: SavedItemCardProps) {
	const { id, type, name, database, collection, lastModified } = item;
	const dispatch = myQueriesStore.useDispatch();
	const connections = useActiveConnections();
	// A ref, because it has to change at once: state would still be false for a second click
	// before the next render.
	const isOpening = useRef(false);
	const open = useDefaultAction(async () => {
		if (isOpening.current) return; // A double click would open two tabs.
		isOpening.current = true;
		await dispatch(onOpenItem(id, connections)).finally(() => {
			isOpening.current = false;
		});
	});
	// The Record type makes the compiler ask for an effect for each CardAction.
	const effects: Record<CardAction, () => void> = {
		copy: () => dispatch(onCopyToClipboard(id)),
		rename: () => dispatch({ type: 'gannet-saved-aggregations-queries/edit-item/editItemClicked', item }),
		delete: () => dispatch(onDeleteItem(id)),
		'open-in': () => dispatch(onOpenItemForDiffTarget(id, connections)),
	};
	// className is taken out of cell beforehand and joined with the card's own, since this later
	// prop would replace one that came with the spread.
	return (
		<KeylineCard {...mergeProps(open, cell)} contentStyle="clickable" className={cx(cardStyle, className)}>
			<div className={topStyle}>
				<Badge variant={BadgeVariant.Green} className={methodStyle}>
					.{methods[type]}
				</Badge>
				<ItemActionMenu
					actions={actions}
					onAction={action => effects[action]()}
					tabIndex={cell.tabIndex}
					className={menuStyle}
				/>
			</div>
			<p title={name} className={nameStyle}>
				{name}
			</p>
			<div className={detailsStyle}>
				<Detail glyph="Database" text={database} />
				<Detail glyph="Folder" text={collection} />
				<div>
					Last{'\u00a0'}modified: {useFormattedDate(lastModified)}
				</div>
			</div>
		</KeylineCard>
	);
}

const Detail = ({ glyph, text }: { glyph: ComponentProps<typeof Icon>['glyph']; text: string }) => (
	<div className={detailStyle}>
		<Icon glyph={glyph} size="small" role="presentation" />
		<span title={text} className={textStyle}>
			{text}
		</span>
	</div>
);
