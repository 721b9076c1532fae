// Second names of things that both the kit's own components and the product's library were written against.
export { useLayoutEffect as useBrowserLayoutEffect, useLayoutEffect as useLayoutPhaseEffect } from 'react';
export { descendantAtIndex as descendantAt } from './descendants/descendants';
export { isElementOfComponent as hasDisplayName, textOfNode as childrenText } from './foundation/elements';
export { wrapNativeEvent as makeSyntheticEvent } from './foundation/events';
export {
	useScrollIntoContainer as useScrollIntoView,
	useVerticalRoom as useFreeVerticalSpace,
} from './foundation/layout-hooks';
export {
	useDomListener as useEventSubscription,
	useMutationWatch as useMutationWatcher,
} from './foundation/listener-hooks';
export {
	definePolymorphic as defineHrefAwarePolymorphic,
	definePolymorphic as makePolymorphicComponent,
	useHrefAwareTag as useInferredPolymorphElement,
	usePolymorphicTag as usePolymorphElement,
} from './foundation/polymorph';
export {
	useDarkModeTheme as useKitDarkMode,
	usePortalContainers as usePopoverPortalContainer,
} from './foundation/provider';
export { useOwnOrForwardedRef as useSharedForwardedRef } from './foundation/ref-hooks';
export { uniqueClassName as makeKitClassName } from './foundation/unique-class-name';
export {
	useBlurValidation as useValidationHandlers,
	useStateWithGetter as useMirroredState,
} from './foundation/value-hooks';
export { borderRadii as legacySpacing } from './tokens/tokens';
