/*
 * Draws a horizontal strip of tabs with a button for a new one, and turns clicks, keys, shortcuts
 * and drags into callbacks that mostly carry a tab's index. Nothing moves or closes here: the
 * owner answers a callback with new tabs or a new selectedTabIndex, and the next render shows
 * them. After such a change an effect brings the selected tab into view and, if the strip had the
 * focus, focuses it. The id of the dragged tab is the only tab data held as state here.
 */
import {
	type Announcements,
	closestCenter,
	DndContext,
	type DragEndEvent,
	type Modifier,
	MouseSensor,
	TouchSensor,
	useSensor,
	useSensors,
} from '@dnd-kit/core';
import { horizontalListSortingStrategy, SortableContext } from '@dnd-kit/sortable';
import { css, cx, palette, spacing } from '@gannet/kit/page';
import { transparentize } from 'polished';
import { Fragment, type KeyboardEvent, type ReactElement, useEffect, useRef, useState } from 'react';
import { useHotkeys } from '../hotkeys/use-hotkeys';
import { isDialogOpen } from '../interaction/is-dialog-open';
import { useFocusOnChange } from '../interaction/use-focus-in-place';
import { FocusState, useFocusState } from '../interaction/use-focus-state';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';
import { IconButton } from '../wrappers/links';
import type { TabStripProps } from './workspace-tab';

const { gray } = palette;

interface WorkspaceTabDescriptor {
	/** Stays the same while the tab is open. */
	id: string;
	/**
	 * The element must carry role=tab, and aria-selected=true when selected, because the strip
	 * finds the selected tab by these attributes.
	 */
	renderTab: (props: TabStripProps) => ReactElement;
}

interface WorkspaceTabsProps {
	'aria-label': string;
	tabs: readonly WorkspaceTabDescriptor[];
	/**
	 * An index without a tab, as in an empty list, selects nothing.
	 */
	selectedTabIndex: number;
	onSelectTab: (index: number) => void;
	onSelectNextTab: () => void;
	onSelectPrevTab: () => void;
	onCreateNewTab: () => void;
	onDuplicateTab: (index: number) => void;
	onCloseTab: (index: number) => void;
	onCloseAllOtherTabs: (index: number) => void;
	/**
	 * Both are positions in the list as it was before the move.
	 */
	onMoveTab: (from: number, to: number) => void;
}

const barStyle = css({
	display: 'flex',
	flexShrink: 0,
	// With a scroll bar the tabs are as much lower as it is high.
	height: 40,
	overflow: 'auto hidden',
	scrollPaddingRight: 36, // the button's width
	'&::-webkit-scrollbar': { height: 4 },
	'&::-webkit-scrollbar-thumb': { backgroundColor: transparentize(0.35, gray.base) },
});
const barColors = {
	light: css({ backgroundColor: gray.light3, boxShadow: `inset 0 -1px 0 ${gray.light2}` }),
	dark: css({ backgroundColor: gray.dark3, boxShadow: `inset 0 -1px 0 ${gray.dark2}` }),
};
const listStyle = css({ display: 'flex', outline: 'none' });
const newTabStyle = css({
	// The button stays in sight however many tabs there are.
	position: 'sticky',
	right: 0,
	zIndex: 1,
	display: 'flex',
	alignItems: 'center',
	'& > button': { margin: spacing[100] },
});

// Only pointers drag, and the library would read out the tabs' ids.
const sayNothing = () => undefined;
const announcements: Announcements = {
	onDragStart: sayNothing,
	onDragOver: sayNothing,
	onDragEnd: sayNothing,
	onDragCancel: sayNothing,
};

/**
 * Tabs move sideways only: a pointer that goes 30 right and 12 down shifts the tab by 30 and 0.
 */
const alongTheStrip: Modifier = ({ transform }) => ({ ...transform, y: 0 });

