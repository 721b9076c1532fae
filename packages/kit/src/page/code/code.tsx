/*
 * Renders a block of code with highlighting and, as the props ask, a title bar, a panel with
 * buttons and an expand button. When the text, `expandable` or the base font size changes, a
 * layout effect measures the `pre`: whether it scrolls, and how high it is with all lines and with
 * the first few. These measurements feed the edge shadows, the tab stop and the folded height. The
 * choice of panel follows from the props alone.
 */
import throttle from 'lodash/throttle';
import {
	Children,
	type ComponentPropsWithRef,
	type CSSProperties,
	type ReactElement,
	useEffect,
	useLayoutEffect,
	useState,
} from 'react';
import { isElementOfComponent } from '../foundation/elements';
import { PalisadeProvider, useBaseFontSize, useDarkModeTheme } from '../foundation/provider';
import { useOwnOrForwardedRef } from '../foundation/ref-hooks';
import { cx } from '../foundation/style-instance';
import { glyphs } from '../icon/glyphs';
import {
	chromeStyles,
	chromeTitleStyle,
	codeStyles,
	edgeShadows,
	expandButtonStyles,
	foldingStyle,
	frameStyles,
	fullWidthCodeStyle,
	gridStyle,
	panelStyles,
	type ScrollState,
	sidePanelStyles,
	singleLineStyle,
	topPanelStyles,
} from './code-styles';
import { CopyButton } from './copy-button';
import { Language } from './language';
import { type LanguageOption, LanguageSwitcher } from './language-switcher';
import { type LineOptions, Syntax } from './syntax';

/**
 * `onChange` and `onCopy` are taken out of the attributes of `pre` because they have other
 * signatures here, and `children` is narrowed to a string, which can be highlighted and copied.
 */
export interface CodeProps extends LineOptions, Omit<ComponentPropsWithRef<'pre'>, 'children' | 'onChange' | 'onCopy'> {
	children?: string;
	/** A language, or the `displayName` of one of the options. */
	language?: Language | LanguageOption['displayName'];
	/** The languages to choose from. */
	languageOptions?: LanguageOption[];
	onChange?: (option: LanguageOption) => void;
	darkMode?: boolean;
	/** A title bar, in place of all buttons. */
	showWindowChrome?: boolean;
	chromeTitle?: string;
	copyable?: boolean;
	onCopy?: () => void;
	/** Shows the first lines only until the user asks for the others. */
	expandable?: boolean;
	/** Further icon buttons; other elements are left out. */
	customActionButtons?: ReactElement[];
	showCustomActionButtons?: boolean;
}

const collapsedLines = 5;

/**
 * The result names the sides where text is hidden. With 500px of text in 300px the end is 200:
 * position 0 gives `right`, 100 gives `both` and 199.5 gives `left`.
 */
function scrollStateOf({ scrollWidth, clientWidth, scrollLeft }: HTMLElement): ScrollState {
	const end = scrollWidth - clientWidth;
	if (end <= 0) return 'none';
	if (scrollLeft <= 0) return 'right';
	// One pixel less is the end, too: on scaled screens the text ends between two pixels.
	return scrollLeft < end - 1 ? 'both' : 'left';
}

/** The number of lines, and the height of the element with all of them and with the first few. */
function measureLines(pre: HTMLElement) {
	// `scrollHeight` leaves out borders and a horizontal scrollbar, but `max-height` on a
	// `border-box` counts them, so they are added to the heights below.
	const borders = pre.offsetHeight - pre.clientHeight;
	const rows = pre.querySelectorAll('tr');
	const full = pre.scrollHeight + borders;
	// Folded code ends at the lower edge of the fifth row. With 8px padding above and rows of 20px
	// that is 8 + 5 × 20 = 108px, plus borders.
	const collapsed =
		rows.length > collapsedLines
			? rows[collapsedLines - 1].getBoundingClientRect().bottom - pre.getBoundingClientRect().top + borders
			: full;
	return { count: rows.length, full, collapsed };
}

