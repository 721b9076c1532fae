/*
 * Shows the grid with ten thousand cells under a header, and with none. The wrappers have fixed
 * heights because the grid fills its parent and draws only the rows near the view.
 */
import { Body } from '@gannet/kit/page';
import { useFocusRing } from '../interaction/focus-ring';
import { VirtualGrid, type VirtualGridCellProps } from './virtual-grid';

/**
 * `rest` holds the role, the tab index and the item index by which the keys find a cell, so it
 * belongs on the outermost element.
 */
function Cell({ index, className, ...rest }: VirtualGridCellProps) {
	const ring = useFocusRing({ hover: true });
	return (
		<div {...rest} className={`${className} ${ring.className}`}>
			<Body style={{ padding: 12 }}>Database {index + 1}</Body>
		</div>
	);
}

export default {
	'Ten thousand cells': () => (
		<div style={{ height: 200 }}>
			<VirtualGrid
				itemMinWidth={180}
				itemHeight={50}
				itemsCount={10_000}
				renderItem={Cell}
				headerHeight={36}
				renderHeader={() => <Body weight="bold">Databases</Body>}
			/>
		</div>
	),
	'No cells': () => (
		<div style={{ height: 60 }}>
			<VirtualGrid
				itemMinWidth={180}
				itemHeight={50}
				itemsCount={0}
				renderItem={Cell}
				renderEmptyList={() => <Body>There are no databases</Body>}
			/>
		</div>
	),
};
