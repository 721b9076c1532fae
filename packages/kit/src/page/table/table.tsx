/*
 * Builds the frame of a table: a focusable container, the table element with its theme, and head
 * and body parts. Table resolves dark mode and font size, then shares its settings through
 * TableOptionsContext, from which rows and the body learn of the virtualizer. TableBody stands in
 * for undrawn rows with spacers, so that the scroll height stays right.
 */
import {
	type ComponentPropsWithoutRef,
	type ComponentPropsWithRef,
	type Ref,
	useContext,
	useMemo,
	useRef,
} from 'react';
import { useIsInView } from '../foundation/layout-hooks';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { bodyFontSizeStyles, useBodyFontSize } from '../typography/typography';
import { containerStyle, fixedStyle, looks, scrollingStyle } from './looks';
import { TableOptionsContext, type TableSettings } from './table-context';
import type { PalisadeTable } from './use-palisade-table';

export interface TableProps<T> extends ComponentPropsWithoutRef<'table'> {
	/** The element around the table. */
	ref?: Ref<HTMLDivElement>;
	/** From `usePalisadeTable`; tables of plain rows and cells do without. */
	table?: PalisadeTable<T>;
	verticalAlignment?: TableSettings['verticalAlignment'];
	shouldAlternateRowColor?: boolean;
	/** Cuts texts that are longer than their cell, which wrap otherwise. */
	shouldTruncate?: boolean;
	baseFontSize?: 13 | 16;
	darkMode?: boolean;
	'data-palid'?: string;
}

export function Table<T>({
	table,
	verticalAlignment = 'top',
	shouldAlternateRowColor = false,
	shouldTruncate = true,
	baseFontSize,
	darkMode: ownDarkMode,
	'data-palid': palId = 'pal-table',
	className,
	ref,
	...rest
}: TableProps<T>) {
	// Resolved once here and handed on through PalisadeProvider, so the parts inside follow the
	// table's own mode rather than that of the page.
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const fontSize = useBodyFontSize(baseFontSize);
	const virtual = table?.virtual;
	const isSelectable = table?.hasSelectableRows ?? false;
	// A new object here redraws every reader of the context, even memoized rows. It therefore
	// changes only with one of its values, and the virtualizer should keep its identity between
	// renders where it can.
	const settings = useMemo(
		() => ({ shouldAlternateRowColor, darkMode, shouldTruncate, verticalAlignment, isSelectable, virtual }),
		[shouldAlternateRowColor, darkMode, shouldTruncate, verticalAlignment, isSelectable, virtual],
	);
	// An empty element just above the table. Once it leaves the view, data-is-sticky turns true,
	// which styles can use for the shadow of the head.
	const marker = useRef<HTMLDivElement>(null);
	const isTopInView = useIsInView(marker);
	return (
		// biome-ignore lint/a11y: the keyboard scrolls it
		<div ref={ref} tabIndex={0} className={cx(containerStyle, virtual && scrollingStyle)}>
			<div ref={marker} />
			<PalisadeProvider darkMode={darkMode}>
				<TableOptionsContext value={settings}>
					<table
						data-palid={palId}
						{...rest}
						data-is-sticky={!isTopInView}
						className={cx(
							looks[theme].table,
							bodyFontSizeStyles[fontSize],
							virtual && !shouldTruncate && fixedStyle,
							className,
						)}
					/>
				</TableOptionsContext>
			</PalisadeProvider>
		</div>
	);
}
Table.displayName = 'Table';

/**
 * Stickiness is just a class here; whether the head is currently stuck is told by data-is-sticky
 * on the table element.
 */
export function TableHead({
	isSticky = false,
	className,
	...rest
}: ComponentPropsWithRef<'thead'> & { isSticky?: boolean }) {
	const look = looks[useDarkModeTheme().theme];
	return <thead {...rest} className={cx(look.head, isSticky && look.stickyHead, className)} />;
}
TableHead.displayName = 'TableHead';

export function HeaderRow({ className, ...rest }: ComponentPropsWithRef<'tr'>) {
	const { theme } = useDarkModeTheme();
	return <tr {...rest} className={cx(looks[theme].headerRow, className)} />;
}
HeaderRow.displayName = 'HeaderRow';

/** Stands for the rows out of sight. */
const Spacer = ({ height }: { height: number }) =>
	height > 0 && (
		<tbody aria-hidden>
			<tr>
				<td style={{ padding: `${height}px 0 0` }} />
			</tr>
		</tbody>
	);

/**
 * The spacers are tbody elements of their own, so the rows' tbody holds nothing but its children.
 * Items starting at 40 and ending at 80 of 120 give 40px before and 40px after.
 */
export function TableBody(props: ComponentPropsWithRef<'tbody'>) {
	const { virtual } = useContext(TableOptionsContext);
	// Empty without a virtualizer or when it has no items; both heights are then 0 and no spacer
	// is drawn.
	const rows = virtual?.getVirtualItems() ?? [];
	const last = rows.at(-1);
	return (
		<>
			<Spacer height={rows[0]?.start ?? 0} />
			<tbody {...props} />
			<Spacer height={virtual && last ? virtual.getTotalSize() - last.end : 0} />
		</>
	);
}
TableBody.displayName = 'TableBody';
