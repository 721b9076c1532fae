/*
 * Draws one tab of a workspace strip, with an icon, a title and a close button, and hands what the
 * user does to the callbacks of the strip. Handlers for selecting, for dragging and from the
 * caller are merged on one element, which also carries the context menu. The id of the content is
 * the root of the other ids and the key for sorting, so it has to be unique. Colours come as CSS
 * variables, from a theme around the tab or from the defaults for light and dark.
 */
import { useSortable } from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import { css, cx, fontFamilies, type GlyphName, palette, spacing, Tooltip, useMergeRefs } from '@gannet/kit/page';
import { type ComponentPropsWithoutRef, type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { mergeProps } from 'react-aria';
import { useContextMenuItems } from '../context-menu/context-menu';
import { GannetMark } from '../graphics/gannet-mark';
import { ServerIcon } from '../graphics/server-icon';
import { useDefaultAction } from '../interaction/use-default-action';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';
import { IconButton } from '../wrappers/links';
import { useTabTheme } from './tab-theme';

const { black, blue, gray, transparent, white } = palette;

/** What the strip tells each tab. */
export interface TabStripProps {
	/** Id of the element that shows the tab's content. */
	tabContentId: string;
	isSelected: boolean;
	/**
	 * The strip says so; the tab takes only its position from the sortable hook.
	 */
	isDragging: boolean;
	onSelect: () => void;
	onDuplicate: () => void;
	onClose: () => void;
	onCloseAllOthers: () => void;
	/** Where it belongs, when the title alone is also that of another tab. */
	origin?: string;
}

/**
 * The title may be any node here, onSelect takes no event, and style is left out because the tab
 * sets its own to move while tabs are dragged.
 */
export interface WorkspaceTabProps
	extends TabStripProps,
		Omit<ComponentPropsWithoutRef<'div'>, 'title' | 'style' | 'onSelect'> {
	connectionName?: string;
	/** The kind of workspace. */
	type: string;
	title: ReactNode;
	/** Lines of a label and a value. */
	tooltip?: readonly (readonly [label: string, value: string])[];
	/** What the tab shows is no longer there. */
	isNonExistent?: boolean;
	/**
	 * The two extra names have drawings of their own; the others are glyphs of the kit.
	 */
	iconGlyph: GlyphName | 'Logo' | 'Server';
}

/**
 * A theme replaces these as a whole and is not laid over them, so a variable that it leaves out
 * does not fall back to the value here.
 */
const defaultColors = {
	light: css({
		'--workspace-tab-background-color': gray.light3,
		'--workspace-tab-selected-background-color': white,
		'--workspace-tab-border-color': gray.light2,
		'--workspace-tab-top-border-color': transparent,
		'--workspace-tab-color': gray.base,
		'--workspace-tab-selected-color': gray.dark3,
		'&:focus-visible': { '--workspace-tab-selected-color': blue.base, '--workspace-tab-border-color': blue.base },
	}),
	dark: css({
		'--workspace-tab-background-color': gray.dark3,
		'--workspace-tab-selected-background-color': black,
		'--workspace-tab-border-color': gray.dark2,
		'--workspace-tab-top-border-color': transparent,
		'--workspace-tab-color': gray.base,
		'--workspace-tab-selected-color': white,
		'&:focus-visible': { '--workspace-tab-selected-color': blue.light1, '--workspace-tab-border-color': blue.light1 },
	}),
};

/**
 * The variable is resolved on the tab that uses the line, so one string serves light, dark and
 * themed tabs, and the border turns with the focus.
 */
const line = '1px solid var(--workspace-tab-border-color)';

/**
 * The first row of the grid is a stripe of 4 pixels, drawn by ::before across all columns; icon
 * and title stand in the second. A tab grows and shrinks with the strip, but only between 96 and
 * 192 pixels.
 */
const tabStyle = css({
	position: 'relative',
	boxSizing: 'border-box',
	display: 'grid',
	gridTemplate: '4px 1fr / min-content 1fr min-content',
	columnGap: spacing[200],
	alignItems: 'center',
	flex: '1 1 auto',
	minWidth: 96,
	maxWidth: 192,
	paddingBottom: spacing[100],
	borderRight: line,
	outline: 'none',
	'&::before': { content: '""', gridColumn: '1 / -1', alignSelf: 'stretch' },
	'&:focus-visible': { outline: line, outlineOffset: -1 },
	// The tooltip lets clicks through: it lies over the names of the sub-tabs.
	'& [popover]': { pointerEvents: 'none' },
});

/**
 * Only unselected tabs have a line at the bottom, so the selected one is open towards its content.
 */
const unselectedStyle = css({
	color: 'var(--workspace-tab-color)',
	backgroundColor: 'var(--workspace-tab-background-color)',
	borderBottom: line,
	'&::before': { backgroundColor: 'var(--workspace-tab-top-border-color)' },
	'&:hover': { cursor: 'pointer', zIndex: 1 },
});
const unselectedHoverStyles = {
	light: css({ '&:hover': { backgroundColor: gray.light3 } }),
	dark: css({ '&:hover': { backgroundColor: gray.dark3 } }),
};
/**
 * The defaults do not set the colour of this stripe, so it is seen only where a theme or an
 * element around the tab gives one.
 */
const selectedStyle = css({
	color: 'var(--workspace-tab-selected-color)',
	backgroundColor: 'var(--workspace-tab-selected-background-color)',
	cursor: 'default',
	'&::before': {
		backgroundColor: 'var(--workspace-tab-selected-top-border-color)',
		filter: 'brightness(0.85) saturate(2)',
	},
});
const nonExistentStyle = css({ color: gray.base });
/**
 * The hover rule repeats the values because the one of an unselected tab is more specific than
 * plain declarations, and would bring back the pointer cursor and a zIndex of 1 during a drag.
 */
const draggedStyle = css({ cursor: 'grabbing', zIndex: 2, '&:hover': { cursor: 'grabbing', zIndex: 2 } });

const iconStyle = css({ marginLeft: spacing[300], color: 'inherit' });
/**
 * A grid item is by default no narrower than its content. The minWidth of 0 lets a long title
 * shrink and be cut.
 */
const titleContainerStyle = css({ position: 'relative', minWidth: 0, marginRight: spacing[100] });
const titleStyle = css({
	fontFamily: fontFamilies.default,
	fontSize: 12,
	fontWeight: 'normal',
	lineHeight: '16px',
	color: 'inherit',
	whiteSpace: 'nowrap',
	overflow: 'hidden',
	textOverflow: 'ellipsis',
});
/** Of the title and its origin, one is only cut when it takes more than half of the room and the other needs it. */
const distinctTitleStyle = css({
	display: 'grid',
	gridTemplateColumns: 'repeat(2, minmax(0, max-content))',
	'& > *': { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'pre' },
});
/**
 * Placed absolutely, the button takes no column of the grid; the title gives way to it by the
 * rules below.
 */
const closeButtonStyle = css({ position: 'absolute', right: 4, bottom: 6 });
/** The close button shows where the pointer or the keyboard is, and the title makes room for its cross, but not for dots. */
const closeButtonRules = css({
	'&:not(:hover, :focus-visible, :focus-within:not(:focus)) > .workspace-tab-close-button': { display: 'none' },
	'&:is(:hover, :focus-visible, :focus-within:not(:focus)) > .workspace-tab-title-container': {
		width: 'calc(100% - 20px)',
		'& > *': { textOverflow: 'clip' },
	},
});

const tooltipStyle = css({ wordBreak: 'break-all' });

/** Id of the title, which names the tab and may name its content. */
export const getTabTitleId = (tabContentId: string) => `${tabContentId}-title`;

/**
 * Server and kit icons are mere decoration for screen readers, as the title already names the tab.
 * The test id ends with the glyph, for example workspace-tab-icon-Folder.
 */
function TabIcon({ glyph }: { glyph: WorkspaceTabProps['iconGlyph'] }) {
	const props = { className: iconStyle, 'data-testid': `workspace-tab-icon-${glyph}` };
	if (glyph === 'Logo') return <GannetMark {...props} />;
	if (glyph === 'Server') return <ServerIcon color="currentColor" role="presentation" aria-hidden {...props} />;
	return <Icon glyph={glyph} size="small" role="presentation" {...props} />;
}

export function WorkspaceTab({
	connectionName,
	type,
	title,
	tooltip,
	isNonExistent = false,
	iconGlyph,
	tabContentId,
	isSelected,
	isDragging,
	onSelect,
	onDuplicate,
	onClose,
	onCloseAllOthers,
	origin,
	className,
	...rest
}: WorkspaceTabProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const tabTheme = useTabTheme();
	// The id has to be the one by which the strip sorts this tab. While a tab is dragged,
	// transform moves it and its neighbours without a change to their order in the document.
	const { listeners, setNodeRef, transform, transition } = useSortable({ id: tabContentId });
	const defaultAction = useDefaultAction(onSelect);
	// Holds the latest callbacks for the menu items, which are made only once and would otherwise
	// call those of the first render.
	const actions = useRef({ onCloseAllOthers, onDuplicate });
	// Runs after every render, without dependencies, and before the browser paints, so a menu item
	// chosen later finds the current callbacks.
	useLayoutEffect(() => {
		actions.current = { onCloseAllOthers, onDuplicate };
	});
	// The items stay the same, else the drag and drop would lose the element at every render.
	const contextMenuRef = useContextMenuItems(
		() => [
			{ label: 'Close all other tabs', onAction: () => actions.current.onCloseAllOthers() },
			{ label: 'Duplicate', onAction: () => actions.current.onDuplicate() },
		],
		[],
	);

	// With mergeProps, handlers of the same event are chained, where spreading would keep only the
	// last. The attributes below come after the merged ones, so a caller cannot replace the role,
	// the id or the style. Only the selected tab is in the tab order.
	const tab = (
		<div
			{...mergeProps(defaultAction, listeners ?? {}, rest)}
			ref={useMergeRefs([setNodeRef, contextMenuRef])}
			role="tab"
			id={`${tabContentId}-tab`}
			aria-labelledby={getTabTitleId(tabContentId)}
			tabIndex={isSelected ? 0 : -1}
			aria-selected={isSelected}
			aria-controls={tabContentId}
			data-testid="workspace-tab-button"
			data-connection-name={connectionName}
			data-type={type}
			style={{ transform: CSS.Transform.toString(transform), transition }}
			className={cx(
				tabStyle,
				tabTheme ? css(tabTheme) : defaultColors[theme],
				isSelected ? selectedStyle : cx(unselectedStyle, unselectedHoverStyles[theme]),
				isNonExistent && nonExistentStyle,
				isDragging && draggedStyle,
				closeButtonRules,
				className,
			)}
		>
			<TabIcon glyph={iconGlyph} />
			<div className={cx('workspace-tab-title-container', titleContainerStyle)}>
				<div
					id={getTabTitleId(tabContentId)}
					className={cx('workspace-tab-title', titleStyle, origin && distinctTitleStyle)}
				>
					{origin ? <span>{title}</span> : title}
					{origin && <span> · {origin}</span>}
				</div>
			</div>
			<IconButton
				aria-label="Close Tab"
				data-testid="close-workspace-tab"
				className={cx('workspace-tab-close-button', closeButtonStyle)}
				onClick={(event: MouseEvent) => {
					// The button lies inside the tab, whose own handlers would otherwise get this
					// click, too.
					event.stopPropagation();
					onClose();
				}}
			>
				<Icon glyph="X" role="presentation" />
			</IconButton>
		</div>
	);
	// Labels serve as keys of the lines, so they must differ within one tooltip. An empty list
	// still counts as a tooltip.
	if (!tooltip) return tab;
	return (
		<Tooltip align="bottom" justify="start" trigger={tab}>
			<div data-testid="workspace-tab-tooltip" className={tooltipStyle}>
				{tooltip.map(([label, value]) => (
					<div key={label}>
						<b>{label}:</b> {value}
					</div>
				))}
			</div>
		</Tooltip>
	);
}
