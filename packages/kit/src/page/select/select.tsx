/*
 * Joins a button and a popover list into a form field and holds what they share: whether the list
 * is open and the index of the focused row. Children are read into options, the selection is
 * worked out from them, and both parts are drawn from that. Clicks and keys lead to `choose`,
 * which keeps the option, tells `onChange` and closes. The focus really moves between the button
 * and the rows, so the index follows the document's focus and the other way round, and the list
 * closes once the focus lands outside both.
 */
import {
	type ComponentType,
	type FocusEvent,
	type KeyboardEvent,
	type MouseEvent,
	type ReactNode,
	type Ref,
	type SyntheticEvent,
	useEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import type { ButtonProps } from '../button/button';
import { fieldTextSize } from '../form-field/field-text-size';
import { FormFieldState } from '../form-field/form-field-context';
import { FormFieldFeedback } from '../form-field/form-field-feedback';
import { keyNames } from '../foundation/events';
import { useDomListener } from '../foundation/listener-hooks';
import { PopoverPropsProvider, type PopoverTransitions } from '../foundation/popover-context';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { type OwnPopoverSettings, splitPopoverSettings } from '../popover/own-settings';
import { Popover } from '../popover/popover';
import { type ControlSize, controlSizes } from '../tokens/tokens';
import { Description, Label } from '../typography/typography';
import { ListMenu } from './list-menu';
import { MenuButton } from './menu-button';
import { descriptionStyle, labelStyle, rootStyle, textsStyle } from './select-looks';
import { readOptions, type SelectOption } from './select-options';
import { step, useSelection } from './selection';

export { Option, OptionGroup, type OptionGroupProps, type OptionProps } from './select-options';

export const SelectSize = controlSizes;
export type SelectSize = ControlSize;

export interface SelectProps
	extends OwnPopoverSettings,
		PopoverTransitions,
		Omit<ButtonProps, 'onChange' | 'value' | 'defaultValue' | 'size' | 'label' | 'as' | 'ref'> {
	ref?: Ref<HTMLDivElement>;
	/** `Option` and `OptionGroup` elements. */
	children?: ReactNode;
	label?: ReactNode;
	description?: ReactNode;
	/** The chosen option's value. Without it the select keeps its own. */
	value?: string;
	defaultValue?: string;
	/**
	 * Gets an empty string for deselection. It is called for a choice even if that option is
	 * chosen already.
	 */
	onChange?: (value: string, event: SyntheticEvent) => void;
	/** Says that a value without `onChange` is meant. */
	readOnly?: boolean;
	/** Puts the placeholder into the list, as a choice. */
	allowDeselect?: boolean;
	size?: SelectSize;
	state?: FormFieldState;
	errorMessage?: ReactNode;
	successMessage?: ReactNode;
	/** What the list is as wide as. */
	dropdownWidthBasis?: 'trigger' | 'option';
	baseFontSize?: 13 | 16;
	'data-palid'?: string;
	__INTERNAL__menuButtonSlot__?: ComponentType<ButtonProps>;
	__INTERNAL__menuButtonSlotProps__?: ButtonProps;
}

/** A button that shows one choice and opens a list of all. */
export function Select(props: SelectProps) {
	const [popoverSettings, ownProps] = splitPopoverSettings(props);
	// What isn't named here goes to the button; `className` and `ref` go to the element around it.
	const {
		children,
		label,
		description,
		'aria-label': ariaLabel,
		'aria-labelledby': ariaLabelledBy,
		placeholder = 'Select',
		value,
		defaultValue,
		onChange,
		readOnly,
		allowDeselect = true,
		size = SelectSize.Default,
		disabled = false,
		state = FormFieldState.None,
		errorMessage,
		successMessage,
		dropdownWidthBasis = 'trigger',
		baseFontSize = 13,
		darkMode: ownDarkMode,
		onEnter,
		onEntering,
		onEntered,
		onExit,
		onExiting,
		onExited,
		id: ownId,
		'data-palid': palId = 'pal-select',
		className,
		ref,
		__INTERNAL__menuButtonSlot__: buttonSlot,
		__INTERNAL__menuButtonSlotProps__: slotProps,
		...rest
	} = ownProps;
	const { darkMode } = useDarkModeTheme(ownDarkMode);
	// The stem for the ids of label, description, text and list. The button has an id of its own,
	// to which the label points.
	const id = useGeneratedId({ prefix: 'select', id: ownId });
	const buttonId = useGeneratedId({ prefix: 'select' });
	const button = useRef<HTMLElement>(null);
	const list = useRef<HTMLUListElement>(null);

	// While the children stay the same, so do the option objects. The list compares them by
	// identity, and its memoised rows rely on it to skip drawing when the focus moves.
	const { entries, options } = useMemo(() => readOptions(children), [children]);
	const deselection = useMemo<SelectOption | undefined>(
		() => (allowDeselect ? { props: { children: placeholder }, value: '', disabled: false, index: 0 } : undefined),
		[allowDeselect, placeholder],
	);
	const rows = deselection ? [deselection, ...options] : options;
	const { selected, keep } = useSelection(options, value, defaultValue);
	const [open, setOpen] = useState(false);
	// An index rather than an option, because new children bring new option objects. If no row has
	// the index any more, `focused` is undefined.
	const [focusedIndex, setFocusedIndex] = useState<number>();
	const focused = rows.find(row => row.index === focusedIndex);

	if (!label && !ariaLabel && !ariaLabelledBy) {
		console.error('For screen-reader accessibility, label, aria-label, or aria-labelledby must be provided to Select.');
	}
	useEffect(() => {
		if (value === undefined || onChange || readOnly) return;
		console.warn(
			'You provided a `value` prop to a form field without an `onChange` handler. This will render a read-only field. If the field should be mutable use `defaultValue`. Otherwise, set either `onChange` or `readOnly`.',
		);
	}, [value, onChange, readOnly]);

	// Without an option the selector asks for the index "undefined", which no row has, so nothing
	// is found.
	const rowOf = (option: SelectOption | undefined) =>
		list.current?.querySelector<HTMLElement>(`[data-index="${option?.index}"]`);
	// A click can land on anything inside a row, so the search climbs to the element with the
	// index. A group's label or the list's padding gives undefined.
	const optionAt = (target: EventTarget) => {
		const row = (target as Element).closest<HTMLElement>('[data-index]');
		return row ? rows.find(option => option.index === Number(row.dataset.index)) : undefined;
	};

	// Leaves the focus where it is, for when it has gone elsewhere; `close` brings it back to the
	// button.
	const hide = () => {
		setOpen(false);
		setFocusedIndex(undefined);
	};
	const close = () => {
		hide();
		button.current?.focus();
	};
	// The event is stopped even for a disabled option, so a click on one changes nothing and the
	// list stays open. Preventing the default matters for keys: Enter with the focus still on the
	// button would otherwise click it as well.
	const choose = (option: SelectOption, event: SyntheticEvent) => {
		event.preventDefault();
		event.stopPropagation();
		if (disabled || option.disabled) return;
		keep(option === deselection ? undefined : option);
		onChange?.(option.value, event);
		close();
	};

	const clickButton = () => {
		if (open) return close();
		setOpen(true);
		// Not every browser focuses a button on click, and keys count just from the button and the
		// list.
		button.current?.focus();
	};
	const clickList = (event: MouseEvent) => {
		const option = optionAt(event.target);
		if (option) return choose(option, event);
		// A click beside the rows keeps the list open and puts the focus on it, so the arrows go
		// on working.
		event.stopPropagation();
		list.current?.focus();
	};
	// Takes over a focus that didn't come from the arrows, so the next arrow starts from that row.
	const focusRow = (event: FocusEvent) => {
		const option = optionAt(event.target);
		if (option && !option.disabled && !disabled) setFocusedIndex(option.index);
	};

	const moveFocus = (isForward: boolean) => {
		setOpen(true);
		setFocusedIndex(step(rows, focused, isForward)?.index);
	};
	// React passes events along the component tree, so keys pressed in the popover arrive here
	// wherever it is mounted.
	const pressKey = (event: KeyboardEvent) => {
		const isOnButton = button.current?.contains(event.target as Node);
		if (disabled || event.ctrlKey || event.shiftKey || event.altKey) return;
		if (!isOnButton && !list.current?.contains(event.target as Node)) return;
		switch (event.key) {
			case keyNames.ArrowDown:
			case keyNames.ArrowUp:
				event.preventDefault();
				moveFocus(event.key === keyNames.ArrowDown);
				break;
			case keyNames.Enter:
			case keyNames.Space:
				// On the button the default stays, as the browser turns the key into the click
				// that opens the list. In the list, Space would scroll.
				if (open && !isOnButton) event.preventDefault();
				if (focused) choose(focused, event);
				break;
			case keyNames.Tab:
			case keyNames.Escape:
				if (!open) return;
				// What lies around the select stays open.
				if (event.key === keyNames.Escape) event.stopPropagation();
				// Tab keeps its default: the focus goes back to the button first, and the browser
				// moves on from there.
				close();
		}
	};
	// A press on the button doesn't count as outside: it would close the list here, and the click
	// that follows would open it again.
	const hideFromOutside = ({ target }: Event) => {
		if (!button.current?.contains(target as Node) && !list.current?.contains(target as Node)) hide();
	};
	useDomListener('mousedown', hideFromOutside, { enabled: open });
	// The list closes whatever has moved the focus: its keys wouldn't reach it any more.
	useDomListener('focusin', hideFromOutside, { enabled: open });

	// Rows take the focus one after the other; while the list isn't shown yet, they can't.
	const followFocus = () => rowOf(focused)?.focus();
	// Covers moves in an open list. When an arrow has just opened it, the row may not be there
	// yet, and `showPosition` focuses it on entering.
	useEffect(() => {
		if (focused) followFocus();
	}, [focusedIndex]);
	const showPosition = () => {
		if (focused) return followFocus();
		const row = rowOf(selected);
		if (!row || !list.current) return;
		// Centres the chosen row: at 1600, with a height of 36 in a list of 272, it scrolls to
		// 1600 - 118 = 1482. For the first rows the result is negative, which the browser takes as
		// 0.
		list.current.scrollTop = row.offsetTop + (row.offsetHeight - list.current.clientHeight) / 2;
	};

	const labelId = ariaLabelledBy ?? `${id}-label`;
	const descriptionId = `${id}-description`;
	const textId = `${id}-text`;
	const listId = `${id}-menu`;
	// `aria-labelledby` beats `aria-label`, so a button named by the latter lists its own id
	// there, and its `aria-label` still counts.
	const ownLabel = label || ariaLabelledBy ? undefined : ariaLabel;
	const textSize = fieldTextSize(size, baseFontSize);
	return (
		<PalisadeProvider darkMode={darkMode}>
			{/* biome-ignore lint/a11y: the keys come from the button and the list */}
			<div ref={ref} data-palid={palId} className={cx(rootStyle, className)} onKeyDown={pressKey}>
				{(label || description) && (
					<div className={textsStyle}>
						{label && (
							<Label htmlFor={buttonId} id={labelId} disabled={disabled} className={cx(textSize, labelStyle)}>
								{label}
							</Label>
						)}
						{description && (
							<Description id={descriptionId} disabled={disabled} className={cx(textSize, descriptionStyle)}>
								{description}
							</Description>
						)}
					</div>
				)}
				<MenuButton
					{...rest}
					ref={button}
					id={buttonId}
					value={selected?.value ?? ''}
					aria-label={ownLabel}
					// Named by the label and what it shows: people who speak to the computer say what they see.
					aria-labelledby={`${ownLabel ? buttonId : labelId} ${textId}`}
					aria-controls={listId}
					aria-expanded={open}
					aria-describedby={description ? descriptionId : undefined}
					aria-invalid={state === FormFieldState.Error}
					baseFontSize={baseFontSize}
					size={size}
					disabled={disabled}
					state={state}
					text={selected?.props.children}
					placeholder={placeholder}
					textId={textId}
					buttonSlot={buttonSlot}
					slotProps={slotProps}
					onClick={clickButton}
				/>
				<PopoverPropsProvider {...popoverSettings}>
					<Popover
						active={open && !disabled}
						align="bottom"
						justify="start"
						spacing={6}
						refEl={button}
						onEnter={onEnter}
						onEntering={() => {
							showPosition();
							onEntering?.();
						}}
						onEntered={onEntered}
						onExit={onExit}
						onExiting={onExiting}
						onExited={onExited}
					>
						<ListMenu
							aria-label={ownLabel}
							aria-labelledby={ownLabel ? undefined : labelId}
							ref={list}
							id={listId}
							entries={entries}
							deselection={deselection}
							selected={selected}
							focused={focused}
							hasGlyphs={options.some(option => option.props.glyph)}
							button={button}
							size={size}
							widthBasis={dropdownWidthBasis}
							onClick={clickList}
							onFocus={focusRow}
						/>
					</Popover>
				</PopoverPropsProvider>
				<FormFieldFeedback
					disabled={disabled}
					errorMessage={errorMessage}
					successMessage={successMessage}
					size={size}
					state={state}
					hideFeedback={open}
				/>
			</div>
		</PalisadeProvider>
	);
}
Select.displayName = 'Select';
