/*
 * Carries the kit's settings down the React tree: dark mode, base font size, whether the keyboard
 * is in use, the containers of popovers and the top layer switch. Each setting has a context, a
 * provider that fills it and a hook that reads it. `PalisadeProvider` ties them together: it reads
 * the enclosing values through the same hooks, puts its own properties over them and hands the
 * outcome to the single providers. Object values are memoized by their fields, so that readers
 * render again only when a field changes.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';

export const Theme = { Light: 'light', Dark: 'dark' } as const;
export type Theme = (typeof Theme)[keyof typeof Theme];

export const themeFromDarkMode = (darkMode: boolean): Theme => (darkMode ? Theme.Dark : Theme.Light);

interface DarkMode {
	contextDarkMode: boolean;
	setDarkMode: (darkMode: boolean) => void;
}

interface UsingKeyboard {
	usingKeyboard: boolean;
	setUsingKeyboard: (usingKeyboard: boolean) => void;
}

export interface PortalContainers {
	portalContainer?: HTMLElement | null;
	scrollContainer?: HTMLElement | null;
}

interface MigrationSettings {
	/** Puts every popover into the browser's top layer, whatever it asks for. */
	forceUseTopLayer: boolean;
}

type WithChildren<T = unknown> = T & { children?: ReactNode };

const noContainers: PortalContainers = {};

const DarkModeContext = createContext<DarkMode>({ contextDarkMode: false, setDarkMode() {} });
const TypographyContext = createContext(14);
/**
 * Undefined means that no provider is above: `UsingKeyboardProvider` then starts a listener, and
 * `useUsingKeyboard` falls back to `keyboardByDefault`.
 */
const UsingKeyboardContext = createContext<UsingKeyboard | undefined>(undefined);
const PortalContainersContext = createContext(noContainers);
const MigrationContext = createContext<MigrationSettings>({ forceUseTopLayer: false });

export function DarkModeProvider({ contextDarkMode, setDarkMode, children }: WithChildren<DarkMode>) {
	const value = useMemo(() => ({ contextDarkMode, setDarkMode }), [contextDarkMode, setDarkMode]);
	return <DarkModeContext value={value}>{children}</DarkModeContext>;
}
DarkModeProvider.displayName = 'DarkModeProvider';

export function TypographyProvider({ baseFontSize = 14, children }: WithChildren<{ baseFontSize?: number }>) {
	return <TypographyContext value={baseFontSize}>{children}</TypographyContext>;
}
TypographyProvider.displayName = 'TypographyProvider';

/**
 * Only these keys count as a return to the keyboard. Typing letters into a field after a click
 * leaves `usingKeyboard` false.
 */
const navigationKeys = new Set(['Tab', 'ArrowLeft', 'ArrowUp', 'ArrowRight', 'ArrowDown']);

function UsingKeyboardListener({ children }: WithChildren) {
	const [usingKeyboard, setUsingKeyboard] = useState(true);
	useEffect(() => {
		// Just the event that can flip the state is listened for: a press of the mouse while it is
		// true, a key while it is false. Each flip runs the effect again, which swaps the
		// listeners.
		const type = usingKeyboard ? 'mousedown' : 'keydown';
		const listener = (event: Event) => {
			if (event instanceof KeyboardEvent && !navigationKeys.has(event.key)) return;
			setUsingKeyboard(!usingKeyboard);
		};
		document.addEventListener(type, listener);
		return () => document.removeEventListener(type, listener);
	}, [usingKeyboard]);
	const value = useMemo(() => ({ usingKeyboard, setUsingKeyboard }), [usingKeyboard]);
	return <UsingKeyboardContext value={value}>{children}</UsingKeyboardContext>;
}

/** One provider listens for the whole window; those inside it, of which every field brings one, hand its answer on. */
export function UsingKeyboardProvider({ children }: WithChildren) {
	// The test is for the context object, not for its `usingKeyboard`, so an enclosing provider is
	// found even while the mouse is in use.
	return useContext(UsingKeyboardContext) ? children : <UsingKeyboardListener>{children}</UsingKeyboardListener>;
}
UsingKeyboardProvider.displayName = 'UsingKeyboardProvider';

