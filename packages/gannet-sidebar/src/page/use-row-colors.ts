/*
 * Looks up a connection's favourite colour in the palette and passes it to the rows as two CSS
 * custom properties.
 */
import { defaultConnectionColorCode, useConnectionColorPalette } from '@gannet/connection-form/page';
import type { ConnectionInfo } from '@gannet/connection-info';
import type { CSSProperties } from 'react';

/** Gives the rows of a connection its colour. */
export function useRowColors({ favorite }: ConnectionInfo): CSSProperties | undefined {
	const { connectionColorToHex, connectionColorToHexActive } = useConnectionColorPalette();
	const color = connectionColorToHex(favorite?.color);
	// With no colour or the default one neither property is set, so the stylesheet's own fallback
	// applies.
	if (!color || favorite?.color === defaultConnectionColorCode) return undefined;
	// The cast is needed because CSSProperties doesn't declare custom properties.
	return {
		'--item-bg-color': color,
		'--item-bg-color-hover': connectionColorToHexActive(favorite?.color),
	} as CSSProperties;
}
