import isEqual from 'lodash/isEqual';
import {
	type ChangeEvent,
	type ComponentPropsWithRef,
	type FocusEvent,
	type KeyboardEvent,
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
import { keyNames } from '../foundation/events';
import { useBackdropClick } from '../foundation/listener-hooks';
import { PopoverPropsProvider, type PopoverRenderSettings, RenderMode } from '../foundation/popover-context';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { useDynamicRefs, useMergeRefs } from '../foundation/ref-hooks';
import { cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { popoverRenderModeProps } from '../popover/popover';
import { type ControlSize, controlSizes } from '../tokens/tokens';
import { Description, Label } from '../typography/typography';
import { ComboboxChip, comboboxChipClassName } from './combobox-chip';
import { ComboboxContext, ComboboxOverflow, ComboboxSearchState } from './combobox-context';
import { ComboboxMenu } from './combobox-menu';
import { filterOptions, type OptionRecord, readOptions } from './combobox-options';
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
	textsStyle,
	widthOfText,
} from './looks';
import { drawEntries } from './rendered-option';
import { type MultipleSelection, type Selection, type SingleSelection, useSelection } from './selection';

export const ComboboxSize = controlSizes;
export type ComboboxSize = ControlSize;

interface CommonProps
	extends Omit<PopoverRenderSettings, 'dismissMode' | 'onToggle'>,
		Omit<ComponentPropsWithRef<'div'>, 'onChange' | keyof PopoverRenderSettings> {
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
	onFilter?: (text: string) => void;
	clearable?: boolean;
	onClear?: (event: MouseEvent) => void;
	overflow?: ComboboxOverflow;
	inputValue?: string;
	onInputChange?: (event: ChangeEvent<HTMLInputElement>) => void;
	chipTruncationLocation?: ChipTruncationLocation;
	chipCharacterLimit?: number;
	popoverZIndex?: number;
}

export type ComboboxProps = CommonProps & (SingleSelection | MultipleSelection);

/** A field that finds one or several of many options. */
export function Combobox({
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
	onChange,
	chipTruncationLocation,
	chipCharacterLimit,
	renderMode = RenderMode.TopLayer,
	portalClassName,
	portalContainer,
	portalRef,
	scrollContainer,
	popoverZIndex,
	className,
	onBlur,
	ref,
	...rest
}: ComboboxProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const inputId = useGeneratedId({ prefix: 'combobox-input' });
	const labelId = useGeneratedId({ prefix: 'combobox-label' });
	const menuId = useGeneratedId({ prefix: 'combobox-menu' });
	const root = useRef<HTMLDivElement>(null);
	const box = useRef<HTMLDivElement>(null);
	const area = useRef<HTMLDivElement>(null);
	const chips = useRef<HTMLSpanElement>(null);
	const input = useRef<HTMLInputElement>(null);
	const clearButton = useRef<HTMLElement>(null);
	const menu = useRef<HTMLDivElement>(null);

	const { entries, options, names } = useMemo(() => {
		const { entries, options } = readOptions(children);
		return { entries, options, names: new Map(options.map(option => [option.value, option.displayName])) };
	}, [children]);
	const nameOf = (selected: Selection) => (typeof selected === 'string' ? (names.get(selected) ?? selected) : '');

	const { selection, applySelection } = useSelection(
		{ multiselect, value, initialValue, onChange } as SingleSelection,
		names,
	);
	const chosen = Array.isArray(selection) ? selection.filter(each => names.has(each)) : [];
	const isSelected = (option: OptionRecord) =>
		Array.isArray(selection) ? selection.includes(option.value) : selection === option.value;

	const [isOpen, setIsOpen] = useState(false);
	const [text, setText] = useState(inputValue ?? nameOf(selection));
	/** The option that Enter would choose: null is none, undefined the first one shown. */
	const [highlight, setHighlight] = useState<string | null | undefined>(null);
	const changeText = (next: string) => {
		if (next === text) return;
		setText(next);
		setHighlight(undefined);
	};

	// A new selection, whoever made it, names itself in the input.
	const [shown, setShown] = useState({ selection, inputValue });
	if (!isEqual(shown, { selection, inputValue })) {
		setShown({ selection, inputValue });
		if (inputValue !== undefined && inputValue !== shown.inputValue) changeText(inputValue);
		else if (!isEqual(shown.selection, selection)) {
			if (!multiselect || !chosen.length) changeText(nameOf(selection));
			if (!multiselect && selection) setIsOpen(false);
		}
	}

	const visible = useMemo(
		() => filterOptions(options, text, selection, filteredOptions),
		[options, text, selection, filteredOptions],
	);
	const highlighted = highlight === undefined ? visible[0] : visible.find(option => option.value === highlight);

	const focusInput = (caret?: number) => {
		input.current?.focus();
		if (caret !== undefined) input.current?.setSelectionRange(caret, caret);
	};
	const focusChip = (position: number) => chips.current?.children[position]?.querySelector('button')?.focus();

	const [isCutOff, setIsCutOff] = useState(false);
	const measureOverflow = () => {
		if (!area.current || overflow !== 'expand-y') return;
		const { scrollHeight, scrollTop, clientHeight } = area.current;
		setIsCutOff(scrollHeight - scrollTop - clientHeight > 1);
	};
	const scrollToEnd = () => area.current?.scrollTo({ top: area.current.scrollHeight, left: area.current.scrollWidth });
	useLayoutEffect(() => {
		if (multiselect) scrollToEnd();
	}, [multiselect, chosen.length]);
	useLayoutEffect(measureOverflow, []);

	const take = (taken: string) => {
		if (applySelection(taken)) changeText('');
	};

	/** A name typed in full counts as chosen, unless the owner holds the selection; any other text was only a search. */
	function close() {
		if (!isOpen) return;
		setIsOpen(false);
		const typed = value?.length
			? undefined
			: visible.find(option => !option.isDisabled && text && (option.displayName === text || option.value === text));
		if (!multiselect) changeText(nameOf(selection));
		if (typed && typed.value !== selection) take(typed.value);
	}
	useBackdropClick(close, [box, menu], { enabled: isOpen });

	function choose(option: OptionRecord) {
		setHighlight(option.value);
		focusInput();
		if (multiselect) return take(option.value);
		setIsOpen(false);
		changeText(nameOf(selection));
		if (option.value !== selection) applySelection(option.value);
	}
	const clickMenu = (event: MouseEvent) => {
		event.stopPropagation();
		const row = (event.target as Element).closest<HTMLElement>('[data-index]');
		const option = row && options[Number(row.dataset.index)];
		if (!option || option.isDisabled) return;
		choose(option);
		option.props.onClick?.(event, option.value);
	};

	function removeChip(position: number) {
		const removed = chosen[position];
		if (disabled || removed === undefined) return;
		if (position === chosen.length - 1) focusInput();
		else focusChip(position + 1);
		applySelection(removed);
	}
	const clear = (event: MouseEvent) => {
		event.stopPropagation();
		applySelection(null);
		onClear?.(event);
		onFilter?.('');
		focusInput();
	};

	const edit = (event: ChangeEvent<HTMLInputElement>) => {
		setIsOpen(true);
		changeText(event.target.value);
		onFilter?.(event.target.value);
		onInputChange?.(event);
	};

	const chipAt = (target: EventTarget) => {
		const chip = (target as Element).closest(`.${comboboxChipClassName}`);
		return chip ? [...(chips.current?.children ?? [])].indexOf(chip) : -1;
	};
	function moveHighlight(step: 1 | -1) {
		focusInput();
		const position = highlighted ? visible.indexOf(highlighted) : -1;
		const next = position + step;
		setHighlight((visible[next < 0 ? visible.length - 1 : next] ?? visible[0])?.value ?? null);
	}
	/** Walks through chips, input and clear button. */
	function moveSideways(event: KeyboardEvent, isForward: boolean) {
		setHighlight(null);
		const chip = chipAt(event.target);
		const isOnInput = event.target === input.current;
		const caret = input.current?.selectionEnd;
		if (isForward) {
			if (isOnInput && caret === text.length) clearButton.current?.focus();
			if (chip < 0) return;
			event.preventDefault();
			if (chip === chosen.length - 1) focusInput(0);
			else focusChip(chip + 1);
		} else if (clearButton.current?.contains(event.target as Node)) {
			event.preventDefault();
			focusInput(text.length);
		} else if (isOnInput && caret === 0) focusChip(chosen.length - 1);
		else if (chip > 0) focusChip(chip - 1);
	}
	const pressKey = (event: KeyboardEvent) => {
		const { ctrlKey, shiftKey, altKey, metaKey, nativeEvent } = event;
		if (disabled || ctrlKey || shiftKey || altKey || metaKey || nativeEvent.isComposing) return;
		const isOnInput = event.target === input.current;
		const isOnClearButton = clearButton.current?.contains(event.target as Node);
		switch (event.key) {
			case keyNames.Tab:
				if (isOnInput && !selection?.length) close();
				break;
			case keyNames.Escape:
				if (!isOpen) return;
				// What lies around the combobox stays open.
				event.stopPropagation();
				close();
				setHighlight(undefined);
				break;
			case keyNames.Enter:
				if (isOnClearButton) return;
				event.preventDefault();
				if (!isOpen) setIsOpen(true);
				else if (isOnInput && highlighted && !highlighted.isDisabled) choose(highlighted);
				break;
			case keyNames.Backspace:
				if (isOnInput && input.current?.selectionEnd === 0) focusChip(chosen.length - 1);
				setIsOpen(true);
				break;
			case keyNames.ArrowDown:
			case keyNames.ArrowUp:
				event.preventDefault();
				if (isOpen) moveHighlight(event.key === keyNames.ArrowDown ? 1 : -1);
				else setIsOpen(true);
				break;
			case keyNames.ArrowLeft:
			case keyNames.ArrowRight:
				moveSideways(event, event.key === keyNames.ArrowRight);
				break;
			default:
				if (!isOnClearButton) setIsOpen(true);
		}
	};

	const clickBox = ({ target, clientX }: MouseEvent) => {
		if (disabled) return;
		setIsOpen(true);
		if (target === input.current || chipAt(target) >= 0) return;
		const isBehindInput = clientX > (input.current?.getBoundingClientRect().right ?? 0);
		focusInput(isBehindInput ? text.length : 0);
	};
	const leave = (event: FocusEvent<HTMLDivElement>) => {
		onBlur?.(event);
		const next = event.relatedTarget;
		if (next && !root.current?.contains(next) && !menu.current?.contains(next)) close();
	};

	const refAt = useDynamicRefs<HTMLElement>({ prefix: 'option' });
	const highlightedRef = refAt(`option ${highlighted?.value}`) as RefObject<HTMLElement | null>;

	const withIcons = options.some(option => option.props.glyph);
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
							if (disabled) event.preventDefault();
						}}
						onClick={clickBox}
						onKeyDown={pressKey}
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
									onFocus={() => setHighlight(null)}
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
					<PopoverPropsProvider
						{...popoverRenderModeProps({
							renderMode,
							dismissMode: 'manual',
							portalClassName,
							portalContainer,
							portalRef,
							scrollContainer,
						})}
						popoverZIndex={popoverZIndex}
					>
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
								? drawEntries(entries, { visible: new Set(visible), highlighted, highlightedRef, isSelected })
								: []}
						</ComboboxMenu>
					</PopoverPropsProvider>
				</div>
			</ComboboxContext>
		</PalisadeProvider>
	);
}
Combobox.displayName = 'Combobox';
