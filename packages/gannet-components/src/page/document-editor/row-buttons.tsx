/*
 * Draws the two small buttons of a document row: one opens a menu for adding a field or item, the
 * other either reverts the row or removes it. What they offer follows from the callbacks that the
 * caller passes; without a fitting one, a button isn't drawn. Clicks on the buttons are kept from
 * the elements around them. The only state is whether the add menu is open.
 */
import { css, Menu, MenuItem } from '@gannet/kit/page';
import { type MouseEvent, useState } from 'react';
import { Icon } from '../wrappers/icon';
import { lineHeight } from './row-layout';

const buttonStyle = css({
	display: 'block',
	margin: 0,
	padding: 0,
	border: 'none',
	background: 'none',
	font: 'inherit',
	color: 'inherit',
	cursor: 'pointer',
});
const addButtonStyle = css({
	width: lineHeight,
	height: lineHeight,
	marginLeft: 'auto',
	borderRadius: 2,
	boxShadow: 'inset 0 0 0 1px currentcolor',
	textAlign: 'center',
	userSelect: 'none',
});
const removeButtonStyle = css({ display: 'flex', alignItems: 'center', height: lineHeight });
const menuStyle = css({ width: 'fit-content', minWidth: 192 });
const menuItemStyle = css({ whiteSpace: 'nowrap' });

interface AddFieldButtonProps {
	/** The row's place: an item of a list, or a field. */
	isItem: boolean;
	/** The type of the row's own value. */
	type: string;
	keyName: string;
	/**
	 * Present when something can be put inside the row's own value. The wording follows `type`:
	 * 'Array' gives an item, anything else a field.
	 */
	onAddFieldToElement?: () => void;
	/**
	 * The wording follows `isItem` instead: for a list `tags` in a record, the menu reads "Add
	 * item to tags" and "Add field after tags".
	 */
	onAddFieldAfterElement?: () => void;
}

/** Offers to add something inside the row's record or list, and after the row. */
export function AddFieldButton({
	isItem,
	type,
	keyName,
	onAddFieldToElement,
	onAddFieldAfterElement,
}: AddFieldButtonProps) {
	const [isOpen, setIsOpen] = useState(false);
	const closeBefore = (add: () => void) => () => {
		setIsOpen(false);
		add();
	};
	// Stands after `useState`, because React needs the same hooks at each drawing, even when
	// nothing is shown.
	if (!onAddFieldToElement && !onAddFieldAfterElement) return null;
	return (
		<Menu
			open={isOpen}
			setOpen={setIsOpen}
			justify="start"
			className={menuStyle}
			trigger={
				<button
					type="button"
					title="Add field"
					data-testid="ferrule-document-add-element"
					className={`${buttonStyle} ${addButtonStyle}`}
					onClick={(event: MouseEvent) => event.stopPropagation()}
				>
					+
				</button>
			}
		>
			{onAddFieldToElement && (
				<MenuItem
					data-testid="ferrule-document-add-child"
					glyph={<Icon glyph="Relationship" />}
					className={menuItemStyle}
					onClick={closeBefore(onAddFieldToElement)}
				>
					Add {type === 'Array' ? 'item' : 'field'} to <b>{keyName}</b>
				</MenuItem>
			)}
			{onAddFieldAfterElement && (
				<MenuItem
					data-testid="ferrule-document-add-sibling"
					glyph={<Icon glyph="PlusWithCircle" />}
					className={menuItemStyle}
					onClick={closeBefore(onAddFieldAfterElement)}
				>
					Add {isItem ? 'item' : 'field'} after <b>{keyName}</b>
				</MenuItem>
			)}
		</Menu>
	);
}

/** Takes the changes of a row back, or the row away when it has none. */
export function RevertOrRemoveButton({ onRevert, onRemove }: { onRevert?: () => void; onRemove?: () => void }) {
	// Reverting comes first: with both callbacks, removal is offered only once `onRevert` is gone.
	// Label, test id and icon follow the same choice.
	const onClick = onRevert ?? onRemove;
	if (!onClick) return null;
	const label = onRevert ? 'Revert changes' : 'Remove field';
	return (
		<button
			type="button"
			title={label}
			aria-label={label}
			data-testid={onRevert ? 'ferrule-document-revert' : 'ferrule-document-remove'}
			className={`${buttonStyle} ${removeButtonStyle}`}
			onClick={event => {
				event.stopPropagation();
				onClick();
			}}
		>
			<Icon glyph={onRevert ? 'Undo' : 'Trash'} size="xsmall" role="presentation" />
		</button>
	);
}