/** Code to read and to copy. */
export function Code({
	children = '',
	language = Language.None,
	languageOptions = [],
	onChange,
	darkMode,
	showLineNumbers,
	lineNumberStart,
	highlightLines,
	showWindowChrome = false,
	chromeTitle = '',
	copyable = true,
	onCopy,
	expandable = false,
	customActionButtons = [],
	showCustomActionButtons = false,
	className,
	style,
	ref,
	...rest
}: CodeProps) {
	const { darkMode: isDark, theme } = useDarkModeTheme(darkMode);
	const baseFontSize = useBaseFontSize();
	const pre = useOwnOrForwardedRef(ref);
	// Without a match `language` is taken as a language itself, and the panel has no switcher.
	const currentOption = languageOptions.find(option => option.displayName === language);

	const [scrollState, setScrollState] = useState<ScrollState>('none');
	// The initialiser makes one throttled function for the life of the component; a new one on
	// each render would have a timer of its own and throttle nothing.
	const [followScrolling] = useState(() =>
		throttle(() => setScrollState(pre.current ? scrollStateOf(pre.current) : 'none'), 50),
	);
	// Drops a call that is still waiting when the component goes away.
	useEffect(() => followScrolling.cancel, [followScrolling]);

	const [isScrollable, setIsScrollable] = useState(false);
	const [isExpanded, setIsExpanded] = useState(!expandable);
	const [lines, setLines] = useState({ count: 0, full: 0, collapsed: 0 });
	// A layout effect runs before the browser paints, so long code is not seen at full height
	// before it folds.
	useLayoutEffect(() => {
		if (!pre.current) return;
		setScrollState(scrollStateOf(pre.current));
		const { scrollWidth, clientWidth, scrollHeight, clientHeight } = pre.current;
		// Height does not count for expandable code, since its hidden lines are reached by the
		// button, not by scrolling.
		setIsScrollable(scrollWidth > clientWidth || (!expandable && scrollHeight > clientHeight));
		if (expandable) setLines(measureLines(pre.current));
	}, [pre, children, expandable, baseFontSize]);
	// Five lines give no button and no `max-height`; six give both.
	const hasExpandButton = expandable && lines.count > collapsedLines;
	const folding: CSSProperties = hasExpandButton ? { maxHeight: isExpanded ? lines.full : lines.collapsed } : {};

	const actions = showCustomActionButtons
		? customActionButtons.filter(button => isElementOfComponent(button, 'IconButton'))
		: [];
	// Window chrome rules out the panel whatever else is set. Otherwise a matching option puts it
	// on top, while copy and custom buttons alone stand at the side.
	const hasPanel = !showWindowChrome && (copyable || currentOption !== undefined || actions.length > 0);
	const panel = hasPanel ? (currentOption ? 'top' : 'side') : 'none';
	const ExpandGlyph = isExpanded ? glyphs.ChevronUp : glyphs.ChevronDown;

	// On the `pre`, `rest` comes first so that the component's own `tabIndex` and `onScroll` win,
	// whereas the caller's `style` comes last and can replace the folded height. Text is trimmed
	// before the test for a single line, so a line break at its end does not count.
	return (
		<PalisadeProvider darkMode={isDark}>
			<div className={frameStyles[theme]}>
				{showWindowChrome && (
					<div className={chromeStyles[theme]}>
						<div className={chromeTitleStyle}>{chromeTitle}</div>
					</div>
				)}
				<div className={cx(gridStyle(panel, hasExpandButton), edgeShadows(theme, scrollState))}>
					<pre
						{...rest}
						ref={pre}
						// The text can be focused where it scrolls, so that the keyboard can do that.
						tabIndex={isScrollable ? 0 : -1}
						onScroll={followScrolling}
						className={cx(
							codeStyles[theme],
							panel !== 'side' && fullWidthCodeStyle,
							!children.trim().includes('\n') && singleLineStyle,
							hasExpandButton && foldingStyle,
							className,
						)}
						style={{ ...folding, ...style }}
					>
						<Syntax
							language={(currentOption?.language ?? language) as Language}
							showLineNumbers={showLineNumbers}
							lineNumberStart={lineNumberStart}
							highlightLines={highlightLines}
						>
							{children}
						</Syntax>
					</pre>
					{hasPanel && (
						<div
							data-testid="palisade-code-panel"
							className={cx(panelStyles[theme], (panel === 'top' ? topPanelStyles : sidePanelStyles)[theme])}
						>
							{currentOption && onChange && (
								<LanguageSwitcher current={currentOption} languageOptions={languageOptions} onChange={onChange} />
							)}
							{/* Only pages from a secure address have a clipboard. */}
							{copyable && navigator.clipboard && <CopyButton contents={children} onCopy={onCopy} />}
							{Children.toArray(actions)}
						</div>
					)}
					{hasExpandButton && (
						<button
							type="button"
							data-testid="pal-code-expand_button"
							onClick={() => setIsExpanded(!isExpanded)}
							className={expandButtonStyles[theme]}
						>
							<ExpandGlyph role="presentation" />
							Click to {isExpanded ? 'collapse' : `expand (${lines.count} lines)`}
						</button>
					)}
				</div>
			</div>
		</PalisadeProvider>
	);
}
Code.displayName = 'Code';
