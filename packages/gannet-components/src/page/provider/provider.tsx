import { PalisadeProvider } from '@gannet/kit/page';
import { type ReactNode, useMemo, useState } from 'react';
import { ConfirmationModalArea } from '../confirmations/confirmation-area';
import { ContextMenuProvider } from '../context-menu/context-menu';
import { DrawerContentProvider } from '../drawer-sections/drawer-content-provider';
import { type GuideCueCallbacks, GuideCueProvider } from '../guide-cue/guide-cue-provider';
import { type SignalHooks, SignalHooksProvider } from '../signal-hooks/signal-hooks';
import { useSystemDarkMode } from '../theme/dark-mode';
import { RequiredURLSearchParamsProvider } from '../theme/maker-links';
import { StackedZIndexProvider } from '../theme/stacking';
import { ToastArea } from '../toasts/toast-area';

type SetElement = (element: HTMLElement | null) => void;

interface GannetComponentsProviderProps extends Partial<SignalHooks> {
	/** Without it the theme follows the operating system. */
	darkMode?: boolean;
	/** What links to the maker's site tell it: parameters "utm_source" and "utm_medium". */
	utmSource?: string;
	utmMedium?: string;
	/** How high dialogs lie above the window; toasts lie one higher. */
	stackedElementsZIndex?: number;
	/** Where popovers are drawn, until `portalContainerRef` receives another element. */
	popoverPortalContainer?: HTMLElement | null;
	/** Told of each guide cue that the user has read. */
	onNextGuideGue?: GuideCueCallbacks['onNext'];
	/** Told of the step at which the user left a group of guide cues. */
	onNextGuideCueGroup?: GuideCueCallbacks['onNextGroup'];
	/** Right clicks do what the browser makes of them. */
	disableContextMenus?: boolean;
	children?:
		| ReactNode
		| ((parts: { darkMode: boolean; portalContainerRef: SetElement; scrollContainerRef: SetElement }) => ReactNode);
}

/** Stands around a whole window and brings everything that the components below it rely on. */
export function GannetComponentsProvider({
	darkMode: ownDarkMode,
	utmSource,
	utmMedium,
	stackedElementsZIndex,
	popoverPortalContainer = null,
	disableContextMenus,
	onNextGuideGue,
	onNextGuideCueGroup,
	children,
	...signalHooks
}: GannetComponentsProviderProps) {
	const darkMode = useSystemDarkMode(ownDarkMode);
	const [portalContainer, portalContainerRef] = useState(popoverPortalContainer);
	const [scrollContainer, scrollContainerRef] = useState<HTMLElement | null>(null);
	const containers = useMemo(() => ({ portalContainer, scrollContainer }), [portalContainer, scrollContainer]);
	return (
		<PalisadeProvider darkMode={darkMode} popoverPortalContainer={containers}>
			<DrawerContentProvider>
				<StackedZIndexProvider zIndex={stackedElementsZIndex}>
					<RequiredURLSearchParamsProvider utmSource={utmSource} utmMedium={utmMedium}>
						<GuideCueProvider onNext={onNextGuideGue} onNextGroup={onNextGuideCueGroup}>
							<SignalHooksProvider {...signalHooks}>
								<ConfirmationModalArea>
									<ContextMenuProvider disabled={disableContextMenus}>
										<ToastArea>
											{typeof children === 'function'
												? children({ darkMode, portalContainerRef, scrollContainerRef })
												: children}
										</ToastArea>
									</ContextMenuProvider>
								</ConfirmationModalArea>
							</SignalHooksProvider>
						</GuideCueProvider>
					</RequiredURLSearchParamsProvider>
				</StackedZIndexProvider>
			</DrawerContentProvider>
		</PalisadeProvider>
	);
}
