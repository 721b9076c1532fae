import { defaultConnectionColorCode, useConnectionColorPalette } from '@gannet/connection-form/page';
import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import { cx } from '@gannet/gannet-components/page';
import type { CSSProperties, ReactNode } from 'react';
import { rowStyle } from './row-styles';

interface RowProps {
	connection: ConnectionInfo;
	className?: string;
	children: ReactNode;
}

/** Belongs to a connection: by its colour for the eye, by its name for screen readers. */
export const Row = ({ connection, className, children }: RowProps) => (
	// biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms.
	<div
		role="group"
		aria-label={getConnectionTitle(connection)}
		className={cx(rowStyle, className)}
		style={useRowColors(connection)}
	>
		{children}
	</div>
);

function useRowColors({ favorite }: ConnectionInfo): CSSProperties | undefined {
	const { connectionColorToHex, connectionColorToHexActive } = useConnectionColorPalette();
	const color = connectionColorToHex(favorite?.color);
	if (!color || favorite?.color === defaultConnectionColorCode) return undefined;
	return {
		'--item-bg-color': color,
		'--item-bg-color-hover': connectionColorToHexActive(favorite?.color),
	} as CSSProperties;
}
