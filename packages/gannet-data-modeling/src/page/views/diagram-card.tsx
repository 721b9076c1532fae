/*
 * Shows a stored diagram as a card in a grid, with its name, databases and date of change. The
 * default action of the card opens the diagram, and a menu offers to rename or delete it. All of
 * this goes through thunks, and the card keeps no state of its own.
 */
import { type DataModelDescription, getDatabases } from '@gannet/data-model-log';
import {
	css,
	cx,
	Icon,
	ItemActionMenu,
	type ItemActions,
	KeylineCard,
	mergeProps,
	palette,
	spacing,
	useDarkMode,
	useDefaultAction,
	useFormattedDate,
	type VirtualGridCellProps,
} from '@gannet/gannet-components/page';
import { deleteDiagram, openDiagram, renameDiagram } from '../state/diagram';
import { dataModelingStore } from '../state/store';

const actions: ItemActions<'rename' | 'delete'> = [
	{ action: 'rename', label: 'Rename' },
	{ action: 'delete', label: 'Delete' },
];

const cardStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[200],
	boxSizing: 'border-box',
	padding: spacing[400],
	overflow: 'hidden',
});
const rowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], minWidth: 0 });
/**
 * `minWidth: 0` lets the text shrink inside its flex row. Otherwise a long name would push the
 * menu out instead of ending in an ellipsis.
 */
const cutStyle = css({ minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' });
const nameStyle = css({ margin: 0, fontSize: 16, fontWeight: 'bold', lineHeight: '24px' });
const nameColors = { light: css({ color: palette.green.dark2 }), dark: css({ color: palette.green.light2 }) };
const iconStyle = css({ flex: 'none' });
/**
 * Takes up the free height, so the date sits at the bottom of the card.
 */
const dateStyle = css({ marginTop: 'auto' });

interface DiagramCardProps extends Omit<VirtualGridCellProps, 'index'> {
	diagram: DataModelDescription;
}

/** A stored diagram, to open with a click. */
export function DiagramCard({ diagram, className, ...cell }: DiagramCardProps) {
	const dispatch = dataModelingStore.useDispatch();
	const theme = useDarkMode() ? 'dark' : 'light';
	const defaultAction = useDefaultAction(() => void dispatch(openDiagram(diagram)));
	const { id, name, edits, updatedAt } = diagram;
	// Two databases `shop` and `crm` read `shop, crm`. The `title` below has the full text when
	// the line is cut.
	const databases = getDatabases(edits).join(', ');
	// The props of the grid cell are merged with the default action, as a plain spread would let
	// one handler replace another of the same name. `useFormattedDate` is a hook although it
	// stands in the markup, so it must not become conditional.
	return (
		<KeylineCard
			{...mergeProps(defaultAction, cell)}
			contentStyle="clickable"
			className={cx(cardStyle, className)}
			data-testid="saved-diagram-card"
		>
			<div className={rowStyle}>
				<p title={name} className={cx(cutStyle, nameStyle, nameColors[theme])}>
					{name}
				</p>
				<ItemActionMenu
					actions={actions}
					onAction={action => void dispatch(action === 'rename' ? renameDiagram(id) : deleteDiagram(id))}
				/>
			</div>
			<div className={rowStyle}>
				<Icon glyph="Database" role="presentation" className={iconStyle} />
				<span className={cutStyle} title={databases}>
					{databases}
				</span>
			</div>
			<div className={dateStyle}>Last&nbsp;modified: {useFormattedDate(Date.parse(updatedAt))}</div>
		</KeylineCard>
	);
}
