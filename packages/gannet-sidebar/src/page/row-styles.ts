/*
 * Holds the measures and styles for rows that belong to a connection, whose colours arrive as CSS
 * variables set on the row.
 */
import { css, spacing } from '@gannet/gannet-components/page';

export const rowHeight = 32;

export const rowStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	width: '100%',
	height: rowHeight,
	padding: `0 ${spacing[400]}px`,
	backgroundColor: 'var(--item-bg-color)',
	'&:hover': { backgroundColor: 'var(--item-bg-color-hover)' },
});
/**
 * Strips a button of its own look and stretches it, so that the free part of the row can be
 * clicked.
 */
export const openStyle = css({
	display: 'flex',
	flex: 1,
	alignItems: 'center',
	gap: spacing[200],
	minWidth: 0,
	height: '100%',
	padding: 0,
	border: 0,
	background: 'none',
	textAlign: 'start',
	cursor: 'pointer',
});
export const nameStyle = css({
	flex: 1,
	minWidth: 0,
	overflow: 'hidden',
	color: 'inherit',
	textOverflow: 'ellipsis',
	whiteSpace: 'nowrap',
});
export const noteStyle = css({ color: 'inherit', opacity: 0.7, whiteSpace: 'nowrap' });
