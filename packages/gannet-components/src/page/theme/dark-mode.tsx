import { PalisadeProvider, useDarkModeTheme } from '@gannet/kit/page';
import { type ComponentType, type ReactNode, useSyncExternalStore } from 'react';
import { nameOfComponent } from './component-name';

export const Theme = { Light: 'Light', Dark: 'Dark' } as const;
export type Theme = (typeof Theme)[keyof typeof Theme];

/** The theme around the caller; an explicit value wins. */
export const useDarkMode = (explicit?: boolean): boolean => useDarkModeTheme(explicit).darkMode;

/** Hands the theme to a component that only knows it as a property. */
export function withDarkMode<Props extends object>(Component: ComponentType<Props & { darkMode?: boolean }>) {
	const WithDarkMode = (props: Props & { darkMode?: boolean }) => <Component darkMode={useDarkMode()} {...props} />;
	WithDarkMode.displayName = `WithDarkMode(${nameOfComponent(Component)})`;
	return WithDarkMode;
}

/** Sets the theme of a part of the window, as long as the setting is enabled. */
export function ThemeProvider({
	theme: { enabled, theme },
	children,
}: {
	theme: { enabled: boolean; theme: Theme };
	children?: ReactNode;
}) {
	return enabled ? <PalisadeProvider darkMode={theme === Theme.Dark}>{children}</PalisadeProvider> : children;
}

const darkSystem = matchMedia('(prefers-color-scheme: dark)');

function followSystem(onChange: () => void) {
	darkSystem.addEventListener('change', onChange);
	return () => darkSystem.removeEventListener('change', onChange);
}

/** The theme of the operating system, unless one is given. */
export function useSystemDarkMode(darkMode?: boolean): boolean {
	const isSystemDark = useSyncExternalStore(followSystem, () => darkSystem.matches);
	return darkMode ?? isSystemDark;
}
