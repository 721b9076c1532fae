import { transparentize } from 'polished';
import {
	type MouseEvent,
	type ReactNode,
	type Ref,
	type RefObject,
	useContext,
	useEffect,
	useLayoutEffect,
	useRef,
	useState,
} from 'react';
import { useVerticalRoom } from '../foundation/layout-hooks';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx, keyframes } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { Popover } from '../popover/popover';
import { lazyRowsStyle } from '../select/select-looks';
import { colorTokens, fontFamilies } from '../tokens/tokens';
import { ErrorText } from '../typography/typography';
import { ComboboxContext } from './combobox-context';
import { textSize } from './looks';

const { black, blue, gray, red } = palette;

const panelStyle = css({
	boxSizing: 'border-box',
	overflow: 'hidden',
	border: '1px solid',
	borderRadius: 12,
	boxShadow: `0px 4px 7px ${transparentize(0.85, black)}`,
});
const listStyle = css({
	position: 'relative',
	boxSizing: 'border-box',
	width: '100%',
	margin: 0,
	padding: '8px 0',
	borderRadius: 'inherit',
	fontFamily: fontFamilies.default,
	overflowY: 'auto',
});
const optionsStyle = css({ margin: 0, padding: 0, listStyle: 'none' });
const messageStyle = css({
	display: 'inline-flex',
	alignItems: 'center',
	gap: 8,
	padding: '8px 12px',
	fontFamily: 'inherit',
});
const turn = keyframes({ to: { transform: 'rotate(360deg)' } });
const spinnerStyle = css({ animation: `${turn} 1.5s linear infinite` });

const themeStyles = (theme: Theme) => {
	const isDark = theme === 'dark';
	return {
		panel: css({ borderColor: isDark ? gray.dark2 : gray.light2 }),
		list: css({ backgroundColor: colorTokens[theme].background.primary.default }),
		message: css({ color: isDark ? gray.light3 : gray.dark3 }),
		spinner: isDark ? blue.light1 : blue.base,
		warning: isDark ? red.light1 : red.base,
	};
};
const looks = { light: themeStyles('light'), dark: themeStyles('dark') };

interface MenuListProps {
	id: string;
	/** The accessible name of the combobox. */
	name: { 'aria-label'?: string; 'aria-labelledby'?: string };
	/** What the menu stands under, and is as wide as. */
	refEl: RefObject<HTMLElement | null>;
	highlighted: RefObject<HTMLElement | null>;
	searchLoadingMessage: ReactNode;
	searchErrorMessage: ReactNode;
	searchEmptyMessage: ReactNode;
	/** The drawn options and groups. */
	children: ReactNode[];
	onClick: (event: MouseEvent) => void;
}

/** Mounted only while the menu is open, which is when there is something to measure and to scroll. */
function MenuList({
	id,
	name,
	refEl,
	highlighted,
	searchLoadingMessage,
	searchErrorMessage,
	searchEmptyMessage,
	children,
	onClick,
}: MenuListProps) {
	const { size, searchState, isOpen, multiselect } = useContext(ComboboxContext);
	const look = looks[useDarkModeTheme().theme];
	const room = useVerticalRoom(refEl);
	// This runs again when the highlight moves, because each option has a ref of its own.
	useEffect(() => {
		if (!children.length) return;
		let frame = 0;
		const show = (repetitions: number) => {
			// What is in sight stays where it is: the pointer may be about to click there again.
			highlighted.current?.scrollIntoView({ block: 'nearest' });
			if (repetitions) frame = requestAnimationFrame(() => show(repetitions - 1));
		};
		// Rows have their height only some frames after they are first in sight.
		show(3);
		return () => cancelAnimationFrame(frame);
	}, [highlighted, children.length]);
	const [width, setWidth] = useState(refEl.current?.clientWidth);
	useLayoutEffect(() => setWidth(refEl.current?.clientWidth));

	const messageLook = cx(messageStyle, css(textSize(size)));
	const content = () => {
		if (searchState === 'loading') {
			return (
				<div className={cx(messageLook, look.message)}>
					<Icon glyph="Refresh" role="presentation" fill={look.spinner} className={spinnerStyle} />
					{searchLoadingMessage}
				</div>
			);
		}
		if (searchState === 'error') {
			return (
				<ErrorText as="div" className={messageLook}>
					<Icon glyph="Warning" role="presentation" fill={look.warning} />
					{searchErrorMessage}
				</ErrorText>
			);
		}
		if (!children.length) return <div className={cx(messageLook, look.message)}>{searchEmptyMessage}</div>;
		return (
			<ul role="presentation" className={cx(optionsStyle, lazyRowsStyle)}>
				{children}
			</ul>
		);
	};
	return (
		<div className={cx(panelStyle, look.panel)} style={{ width }}>
			{/* biome-ignore lint/a11y: the keys come from the input, which keeps the focus */}
			<div
				{...name}
				id={id}
				role="listbox"
				aria-expanded={isOpen}
				aria-multiselectable={multiselect || undefined}
				tabIndex={-1} // the browser leads Tab to whatever scrolls
				className={cx(listStyle, look.list)}
				style={{ maxHeight: room === undefined ? undefined : Math.min(256, room) }}
				onMouseDownCapture={event => event.preventDefault()}
				onClick={onClick}
			>
				{content()}
			</div>
		</div>
	);
}

export function ComboboxMenu({ ref, ...list }: MenuListProps & { ref: Ref<HTMLDivElement> }) {
	const state = useContext(ComboboxContext);
	// While it fades away the menu stays as it was.
	const shown = useRef({ state, list });
	if (state.isOpen) shown.current = { state, list };
	return (
		<Popover
			ref={ref}
			active={state.isOpen && !state.disabled}
			align="bottom"
			justify="middle"
			spacing={4}
			refEl={list.refEl}
		>
			<ComboboxContext value={shown.current.state}>
				<MenuList {...shown.current.list} />
			</ComboboxContext>
		</Popover>
	);
}
ComboboxMenu.displayName = 'ComboboxMenu';
