// Second names of things that both the kit's own components and the product's library were written against.
export {
	useLayoutEffect as useBrowserLayoutEffect,
	useLayoutEffect as useLayoutPhaseEffect,
	useLayoutEffect as useSafeLayoutEffect,
} from 'react';
export {
	descendantAtIndex as descendantAt,
	descendantById as findDescendantById,
	makeDescendantsContext as createDescendantsRegistry,
	useDescendantsList as useDescendantList,
	useRegisteredDescendant as useRegisterDescendant,
} from './descendants/descendants';
export { reportMissingAriaLabel as checkAccessibleName } from './descendants/report-missing-aria-label';
export { isElementOfComponent as hasDisplayName, textOfNode as childrenText } from './foundation/elements';
export { wrapNativeEvent as makeSyntheticEvent } from './foundation/events';
export {
	useScrollIntoContainer as useScrollIntoView,
	useVerticalRoom as useFreeVerticalSpace,
	useVerticalRoom as useSpaceAroundElement,
} from './foundation/layout-hooks';
export {
	useDomListener as useEventSubscription,
	useDomListener as useListener,
	useEscapeKeyHandler as useOnEscape,
	useMutationWatch as useMutationWatcher,
} from './foundation/listener-hooks';
export { onceLogger as kitConsole, onceLogger as onceConsole } from './foundation/once-logger';
export {
	definePolymorphic as defineHrefAwarePolymorphic,
	definePolymorphic as makePolymorphicComponent,
	useHrefAwareTag as useInferredPolymorphElement,
	useHrefAwareTag as useInferredAsElement,
	usePolymorphicTag as usePolymorphElement,
	usePolymorphicTag as useAsElement,
} from './foundation/polymorph';
export {
	PortalContainersProvider as PopoverContainersProvider,
	Theme as ThemeName,
	themeFromDarkMode as getThemeName,
	useBaseFontSize as useContextFontSize,
	useDarkModeTheme as useKitDarkMode,
	useMigrationSettings as useMigrationFlags,
	usePortalContainers as usePopoverPortalContainer,
	usePortalContainers as usePopoverContainers,
	useUsingKeyboard as useKeyboardUse,
} from './foundation/provider';
export {
	useOwnOrForwardedRef as useSharedForwardedRef,
	useOwnOrForwardedRef as useCombinedRef,
} from './foundation/ref-hooks';
export {
	uniqueClassName as makeKitClassName,
	uniqueClassName as newMarkerClassName,
} from './foundation/unique-class-name';
export {
	useBlurValidation as useValidationHandlers,
	useStateWithGetter as useMirroredState,
	useStateWithGetter as useStateWithRef,
} from './foundation/value-hooks';
export { MenuStateContext as MenuContext } from './menu/menu-context';
export { borderRadii as legacySpacing } from './tokens/tokens';
export { useBodyFontSize as useTextSize } from './typography/typography';
