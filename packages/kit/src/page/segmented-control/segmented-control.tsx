/*
 * Lays out options as a row of tabs and slides an indicator behind the selected one. During render
 * it works out the state of each option and passes it down through a context. Choices come back on
 * two paths: a click calls `select` directly, while a key bubbles up to the track and goes through
 * `pressKey` and `moveFocus`, which calls `select` only with `followFocus`. Selection and tab stop
 * are kept apart, since the focus may run ahead of the selection.
 */
import {
	Children,
	type ComponentPropsWithRef,
	type KeyboardEvent,
	type ReactElement,
	type ReactNode,
	useRef,
	useState,
} from 'react';
import { isElementOfComponent, textOfNode } from '../foundation/elements';
import { keyNames } from '../foundation/events';
import { makeOnceLogger } from '../foundation/once-logger';
import { useDarkModeTheme } from '../foundation/provider';
import { useMergeRefs } from '../foundation/ref-hooks';
import { css, cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { type ControlSize, fontFamilies } from '../tokens/tokens';
import { Overline } from '../typography/typography';
import { indicatorStyles, labelColors, trackColors, trackPaddings, trackStyle, trackStyles } from './looks';
import { OptionStateContext, type SegmentedControlOptionProps } from './segmented-control-option';

export interface SegmentedControlProps extends Omit<ComponentPropsWithRef<'div'>, 'onChange' | 'defaultValue'> {
	/** `SegmentedControlOption` elements. */
	children?: ReactNode;
	/**
	 * When given, it decides alone: a choice is reported through `onChange` but shows only once
	 * the owner passes it back.
	 */
	value?: string;
	/**
	 * Read on the first render only. Without it the first option is selected.
	 */
	defaultValue?: string;
	onChange?: (value: string) => void;
	/**
	 * Begins the ids of the options, and names the tab list when there is no label text.
	 */
	name?: string;
	size?: ControlSize;
	label?: ReactNode;
	/** Whether the arrow keys select as well. */
	followFocus?: boolean;
	/** The panel of every option that names none itself. */
	'aria-controls'?: string;
	darkMode?: boolean;
}

const logger = makeOnceLogger();

const rootStyle = css({ display: 'flex', alignItems: 'center', gap: 8, fontFamily: fontFamilies.default });
const labelStyle = css({ whiteSpace: 'nowrap' });

type OptionElement = ReactElement<SegmentedControlOptionProps>;
const isOption = (child: ReactNode): child is OptionElement => isElementOfComponent(child, 'SegmentedControlOption');

/** A row of segments, one of which is selected. */
export function SegmentedControl({
	children,
	value,
	defaultValue,
	onChange,
	name: ownName,
	size = 'default',
	label,
	'aria-label': ariaLabel = textOfNode(label),
	followFocus = true,
	'aria-controls': ariaControls,
	darkMode,
	className,
	ref,
	...rest
}: SegmentedControlProps) {
	const { theme } = useDarkModeTheme(darkMode);
	const name = useGeneratedId({ prefix: 'segmented-control', id: ownName });
	const track = useRef<HTMLDivElement>(null);

	const segments = Children.toArray(children);
	// Every index below counts options only, leaving other children out. `moveFocus` also uses it
	// to find the button, so each option must draw exactly one tab, in the same order.
	const options = segments.filter(isOption);
	// These reach the buttons through the context and the track's `aria-owns`, so both must use
	// the same list. With the name `view` the second option becomes `view-1`, unless it has an id.
	const ids = options.map(({ props }, index) => props.id ?? `${name}-${index}`);
	const [kept, setKept] = useState(defaultValue ?? options[0]?.props.value);
	const selected = value ?? kept;
	const selectedIndex = options.findIndex(({ props }) => props.value === selected);

	// The arrow keys may be ahead of the selection; when that changes, the tab stop is there again.
	const [position, setPosition] = useState({ selected, focused: selected });
	// Setting state while rendering makes React render again at once, before the children. The
	// condition ends this, because the two values are equal the next time.
	if (position.selected !== selected) setPosition({ selected, focused: selected });
	const isEnabled = (option: OptionElement | undefined) => Boolean(option && !option.props.disabled);
	const focusedIndex = options.findIndex(option => option.props.value === position.focused && isEnabled(option));
	// If the focused option is gone or disabled, the first enabled one takes its place; -1 means
	// that none is enabled.
	const tabStop = focusedIndex === -1 ? options.findIndex(isEnabled) : focusedIndex;

	const select = (next: string) => {
		if (next === selected) return;
		setKept(next);
		onChange?.(next);
	};
	const moveFocus = (step: 1 | -1) => {
		// Adding the length keeps the remainder from going negative: of four options, one step
		// left from 0 gives (0 - 1 + 4) % 4 = 3. If the tab stop is the only enabled option, the
		// walk comes back to it.
		let index = tabStop;
		do index = (index + step + options.length) % options.length;
		while (!isEnabled(options[index]) && index !== tabStop);
		const next = options[index]?.props.value;
		if (next === undefined) return;
		// Stored with the current selection, so the check during render leaves the focus ahead
		// until the selection really changes.
		setPosition({ selected, focused: next });
		// The button may still have a tab index of -1 here, which keeps it out of the Tab order
		// but not from being focused by script.
		track.current?.querySelectorAll<HTMLElement>('[role="tab"]')[index]?.focus();
		if (followFocus) select(next);
	};
	const pressKey = (event: KeyboardEvent) => {
		const { key, ctrlKey, metaKey, altKey } = event;
		// Shortcuts, Tab and Escape mean something to the window and to dialogs; all other keys stay in here.
		if (ctrlKey || metaKey || altKey || key === keyNames.Tab || key === keyNames.Escape) return;
		// Keeps an arrow key from also moving tabs around this control. The default action is
		// untouched, so Enter and Space still click the button.
		event.stopPropagation();
		if (key === keyNames.ArrowRight) moveFocus(1);
		if (key === keyNames.ArrowLeft) moveFocus(-1);
	};

	// Percentages in `translateX` refer to the indicator's own width. With four options, a padding
	// of 3 and index 2, the width is 25% - 6px and the shift 200% + 15px, which makes 50% - 12px +
	// 15px: half the track plus the padding.
	const padding = trackPaddings[size];
	return (
		<div {...rest} className={cx(rootStyle, className)}>
			{label && <Overline className={cx(labelStyle, labelColors[theme])}>{label}</Overline>}
			<div
				ref={useMergeRefs([track, ref])}
				role="tablist"
				aria-label={ariaLabel || name}
				aria-owns={ids.join(' ')}
				className={cx(trackStyle, trackStyles[size], trackColors[theme])}
				onKeyDown={pressKey}
			>
				{segments.map(segment => {
					// Other children are logged and drawn as they are, without a context.
					if (!isOption(segment)) {
						logger.error(`Error in Segmented Control: ${segment} is not a SegmentedControlOption`);
						return segment;
					}
					const index = options.indexOf(segment);
					const state = {
						id: ids[index],
						size,
						theme,
						ariaControls,
						isSelected: index === selectedIndex,
						// A control that keeps its value itself has one choice.
						isChecked: value !== undefined && segment.props.checked === true,
						isTabStop: index === tabStop,
						select,
					};
					return (
						<OptionStateContext key={segment.key} value={state}>
							{segment}
						</OptionStateContext>
					);
				})}
				{selectedIndex !== -1 && (
					<div
						className={indicatorStyles[theme]}
						style={{
							top: padding,
							height: `calc(100% - ${2 * padding}px)`,
							width: `calc(${100 / options.length}% - ${2 * padding}px)`,
							transform: `translateX(calc(${100 * selectedIndex}% + ${(2 * selectedIndex + 1) * padding}px))`,
						}}
					/>
				)}
			</div>
		</div>
	);
}
SegmentedControl.displayName = 'SegmentedControl';
