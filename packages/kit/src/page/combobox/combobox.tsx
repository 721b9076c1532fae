/*
 * Draws a field with label, chips, input and clear button, together with its menu. What is chosen,
 * typed, highlighted and open comes from `usePicker`, and `useFieldFocus` moves the focus between
 * the parts of the field. The component turns clicks, edits, keys and focus changes into calls on
 * these two and tells the owner through callbacks. Handlers that may lose the focused element, or
 * let the owner move the focus, place it first and change the selection afterwards. Settings that
 * the parts share go down through a memoized context.
 */
import {
	type ChangeEvent,
	type ComponentPropsWithRef,
	type FocusEvent,
	type MouseEvent,
	type ReactNode,
	type RefObject,
	useLayoutEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import type { ChipTruncationLocation } from '../chip/chip';
import { FormFieldState } from '../form-field/form-field-context';
import { FormFieldFeedback } from '../form-field/form-field-feedback';
import { useBackdropClick } from '../foundation/listener-hooks';
import { PopoverPropsProvider } from '../foundation/popover-context';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { useDynamicRefs, useMergeRefs } from '../foundation/ref-hooks';
import { cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { type OwnPopoverSettings, splitPopoverSettings } from '../popover/own-settings';
import { textsStyle } from '../select/select-looks';
import { type ControlSize, controlSizes } from '../tokens/tokens';
import { Description, Label } from '../typography/typography';
import { ComboboxChip } from './combobox-chip';
import { ComboboxContext, ComboboxOverflow, ComboboxSearchState } from './combobox-context';
import { ComboboxMenu } from './combobox-menu';
import type { OptionRecord } from './combobox-options';
import { useFieldFocus } from './field-focus';
import { pressKey } from './field-keys';
import {
	animatedInputStyle,
	boxPadding,
	boxStyle,
	chipArea,
	chipListStyle,
	clearButtonStyle,
	endStyles,
	inputAfterChipsStyle,
	inputSizes,
	inputStyle,
	largeTextStyle,
	looks,
	rootSizes,
	rootStyle,
	widthOfText,
} from './looks';
import { usePicker } from './picker';
import { drawEntries } from './rendered-option';
import type { MultipleSelection, SingleSelection } from './selection';

export const ComboboxSize = controlSizes;
export type ComboboxSize = ControlSize;

/**
 * The `onChange` of a div is left out because the selection types bring their own, which gets
 * values instead of an event.
 */
interface CommonProps extends OwnPopoverSettings, Omit<ComponentPropsWithRef<'div'>, 'onChange'> {
	/** `ComboboxOption` and `ComboboxGroup` elements. */
	children?: ReactNode;
	label?: ReactNode;
	description?: ReactNode;
	placeholder?: string;
	disabled?: boolean;
	size?: ComboboxSize;
	darkMode?: boolean;
	state?: FormFieldState;
	errorMessage?: ReactNode;
	successMessage?: ReactNode;
	searchState?: ComboboxSearchState;
	searchEmptyMessage?: ReactNode;
	searchErrorMessage?: ReactNode;
	searchLoadingMessage?: ReactNode;
	/** When there are any, these values are shown and the typed text filters nothing. */
	filteredOptions?: string[];
	/**
	 * Gets the text after each edit, and an empty one from the clear button. Text that changes
	 * because an option was chosen isn't reported.
	 */
	onFilter?: (text: string) => void;
	clearable?: boolean;
	onClear?: (event: MouseEvent) => void;
	overflow?: ComboboxOverflow;
	inputValue?: string;
	onInputChange?: (event: ChangeEvent<HTMLInputElement>) => void;
	/** Gets the text that a click elsewhere takes away, because it doesn't name an option. */
	onTextLeft?: (text: string) => void;
	chipTruncationLocation?: ChipTruncationLocation;
	chipCharacterLimit?: number;
}

export type ComboboxProps = CommonProps & (SingleSelection | MultipleSelection);

/** A field that finds one or several of many options. */
export function Combobox(props: ComboboxProps) {
	const [popoverSettings, ownProps] = splitPopoverSettings(props);
	const {
		children,
		label,
		description,
		placeholder = 'Select',
		'aria-label': ariaLabel,
		'aria-labelledby': ariaLabelledBy,
		disabled = false,
		size = ComboboxSize.Default,
		darkMode: ownDarkMode,
		state = FormFieldState.None,
		errorMessage,
		successMessage,
		searchState = ComboboxSearchState.Unset,
		searchEmptyMessage = 'No results found',
		searchErrorMessage = 'Could not get results!',
		searchLoadingMessage = 'Loading results...',
		filteredOptions,
		onFilter,
		clearable = true,
		onClear,
		overflow = ComboboxOverflow.ExpandY,
		multiselect = false,
		initialValue,
		value,
		inputValue,
		onInputChange,
		onTextLeft,
		onChange,
		chipTruncationLocation,
		chipCharacterLimit,
		className,
		onBlur,
		ref,
		...rest
	} = ownProps;
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const inputId = useGeneratedId({ prefix: 'combobox-input' });
	const labelId = useGeneratedId({ prefix: 'combobox-label' });
	const menuId = useGeneratedId({ prefix: 'combobox-menu' });
	const root = useRef<HTMLDivElement>(null);
	const box = useRef<HTMLDivElement>(null);
	const area = useRef<HTMLDivElement>(null);
	const menu = useRef<HTMLDivElement>(null);
	const focus = useFieldFocus();
	const { chips, input, clearButton, focusInput, focusChip, chipAt } = focus;

	// Taking the props apart loses the tie between `multiselect` and the types of `value` and
	// `onChange`, so the cast picks one form for the compiler. At run time `multiselect` still
	// tells the two apart.
	const picker = usePicker(children, { multiselect, value, initialValue, onChange } as SingleSelection, {
		inputValue,
		filteredOptions,
		takesAnyText: onTextLeft !== undefined,
	});
	const { entries, options, visible, selection, applySelection, chosen, isSelected, nameOf } = picker;
	const { text, highlighted, isOpen } = picker;

	const [isCutOff, setIsCutOff] = useState(false);
	// Finds out whether chips are hidden below the visible part. `scrollTop` can be a fraction
	// while the two heights are whole numbers, hence the tolerance of one pixel: 120 − 39.5 − 80 =
	// 0.5 counts as the end, and 120 − 0 − 80 = 40 as cut off.
	const measureOverflow = () => {
		if (!area.current || overflow !== 'expand-y') return;
		const { scrollHeight, scrollTop, clientHeight } = area.current;
		setIsCutOff(scrollHeight - scrollTop - clientHeight > 1);
	};
	// Goes to the end in both directions, since depending on `overflow` the chips run on downwards
	// or sideways. The input comes after the chips, so this brings it into sight.
	const scrollToEnd = () => area.current?.scrollTo({ top: area.current.scrollHeight, left: area.current.scrollWidth });
	useLayoutEffect(() => {
		if (multiselect) scrollToEnd();
	}, [multiselect, chosen.length]);
	// Runs once, after the first layout. Later on, scrolling the area measures again through
	// `onScroll`.
	useLayoutEffect(measureOverflow, []);

	// `text` belongs to this render, so it is still what was typed, whatever `close` does to the
	// field. Leaving with Tab goes through `leave` instead, which closes without reporting the
	// text.
	const closeFromElsewhere = () => {
		if (!picker.close()) onTextLeft?.(text);
	};
	useBackdropClick(closeFromElsewhere, [box, menu], { enabled: isOpen });

	const clickMenu = (event: MouseEvent) => {
		// React passes events up its own tree, where the menu is a child of the root, so an
		// `onClick` of the owner on the root would hear this click too.
		event.stopPropagation();
		// The click may hit something inside a row, such as a highlighted match or a glyph. Where
		// no ancestor has an index, as on a message, nothing is chosen.
		const row = (event.target as Element).closest<HTMLElement>('[data-index]');
		const option = row && options[Number(row.dataset.index)];
		if (!option || option.isDisabled) return;
		// Has to come before `choose`: an `onChange` may lead the focus elsewhere, and this call
		// would take it back.
		focusInput();
		picker.choose(option);
		option.props.onClick?.(event, option.value);
	};

	// Moves the focus while the chip still exists, because the focus would be lost with its
	// button. With Apple, Mango and Banana, removing position 0 focuses position 1, Mango, which
	// then moves up to 0; removing position 2, the last, goes to the input. The selection drops a
	// value that is applied while it is chosen.
	function removeChip(position: number) {
		const removed = chosen[position];
		if (disabled || removed === undefined) return;
		if (position === chosen.length - 1) focusInput();
		else focusChip(position + 1);
		applySelection(removed);
	}
	const clear = (event: MouseEvent) => {
		// Otherwise the click would reach `clickBox` and open the menu.
		event.stopPropagation();
		applySelection(null);
		onClear?.(event);
		onFilter?.('');
		focusInput();
	};

	const edit = (event: ChangeEvent<HTMLInputElement>) => {
		// Pasting with a shortcut doesn't open the menu in `pressKey`, which ignores keys with a
		// modifier, so the edit has to do it.
		picker.open();
		picker.changeText(event.target.value);
		onFilter?.(event.target.value);
		onInputChange?.(event);
	};

	// A click on the input or on a chip leaves the focus to that element. Anywhere else in the box
	// the caret goes to the nearer end of the text: if the input ends at 180, a click at 200 puts
	// it after "orders", at 6, and a click at 20 puts it at 0.
	const clickBox = ({ target, clientX }: MouseEvent) => {
		if (disabled) return;
		picker.open();
		if (target === input.current || chipAt(target) >= 0) return;
		const isBehindInput = clientX > (input.current?.getBoundingClientRect().right ?? 0);
		focusInput(isBehindInput ? text.length : 0);
	};
	// React's blur event bubbles, so this also hears moves between chips, input and button, which
	// must not close the menu. `relatedTarget` is null when nothing else gets the focus, as when
	// the window loses it, and then the menu stays as it is.
	const leave = (event: FocusEvent<HTMLDivElement>) => {
		onBlur?.(event);
		const next = event.relatedTarget;
		if (next && !root.current?.contains(next) && !menu.current?.contains(next)) picker.close();
	};

	const refAt = useDynamicRefs<HTMLElement>({ prefix: 'option' });
	const highlightedRef = refAt(`option ${highlighted?.value}`) as RefObject<HTMLElement | null>;

	// Made from the index and not from the value, because a value may hold spaces and an id can't.
	const optionId = ({ index }: OptionRecord) => `${menuId}-${index}`;
	// While results load or have failed a message takes the place of the options, and
	// `aria-activedescendant` must not point to a row that isn't there.
	const showsOptions = isOpen && searchState === ComboboxSearchState.Unset;

	const withIcons = options.some(option => option.props.glyph);
	// Moving the highlight renders this component but changes none of these values, so the same
	// object goes down and its readers needn't render for it.
	const context = useMemo(
		() => ({
			multiselect,
			size,
			withIcons,
			disabled,
			isOpen,
			searchState,
			overflow,
			chipTruncationLocation,
			chipCharacterLimit,
			inputValue: text,
		}),
		[
			multiselect,
			size,
			withIcons,
			disabled,
			isOpen,
			searchState,
			overflow,
			chipTruncationLocation,
			chipCharacterLimit,
			text,
		],
	);
	// The owner's `aria-labelledby` wins over the visible label, and `aria-label` counts only when
	// there is neither. Box, input and menu all get the same name.
	const labelledBy = ariaLabelledBy ?? (label ? labelId : undefined);
	const name = labelledBy ? { 'aria-labelledby': labelledBy } : { 'aria-label': ariaLabel };
	const look = looks[theme];
	const hasChips = chosen.length > 0;
	const largeText = cx(size === 'large' && largeTextStyle);
	return (
		<PalisadeProvider darkMode={darkMode}>
			<ComboboxContext value={context}>
				{/* biome-ignore lint/a11y: it only hears where the focus goes */}
				<div
					{...rest}
					ref={useMergeRefs([root, ref])}
					className={cx(rootStyle, rootSizes[size], className)}
					onBlur={leave}
				>
					{(label || description) && (
						<div className={textsStyle}>
							{label && (
								<Label id={labelId} htmlFor={inputId} disabled={disabled} className={largeText}>
									{label}
								</Label>
							)}
							{description && (
								<Description disabled={disabled} className={largeText}>
									{description}
								</Description>
							)}
						</div>
					)}
					<div
						{...name}
						ref={box}
						role="combobox"
						aria-expanded={isOpen}
						aria-controls={isOpen ? menuId : undefined}
						aria-owns={isOpen ? menuId : undefined}
						aria-disabled={disabled}
						tabIndex={-1}
						className={cx(
							boxStyle,
							boxPadding(size, hasChips),
							look.enabled,
							look.states[state],
							disabled ? look.disabled : look.focused,
							isCutOff && look.overflows,
						)}
						onMouseDown={event => {
							// A disabled input is only read-only here and could still get the
							// focus from a click; cancelling the mouse press prevents that.
							if (disabled) event.preventDefault();
						}}
						onClick={clickBox}
						onKeyDown={event => {
							// The handler sits on the box, so it also hears keys from the chips
							// and the clear button, which `pressKey` tells apart by the event's
							// target.
							if (!disabled) pressKey(event, picker, focus);
						}}
					>
						<div ref={area} className={cx(chipArea(size, overflow))} onScroll={measureOverflow}>
							{hasChips && (
								// biome-ignore lint/a11y/useSemanticElements: chips are no list elements
								<span ref={chips} role="list" aria-label="Selected" className={chipListStyle}>
									{chosen.map((each, position) => (
										<ComboboxChip
											key={each}
											displayName={nameOf(each)}
											onRemove={() => removeChip(position)}
											onFocus={() => focusChip(position)}
										/>
									))}
								</span>
							)}
							<input
								{...name}
								ref={input}
								id={inputId}
								aria-autocomplete="list"
								// This tells where the arrow keys are, since the focus stays in the input.
								aria-activedescendant={showsOptions && highlighted ? optionId(highlighted) : undefined}
								aria-controls={isOpen ? menuId : undefined}
								aria-disabled={disabled}
								autoComplete="off"
								readOnly={disabled}
								placeholder={hasChips ? undefined : placeholder}
								value={text}
								className={cx(
									inputStyle,
									inputSizes[size],
									look.input,
									hasChips && inputAfterChipsStyle,
									!isOpen && animatedInputStyle,
								)}
								style={{ width: multiselect && (text || hasChips) ? widthOfText(text, size) : undefined }}
								onChange={edit}
								onFocus={scrollToEnd}
							/>
						</div>
						<div className={endStyles[size]}>
							{clearable && !disabled && Boolean(selection?.length) && (
								<IconButton
									ref={clearButton}
									aria-label="Clear selection"
									className={clearButtonStyle}
									onClick={clear}
									onFocus={() => picker.setHighlight(null)}
								>
									<Icon glyph="XWithCircle" role="presentation" />
								</IconButton>
							)}
							<Icon glyph="CaretDown" role="presentation" className={disabled ? look.disabledCaret : look.caret} />
						</div>
					</div>
					<FormFieldFeedback
						disabled={disabled}
						errorMessage={errorMessage}
						successMessage={successMessage}
						size={size}
						state={state}
					/>
					<PopoverPropsProvider {...popoverSettings}>
						<ComboboxMenu
							ref={menu}
							id={menuId}
							name={name}
							refEl={box}
							highlighted={highlightedRef}
							searchLoadingMessage={searchLoadingMessage}
							searchErrorMessage={searchErrorMessage}
							searchEmptyMessage={searchEmptyMessage}
							onClick={clickMenu}
						>
							{isOpen
								? drawEntries(entries, {
										idOf: optionId,
										visible: new Set(visible),
										highlighted,
										highlightedRef,
										isSelected,
									})
								: []}
						</ComboboxMenu>
					</PopoverPropsProvider>
				</div>
			</ComboboxContext>
		</PalisadeProvider>
	);
}
Combobox.displayName = 'Combobox';
