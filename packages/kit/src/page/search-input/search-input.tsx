/*
 * Renders a form with a text field and, when it has children, a menu of results below it.
 * `placeResults` numbers the results and gives each a ref, a click handler and its highlighted
 * state, while the focus stays in the input and the arrow keys only move the number `highlight`.
 * Choosing a result puts its text into the field and submits the form; submitting tells the owner,
 * then closes the menu and empties the field. All changes of the text go through
 * `useControlledValue`, so `onChange` hears of them in the same way.
 */
import {
	type ChangeEvent,
	Children,
	type ComponentPropsWithRef,
	cloneElement,
	type FocusEvent,
	type FormEvent,
	type KeyboardEvent,
	type MouseEvent,
	type ReactElement,
	type ReactNode,
	type Ref,
	type RefObject,
	useRef,
	useState,
} from 'react';
import { isElementOfComponent, textOfNode } from '../foundation/elements';
import { ignoreClick, keyNames } from '../foundation/events';
import { useBackdropClick } from '../foundation/listener-hooks';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { useDynamicRefs, useOwnOrForwardedRef } from '../foundation/ref-hooks';
import { cx } from '../foundation/style-instance';
import { useControlledValue } from '../foundation/value-hooks';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import type { ControlSize } from '../tokens/tokens';
import { boxLooks, boxSizes, boxStyle, formStyle, glyphMargins, inputStyle, smallButtonStyle } from './looks';
import type { SearchResultProps } from './search-result';
import { SearchResultsMenu } from './search-results-menu';

export interface SearchInputProps extends Omit<ComponentPropsWithRef<'form'>, 'onChange' | 'onSubmit' | 'ref'> {
	/** Without it the input keeps its own text. */
	value?: string;
	/** Told of every new text, also when it is cleared or a result is chosen. */
	onChange?: (event: ChangeEvent<HTMLInputElement>) => void;
	onSubmit?: (event: FormEvent<HTMLFormElement>) => void;
	placeholder?: string;
	size?: ControlSize;
	disabled?: boolean;
	/** "loading" stands in place of the results. */
	state?: 'unset' | 'loading';
	/** `SearchResult` elements. Without any given there is no menu; an empty list says that nothing was found. */
	children?: ReactNode;
	darkMode?: boolean;
	/**
	 * Leads to the input, although the other native props go to the form.
	 */
	ref?: Ref<HTMLInputElement>;
}

const isResult = (child: ReactNode): child is ReactElement<SearchResultProps> =>
	isElementOfComponent(child, 'SearchResult');
const isGroup = (child: ReactNode): child is ReactElement<{ children?: ReactNode }> =>
	isElementOfComponent(child, 'SearchResultGroup');

/**
 * Serves both as the id of a result and as the input's `aria-activedescendant`; the two have to
 * agree.
 */
const resultId = (index: number) => `result-${index}`;

/** The results, also those in groups, each with what its place gives it. Anything else is left out. */
function placeResults(children: ReactNode, propsAt: (index: number, result: SearchResultProps) => SearchResultProps) {
	// Shared by all levels of the recursion, so the numbers run on through groups: a result, a
	// group of one and another result get 0, 1 and 2.
	let count = 0;
	const place = (nodes: ReactNode): ReactElement[] =>
		Children.toArray(nodes).flatMap(child => {
			if (isResult(child)) {
				const key = resultId(count);
				// What `propsAt` returns replaces the result's own props, including `onClick`, so
				// its handler has to call the original one.
				return cloneElement(child, { id: key, key, ...propsAt(count++, child.props) });
			}
			const results = isGroup(child) ? place(child.props.children) : [];
			// A group in which no result was found is dropped together with its other content.
			return isGroup(child) && results.length ? cloneElement(child, {}, results) : [];
		});
	// `place` has to run before `count` is read; in the opposite order the count would be 0.
	return { results: place(children), count };
}