/** The strip of open tabs. It only tells what the user asks for: the tabs and their order are its owner's. */
export function WorkspaceTabs({
	'aria-label': ariaLabel,
	tabs,
	selectedTabIndex,
	onSelectTab,
	onSelectNextTab,
	onSelectPrevTab,
	onCreateNewTab,
	onDuplicateTab,
	onCloseTab,
	onCloseAllOtherTabs,
	onMoveTab,
}: WorkspaceTabsProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const list = useRef<HTMLDivElement>(null);
	const [focusHandlers, focusState] = useFocusState();
	const hasFocus = focusState !== FocusState.NoFocus;
	// Needed beside the index: when the tab at index 1 of 3 is closed and the index stays 1, only
	// the id shows that another tab is selected now.
	const selectedId = tabs[selectedTabIndex]?.id;
	// The tab gets the focus back: one that is moved loses it, like one that is closed.
	useEffect(() => {
		const tab = list.current?.querySelector<HTMLElement>('[role=tab][aria-selected=true]');
		tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
		// Without the condition, switching tabs by shortcut while typing elsewhere would pull the
		// focus into the strip.
		if (hasFocus) tab?.focus();
	}, [hasFocus, selectedTabIndex, selectedId]);
	const newTabButton = useRef<HTMLButtonElement>(null);
	// The button gets the focus that the last tab took along.
	useFocusOnChange(tabs.length, () => !tabs.length && newTabButton.current?.focus());

	// The event is stopped even while a dialog is open; only the action is left out then.
	const shortcut = (act: () => void) => (event: Event) => {
		event.preventDefault();
		event.stopPropagation();
		if (!isDialogOpen()) act();
	};
	useHotkeys('ctrl + tab', shortcut(onSelectNextTab), { whileTyping: true });
	useHotkeys('ctrl + shift + tab', shortcut(onSelectPrevTab), { whileTyping: true });
	useHotkeys('mod + shift + ]', shortcut(onSelectNextTab), { whileTyping: true });
	useHotkeys('mod + shift + [', shortcut(onSelectPrevTab), { whileTyping: true });
	useHotkeys(
		'mod + w',
		shortcut(() => onCloseTab(selectedTabIndex)),
		{ whileTyping: true },
	);
	useHotkeys('mod + t', shortcut(onCreateNewTab), { whileTyping: true });

	function handleKey(event: KeyboardEvent) {
		// There is no wrapping round: with three tabs, ArrowRight on index 2 gives 3, where no tab
		// is, so the selection stays. ArrowLeft on 0 gives -1 and ends the same way.
		const targets: Record<string, number> = {
			ArrowLeft: selectedTabIndex - 1,
			ArrowRight: selectedTabIndex + 1,
			Home: 0,
			End: tabs.length - 1,
		};
		const target = targets[event.key];
		// Other keys pass on untouched to the handlers further up.
		if (target === undefined) return;
		event.stopPropagation();
		if (event.key === 'Home' || event.key === 'End') event.preventDefault();
		if (target !== selectedTabIndex && tabs[target]) onSelectTab(target);
	}

	const [draggedId, setDraggedId] = useState<string>();
	// A mouse has to travel 10 pixels before a drag begins, so a plain click still selects. A
	// finger has to rest for 250 ms within 5 pixels, which leaves a quick swipe for scrolling.
	const sensors = useSensors(
		useSensor(MouseSensor, { activationConstraint: { distance: 10 } }),
		useSensor(TouchSensor, { activationConstraint: { delay: 250, tolerance: 5 } }),
	);
	// Dropping the first of three tabs on the last calls onMoveTab(0, 2). A drop on nothing or on
	// the tab itself moves nothing, but still ends the dragged look.
	function drop({ active, over }: DragEndEvent) {
		setDraggedId(undefined);
		const indexOf = (id: unknown) => tabs.findIndex(tab => tab.id === id);
		if (over && over.id !== active.id) onMoveTab(indexOf(active.id), indexOf(over.id));
	}

	return (
		<div className={cx(barStyle, barColors[theme])}>
			<DndContext
				accessibility={{ announcements }}
				sensors={sensors}
				collisionDetection={closestCenter}
				modifiers={[alongTheStrip]}
				autoScroll={false}
				onDragStart={({ active }) => setDraggedId(String(active.id))}
				onDragEnd={drop}
				onDragCancel={() => setDraggedId(undefined)}
			>
				<SortableContext items={tabs as WorkspaceTabDescriptor[]} strategy={horizontalListSortingStrategy}>
					<div
						ref={list}
						role="tablist"
						aria-label={ariaLabel}
						aria-orientation="horizontal"
						className={listStyle}
						{...focusHandlers}
						onKeyDown={handleKey}
					>
						{tabs.map(({ id, renderTab }, index) => (
							<Fragment key={id}>
								{renderTab({
									tabContentId: id,
									isSelected: index === selectedTabIndex,
									isDragging: id === draggedId,
									// These close over the index of this render, so they fit the
									// list as it is shown now.
									onSelect: () => onSelectTab(index),
									onDuplicate: () => onDuplicateTab(index),
									onClose: () => onCloseTab(index),
									onCloseAllOthers: () => onCloseAllOtherTabs(index),
								})}
							</Fragment>
						))}
					</div>
				</SortableContext>
			</DndContext>
			<div className={cx(newTabStyle, barColors[theme])}>
				<IconButton ref={newTabButton} aria-label="Create new tab" onClick={onCreateNewTab}>
					<Icon glyph="Plus" />
				</IconButton>
			</div>
		</div>
	);
}
