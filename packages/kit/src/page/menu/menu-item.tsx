/*
 * Draws the rows and separators of a menu and registers the rows for the arrow keys. A row hands
 * its element and flags to MenuDescendantsContext; the menu passes over disabled entries and
 * focuses the element of the one it reaches. The highlight comes back through MenuStateContext and
 * is matched by id, so the id from the registration has to reach the drawn content too.
 * SubMenuContext supplies the depth that sets indentation and dividing lines.
 */
import {
	type ComponentPropsWithRef,
	cloneElement,
	type ReactElement,
	type ReactNode,
	type Ref,
	useContext,
	useMemo,
} from 'react';
import { useRegisteredDescendant } from '../descendants/descendants';
import { ignoreClick } from '../foundation/events';
import { definePolymorphic, type PolymorphicProps, useHrefAwareTag } from '../foundation/polymorph';
import { css, cx } from '../foundation/style-instance';
import { InputOption, InputOptionContent } from '../input-option/input-option';
import { fontWeightValues } from '../tokens/tokens';
import { MenuDescendantsContext, MenuStateContext, SubMenuContext } from './menu-context';
import { lineColors, menuLook, rowLook } from './menu-looks';

export interface MenuRowOwnProps {
	/** The item is the current choice. */
	active?: boolean;
	disabled?: boolean;
	description?: ReactNode;
	/** Shown left of the title. */
	glyph?: ReactNode;
	rightGlyph?: ReactNode;
	/**
	 * Just 'destructive' changes the look; 'default' draws the same as leaving it out.
	 */
	variant?: 'default' | 'destructive';
	/** Whether the row looks like the one that the arrow keys have reached. Without it that one does. */
	highlighted?: boolean;
}

export type MenuItemProps = PolymorphicProps<MenuRowOwnProps>;

export const entryStyle = css({ position: 'relative', width: '100%', padding: 0, listStyle: 'none' });

const rowStyle = css({ width: '100%', minHeight: 32 });
const titleStyle = css({ fontWeight: fontWeightValues.medium });
/**
 * A pseudo-element isn't drawn without content. Being absolute, the line needs a positioned
 * ancestor, which is why entries and separators are relative.
 */
const lineStyle = { content: '""', position: 'absolute', right: 0, height: 1 } as const;
/**
 * The transparent border keeps one pixel free at the top of a nested row, as high as the line
 * drawn there.
 */
const indentedStyle = css({ boxSizing: 'border-box', borderTop: '1px solid transparent' });

/** The row of an item and of a submenu's title. */
export const InternalMenuItemContent = definePolymorphic<MenuRowOwnProps & { id: string; index: number }>(
	(props, ref) => {
		const {
			id,
			index,
			as,
			active = false,
			disabled = false,
			description,
			glyph,
			rightGlyph,
			variant,
			highlighted: ownHighlighted,
			className,
			children,
			...others
		} = props;
		const menu = useContext(MenuStateContext);
		const { depth, hasIcon } = useContext(SubMenuContext);
		const { Component, rest } = useHrefAwareTag(as, others, 'button');
		// The comparison binds tighter than ??, so an explicit false also overrides the keyboard's
		// position.
		const highlighted = ownHighlighted ?? menu.highlight?.id === id;
		const look = menuLook(menu);
		// At depth 2 this gives 72 pixels below a title with a glyph and 24 below one without; at
		// depth 0 it is 0 either way. Text and dividing line share it, so they start at the same
		// place.
		const offset = depth * (hasIcon ? 36 : 12);
		// The order of the props matters: role, aria-current, target and type come before the
		// caller's props and can be replaced by them, while the data attributes, disabled and
		// highlighted come after and can't.
		return (
			<InputOption
				as={Component}
				ref={ref}
				role="menuitem"
				aria-selected={undefined}
				aria-current={active}
				{...(Component === 'a' && { target: '_self', rel: '' })}
				{...(Component === 'button' && { type: 'button' })}
				{...rest}
				data-id={id}
				data-index={index}
				data-depth={depth}
				disabled={disabled}
				highlighted={highlighted}
				darkMode={menu.darkMode}
				className={cx(
					rowStyle,
					rowLook(look, { active, highlighted, destructive: variant === 'destructive', disabled }),
					depth > 0 && css({ '&::after': { ...lineStyle, top: 0, left: offset, backgroundColor: lineColors[look] } }),
					className,
				)}
			>
				<InputOptionContent
					leftGlyph={glyph}
					rightGlyph={rightGlyph}
					description={description}
					preserveIconSpace={false}
					className={cx(depth > 0 && indentedStyle)}
					style={{ paddingLeft: offset }}
				>
					<div className={titleStyle}>{children}</div>
				</InputOptionContent>
			</InputOption>
		);
	},
	'InternalMenuItemContent',
);

/** Registers a row in its menu, which walks the enabled ones. */
export function useMenuRow(ref: Ref<HTMLElement>, active = false, disabled = false) {
	// Memoized so that a new object is reported when a flag changes, not on every render.
	const reported = useMemo(() => ({ active, disabled }), [active, disabled]);
	return useRegisteredDescendant(MenuDescendantsContext, ref, reported);
}

/** An action. It leaves the menu open: closing it is up to the owner. */
export const MenuItem = definePolymorphic<MenuRowOwnProps>(({ onClick, ...props }, forwardedRef) => {
	// Read without being taken out of props, because the content needs both flags as well.
	const { active, disabled } = props;
	const { id, index, ref } = useMenuRow(forwardedRef, active, disabled);
	// The list element has no role of its own, since the menuitem is the control inside it.
	// onClick follows the spread props so that a disabled row gets ignoreClick instead of the
	// caller's handler.
	return (
		<li role="none" id={id} className={entryStyle} data-testid="pal-menu-menu_item">
			<InternalMenuItemContent {...props} ref={ref} id={id} index={index} onClick={disabled ? ignoreClick : onClick} />
		</li>
	);
}, 'MenuItem');

interface FocusableMenuItemProps extends ComponentPropsWithRef<'li'> {
	/** The one control that the arrow keys reach, such as a text field. */
	children: ReactElement<{ ref?: Ref<HTMLElement> }>;
}

const focusableStyle = css({ padding: 4, cursor: 'unset', listStyle: 'none' });

export function FocusableMenuItem({ children, className, ...rest }: FocusableMenuItemProps) {
	// No flags are reported, so the arrow keys treat this row as enabled. The child's own ref is
	// passed in because cloneElement replaces it below; the child must therefore accept a ref to
	// an element that can take the focus.
	const { ref } = useRegisteredDescendant(MenuDescendantsContext, children.props.ref);
	return (
		// biome-ignore lint/a11y: the control inside takes the focus
		<li {...rest} role="menuitem" className={cx(focusableStyle, className)}>
			{cloneElement(children, { ref })}
		</li>
	);
}
FocusableMenuItem.displayName = 'FocusableMenuItem';

const separatorStyle = css({ position: 'relative', height: 16, listStyle: 'none' });

export function MenuSeparator({ className }: { className?: string }) {
	// A separator isn't registered, so the arrow keys pass it by.
	const look = menuLook(useContext(MenuStateContext));
	const line = css({ '&::before': { ...lineStyle, top: '50%', left: 0, backgroundColor: lineColors[look] } });
	// biome-ignore lint/a11y: a list holds only list elements
	return <li role="separator" className={cx(separatorStyle, line, className)} />;
}
MenuSeparator.displayName = 'MenuSeparator';
