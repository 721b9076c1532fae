import type { useSortable } from '@dnd-kit/sortable';
import { Body, css, cx, useFocusRing } from '@gannet/gannet-components/page';
import type { MouseEvent, ReactNode } from 'react';

export type Sortable = ReturnType<typeof useSortable>;

const controls = 'button, input, a, [role=combobox], [role=menu], [role=listbox]';

/** What makes an element move its card. What is done to a control in it, or to a menu of one, doesn't. */
export const getDragListeners = ({ listeners }: Sortable) => ({
	...listeners,
	onMouseDown(event: MouseEvent<HTMLElement>) {
		const target = event.target as Element;
		if (event.currentTarget.contains(target) && !target.closest(controls)) listeners?.onMouseDown?.(event);
	},
});

const handleStyle = css({
	flex: 'none',
	maxWidth: '100%',
	borderRadius: 4,
	outline: 'none',
	fontWeight: 'bold',
	cursor: 'grab',
});

/** What the keyboard moves the card by: it begins and ends with the space bar. */
export function DragHandle({ sortable, children }: { sortable: Sortable; children: ReactNode }) {
	const focusRing = useFocusRing();
	return (
		<Body
			as="span"
			{...sortable.attributes}
			{...focusRing}
			ref={sortable.setActivatorNodeRef}
			data-handle
			className={cx(focusRing.className, handleStyle)}
		>
			{children}
		</Body>
	);
}
