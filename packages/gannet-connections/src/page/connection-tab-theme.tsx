/*
 * Colours the tabs of a connection by the colour of its favourite, on a ground that follows dark
 * mode. The colour code from the connection's record becomes two hex values, and only when both
 * exist is a theme made of them.
 */
import { useConnectionColorPalette } from '@gannet/connection-form/page';
import { palette, type TabTheme, TabThemeProvider, useDarkMode } from '@gannet/gannet-components/page';
import { type ReactNode, useMemo } from 'react';
import { useConnectionInfoForId } from './hooks';

const { black, blue, gray, white } = palette;

/**
 * Made once, outside the component: each ground keeps its identity, so the memo below only runs
 * anew when the mode or a colour changes.
 */
const grounds = {
	light: {
		'--workspace-tab-border-color': gray.light2,
		'--workspace-tab-color': gray.dark1,
		'--workspace-tab-selected-background-color': white,
		'--workspace-tab-selected-color': gray.dark3,
		'&:focus-visible': { '--workspace-tab-border-color': blue.base, '--workspace-tab-selected-color': blue.base },
	},
	dark: {
		'--workspace-tab-border-color': gray.dark2,
		'--workspace-tab-color': gray.base,
		'--workspace-tab-selected-background-color': black,
		'--workspace-tab-selected-color': white,
		'&:focus-visible': { '--workspace-tab-border-color': blue.light1, '--workspace-tab-selected-color': blue.light1 },
	},
};

/** Tabs inside it have the colour of their connection. */
export function ConnectionTabThemeProvider({ connectionId, children }: { connectionId: string; children?: ReactNode }) {
	const code = useConnectionInfoForId(connectionId)?.favorite?.color;
	const { connectionColorToHex, connectionColorToHexActive } = useConnectionColorPalette();
	const color = connectionColorToHex(code);
	const activeColor = connectionColorToHexActive(code);
	const ground = grounds[useDarkMode() ? 'dark' : 'light'];
	const theme = useMemo(
		(): TabTheme | undefined =>
			color && activeColor
				? {
						...ground,
						'--workspace-tab-background-color': color,
						'--workspace-tab-top-border-color': color,
						'--workspace-tab-selected-top-border-color': activeColor,
					}
				: undefined,
		[color, activeColor, ground],
	);
	// The provider is there without a theme, too. If it came and went with the colour, React would
	// mount the children anew and they would lose their state.
	return <TabThemeProvider theme={theme}>{children}</TabThemeProvider>;
}
