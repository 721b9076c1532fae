/*
 * Draws a text button whose menu offers actions, one of which can be marked as the current choice.
 * Whether the menu is open is kept here; choosing an item closes it and then reports the action to
 * the caller.
 */
import { css, cx, Menu, type MenuProps } from '@gannet/kit/page';
import { type ComponentProps, useState } from 'react';
import { toolbarContainerName } from '../workspace-container/toolbar-container';
import { Icon } from '../wrappers/icon';
import { Button } from '../wrappers/links';
import type { ActionSize, ItemAction, ItemSeparator } from './actions';
import { ActionMenuItems } from './item-action-menu';

interface DropdownMenuButtonProps<Action extends string> {
	actions: readonly (Pick<ItemAction<Action>, 'action' | 'label' | 'icon'> | ItemSeparator)[];
	/**
	 * Called after the menu was told to close, with the `action` of the chosen entry.
	 */
	onAction: (action: Action) => void;
	isVisible?: boolean;
	renderMode?: MenuProps['renderMode'];
	/** The current choice. */
	activeAction?: Action;
	buttonText: string;
	/**
	 * Spread last on the button, so these win over the title and click handler set here. An
	 * `onClick` of the caller has to stop the event itself if rows around must not hear of it.
	 */
	buttonProps?: ComponentProps<typeof Button>;
	iconSize?: ActionSize;
	/** Leaves only the caret while the toolbar around is narrower than `narrowBreakpoint`. */
	hideOnNarrow?: boolean;
	narrowBreakpoint?: string;
	'data-testid'?: string;
}

/** A button with a text and a menu of actions. */
export function DropdownMenuButton<Action extends string>({
	actions,
	onAction,
	isVisible = true,
	renderMode,
	activeAction,
	buttonText,
	buttonProps,
	iconSize,
	hideOnNarrow = true,
	narrowBreakpoint = '900px',
	'data-testid': testId,
}: DropdownMenuButtonProps<Action>) {
	const [isOpen, setIsOpen] = useState(false);
	// An open menu stays even if the button is meant to hide or the list becomes empty meanwhile;
	// both take effect once it closes.
	if (!isOpen && !(isVisible && actions.length > 0)) return null;
	// Measured on the named container, not on the window: at the default of 900px a toolbar 500px
	// wide hides the text. With no such container around, the rule does not match and the text
	// stays.
	const narrowStyle = css({
		[`@container ${toolbarContainerName} (width < ${narrowBreakpoint})`]: { display: 'none' },
	});
	return (
		<Menu
			open={isOpen}
			setOpen={setIsOpen}
			justify="start"
			renderMode={renderMode}
			maxHeight={Number.POSITIVE_INFINITY}
			trigger={
				<Button
					rightGlyph={<Icon glyph="CaretDown" />}
					title={buttonText}
					data-testid={testId && `${testId}-show-actions`}
					onClick={event => event.stopPropagation()}
					{...buttonProps}
				>
					{buttonText && <span className={cx(hideOnNarrow && narrowStyle)}>{buttonText}</span>}
				</Button>
			}
		>
			<ActionMenuItems
				actions={actions}
				onAction={onAction}
				closeMenu={() => setIsOpen(false)}
				activeAction={activeAction}
				iconSize={iconSize}
				testId={testId}
			/>
		</Menu>
	);
}
