import { createContext, type ReactNode, useContext } from 'react';

type TabColors = Readonly<Record<`--workspace-tab-${string}`, string>>;

/** The colours that tabs take in place of the default ones. */
export type TabTheme = TabColors & { '&:focus-visible'?: TabColors };

const TabThemeContext = createContext<TabTheme | undefined>(undefined);

export function TabThemeProvider({ theme, children }: { theme?: TabTheme; children?: ReactNode }) {
	return <TabThemeContext value={theme}>{children}</TabThemeContext>;
}

export const useTabTheme = () => useContext(TabThemeContext);