export function PortalContainersProvider({
	popover = noContainers,
	children,
}: WithChildren<{ popover?: PortalContainers }>) {
	// The fields are taken out because callers build a new `popover` object at each render; the
	// memo must compare the elements themselves. Without `popover` both fields are undefined,
	// which hides the enclosing containers instead of passing them on.
	const { portalContainer, scrollContainer } = popover;
	const value = useMemo(() => ({ portalContainer, scrollContainer }), [portalContainer, scrollContainer]);
	return <PortalContainersContext value={value}>{children}</PortalContainersContext>;
}
PortalContainersProvider.displayName = 'PortalContainersProvider';

export function MigrationProvider({ forceUseTopLayer, children }: WithChildren<MigrationSettings>) {
	const value = useMemo(() => ({ forceUseTopLayer }), [forceUseTopLayer]);
	return <MigrationContext value={value}>{children}</MigrationContext>;
}
MigrationProvider.displayName = 'MigrationProvider';

/** The enclosing settings; a `darkMode` of the component's own always wins. */
export function useDarkModeTheme(darkMode?: boolean | null) {
	const { contextDarkMode, setDarkMode } = useContext(DarkModeContext);
	// With `??` a `false` of the component's own beats a dark context, while null and undefined
	// leave the choice to the context.
	const isDark = darkMode ?? contextDarkMode;
	return { darkMode: isDark, theme: themeFromDarkMode(isDark), setDarkMode };
}

/**
 * Kept outside the hook, so that readers without a provider get the same object at every render.
 */
const keyboardByDefault: UsingKeyboard = { usingKeyboard: true, setUsingKeyboard() {} };

export const useBaseFontSize = () => useContext(TypographyContext);
export const useUsingKeyboard = () => useContext(UsingKeyboardContext) ?? keyboardByDefault;
export const usePortalContainers = () => useContext(PortalContainersContext);
export const useMigrationSettings = () => useContext(MigrationContext);

export interface PalisadeProviderProps {
	children?: ReactNode;
	darkMode?: boolean;
	baseFontSize?: number;
	popoverPortalContainer?: PortalContainers;
	forceUseTopLayer?: boolean;
}

/** Hands the kit's settings to everything below it. What isn't given comes from the enclosing provider. */
export function PalisadeProvider({
	children,
	darkMode,
	baseFontSize,
	popoverPortalContainer,
	forceUseTopLayer = false,
}: PalisadeProviderProps) {
	// Called without an argument, so that this is the enclosing value and not yet mixed with the
	// `darkMode` property.
	const enclosingDarkMode = useDarkModeTheme().darkMode;
	const enclosingFontSize = useBaseFontSize();
	// Replaced as a whole: a `popoverPortalContainer` that names only a `portalContainer` drops
	// the enclosing `scrollContainer`.
	const enclosingContainers = usePortalContainers();
	// Joined with `||` below, so an enclosing `true` can't be switched off further down, unlike
	// the other settings, where the nearer value wins.
	const migration = useMigrationSettings();

	// Whoever calls `setDarkMode` below changes the theme until the property or the enclosing value changes again.
	const [shown, setShown] = useState(darkMode ?? enclosingDarkMode);
	// The inputs that `shown` was last derived from.
	const [given, setGiven] = useState({ darkMode, enclosingDarkMode });
	// Setting state while rendering makes React start this component over before it renders the
	// children, so they never see the outdated theme. `given` must be updated too, or the
	// condition would stay true and the render would loop. Example: nothing given, enclosing
	// false, and `setDarkMode(true)` shows dark; later renders with the same inputs keep it, until
	// an input differs.
	if (given.darkMode !== darkMode || given.enclosingDarkMode !== enclosingDarkMode) {
		setGiven({ darkMode, enclosingDarkMode });
		setShown(darkMode ?? enclosingDarkMode);
	}

	return (
		<UsingKeyboardProvider>
			<PortalContainersProvider popover={popoverPortalContainer ?? enclosingContainers}>
				<TypographyProvider baseFontSize={baseFontSize ?? enclosingFontSize}>
					<DarkModeProvider contextDarkMode={shown} setDarkMode={setShown}>
						<MigrationProvider forceUseTopLayer={forceUseTopLayer || migration.forceUseTopLayer}>
							{children}
						</MigrationProvider>
					</DarkModeProvider>
				</TypographyProvider>
			</PortalContainersProvider>
		</UsingKeyboardProvider>
	);
}
PalisadeProvider.displayName = 'PalisadeProvider';