/** A search field, which can open a menu of results that the arrow keys walk through. */
export function SearchInput({
	value: ownValue,
	onChange,
	onSubmit,
	placeholder = 'Search',
	size = 'default',
	disabled = false,
	state = 'unset',
	children,
	darkMode: ownDarkMode,
	'aria-label': ariaLabel,
	'aria-labelledby': ariaLabelledBy,
	className,
	ref,
	...rest
}: SearchInputProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const form = useRef<HTMLFormElement>(null);
	const box = useRef<HTMLDivElement>(null);
	const menu = useRef<HTMLDivElement>(null);
	// Lets the box tell the clear button's focus from any other.
	const clearButton = useRef<HTMLElement>(null);
	const input = useOwnOrForwardedRef<HTMLInputElement>(ref);
	const { value, handleChange, updateValue } = useControlledValue(
		ownValue,
		event => onChange?.(event as ChangeEvent<HTMLInputElement>),
		'',
	);
	const setText = (text: string) => updateValue(text, input);

	// An empty array counts as a menu, only `undefined` doesn't.
	const hasMenu = children !== undefined;
	const [isOpen, setIsOpen] = useState(false);
	// Stays as it is when the menu closes or the results change, so it may point past the end;
	// `hasHighlight` and the arrow keys allow for that.
	const [highlight, setHighlight] = useState(0);
	const refAt = useDynamicRefs<HTMLElement>({ prefix: 'result' });
	// The very ref that the result with this number gets as `inputRef`, so a key can click its
	// element.
	const highlightedRef = refAt(String(highlight)) as RefObject<HTMLElement | null>;
	const { results, count } = placeResults(children, (index, result) => ({
		inputRef: refAt(String(index)),
		highlighted: index === highlight,
		onClick(event) {
			if (result.disabled) return ignoreClick(event);
			result.onClick?.(event);
			// Has to come before the form is submitted, as the owner may read the text in
			// `onSubmit`.
			setText(textOfNode(result.children));
			// A click sends the form; where Enter chooses, the key itself does.
			if (event.detail > 0) form.current?.requestSubmit();
		},
	}));
	const hasHighlight = isOpen && state !== 'loading' && highlight >= 0 && highlight < count;

	// The menu is listed beside the box, so a click on a result doesn't count as one outside.
	useBackdropClick(() => setIsOpen(false), [box, menu], { enabled: isOpen && hasMenu });

	const submit = (event: FormEvent<HTMLFormElement>) => {
		event.preventDefault();
		// The owner is told while the text is still in the field; it is cleared only afterwards.
		onSubmit?.(event);
		if (!hasMenu) return;
		setIsOpen(false);
		setText('');
	};
	const pressKey = (event: KeyboardEvent) => {
		if (disabled || event.nativeEvent.isComposing) return;
		switch (event.key) {
			case keyNames.Enter:
				// A click made by a script has a `detail` of 0, so the result's handler doesn't
				// submit. The key's default isn't prevented, and the browser submits the form
				// once. With no highlighted element, the text is submitted as typed.
				highlightedRef.current?.click();
				break;
			case keyNames.Escape:
				// Escape closes the list first: the browser would empty the field as well.
				if (hasMenu && isOpen) event.preventDefault();
				setIsOpen(false);
				input.current?.focus();
				break;
			case keyNames.Tab:
				setIsOpen(false);
				break;
			case keyNames.ArrowDown:
			case keyNames.ArrowUp: {
				if (!hasMenu) break;
				// Otherwise the key would also move the caret in the text.
				event.preventDefault();
				input.current?.focus();
				setIsOpen(true);
				const next = highlight + (event.key === keyNames.ArrowDown ? 1 : -1);
				// With three results, down from 2 gives 3 and so 0, and up from 0 gives -1 and so
				// 2. Without results, up gives -1, which `hasHighlight` rules out. If the list has
				// shrunk below the highlight, down starts again at 0.
				setHighlight(next < 0 ? count - 1 : next < count ? next : 0);
				break;
			}
			default:
				if (hasMenu) setIsOpen(true);
		}
	};

	// The form and the input get the same name, and `aria-labelledby` goes before `aria-label`.
	const name = ariaLabelledBy ? { 'aria-labelledby': ariaLabelledBy } : { 'aria-label': ariaLabel };
	return (
		<PalisadeProvider darkMode={darkMode}>
			{/* biome-ignore lint/a11y/useSemanticElements: the form itself is the search */}
			<form {...rest} {...name} ref={form} role="search" className={cx(formStyle, className)} onSubmit={submit}>
				{/* biome-ignore lint/a11y: its ground belongs to the input */}
				<div
					ref={box}
					tabIndex={-1}
					className={cx(boxStyle, boxSizes[size], boxLooks[theme][disabled ? 'disabled' : 'enabled'])}
					onMouseDown={(event: MouseEvent) => {
						// Keeps the pointer from focusing a disabled field, which is only
						// `readOnly` and could take the focus.
						if (disabled) event.preventDefault();
					}}
					onClick={(event: MouseEvent) => {
						if (disabled) ignoreClick(event);
						else setIsOpen(true);
					}}
					onFocus={(event: FocusEvent) => {
						// Focus that lands on the box itself moves on to the input. The clear
						// button is left out, or nobody could reach it with Tab.
						if (!clearButton.current?.contains(event.target)) input.current?.focus();
					}}
					onKeyDown={pressKey}
				>
					<Icon glyph="MagnifyingGlass" role="presentation" className={glyphMargins[size]} />
					<input
						ref={input}
						type="search"
						{...name}
						// The focus stays here, so this tells where the arrow keys are.
						aria-activedescendant={hasHighlight ? resultId(highlight) : undefined}
						aria-disabled={disabled}
						readOnly={disabled}
						placeholder={placeholder}
						value={value}
						className={inputStyle}
						onChange={handleChange}
					/>
					{value && (
						<IconButton
							ref={clearButton}
							aria-label="Clear search"
							disabled={disabled}
							tabIndex={disabled ? -1 : 0}
							className={cx(size === 'xsmall' && smallButtonStyle)}
							onClick={event => {
								// The click would otherwise reach the box and open the menu.
								event.stopPropagation();
								setText('');
								input.current?.focus();
							}}
						>
							<Icon glyph="X" role="presentation" />
						</IconButton>
					)}
				</div>
				{hasMenu && (
					<SearchResultsMenu
						ref={menu}
						open={isOpen}
						refEl={box}
						highlighted={highlightedRef}
						isLoading={state === 'loading'}
					>
						{results}
					</SearchResultsMenu>
				)}
			</form>
		</PalisadeProvider>
	);
}
SearchInput.displayName = 'SearchInput';
