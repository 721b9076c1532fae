import { createContext, type ReactNode, type Ref, useCallback, useContext, useMemo, useState } from 'react';
import { PortalContainersProvider, usePortalContainers } from './provider';

/** Where a popover lives: in place, in an element elsewhere in the document, or in the browser's top layer. */
export const RenderMode = { Inline: 'inline', Portal: 'portal', TopLayer: 'top-layer' } as const;
export type RenderMode = (typeof RenderMode)[keyof typeof RenderMode];

/** Whether the browser itself closes a popover of the top layer on Escape and outside clicks. */
export const DismissMode = { Auto: 'auto', Manual: 'manual' } as const;
export type DismissMode = (typeof DismissMode)[keyof typeof DismissMode];

export interface PopoverTransitions {
	onEnter?: () => void;
	onEntering?: () => void;
	onEntered?: () => void;
	onExit?: () => void;
	onExiting?: () => void;
	onExited?: () => void;
}

export interface PopoverRenderSettings {
	renderMode?: RenderMode;
	/** Top layer only. */
	dismissMode?: DismissMode;
	/** Top layer only. */
	onToggle?: (event: ToggleEvent) => void;
	/** Portal only: class of the element that the portal creates. */
	portalClassName?: string;
	/** Portal only: element to render into, in place of a created one. */
	portalContainer?: HTMLElement | null;
	/** Portal only: receives the portal's element. */
	portalRef?: Ref<HTMLElement>;
	/** The scrolling element that holds the reference element. */
	scrollContainer?: HTMLElement | null;
}

/** What an enclosing component can settle for the popovers below it. */
export interface PopoverSettings extends PopoverRenderSettings, PopoverTransitions {
	/** Ignored in the top layer. */
	popoverZIndex?: number;
	/** Gap to the reference element in pixels; 0 counts as not given. */
	spacing?: number;
}

const PopoverOpenContext = createContext({
	isPopoverOpen: false,
	setIsPopoverOpen: (_isOpen: boolean) => {},
});
const PopoverDefaultsContext = createContext<PopoverSettings>({});

/**
 * Lets popovers tell the component around them that one is open, so that it leaves Escape to them. Each says once that
 * it opened and once that it closed: a tooltip that goes doesn't hide the menu that stays.
 */
export function PopoverProvider({ children }: { children?: ReactNode }) {
	const [open, setOpen] = useState(0);
	const isPopoverOpen = open > 0;
	const setIsPopoverOpen = useCallback((isOpen: boolean) => setOpen(count => count + (isOpen ? 1 : -1)), []);
	const value = useMemo(() => ({ isPopoverOpen, setIsPopoverOpen }), [isPopoverOpen, setIsPopoverOpen]);
	return <PopoverOpenContext value={value}>{children}</PopoverOpenContext>;
}
PopoverProvider.displayName = 'PopoverProvider';

export function PopoverPropsProvider({ children, ...settings }: PopoverSettings & { children?: ReactNode }) {
	const enclosing = usePortalContainers();
	return (
		<PopoverDefaultsContext value={settings}>
			<PortalContainersProvider
				popover={{
					portalContainer: settings.portalContainer || enclosing.portalContainer,
					scrollContainer: settings.scrollContainer || enclosing.scrollContainer,
				}}
			>
				{children}
			</PortalContainersProvider>
		</PopoverDefaultsContext>
	);
}
PopoverPropsProvider.displayName = 'PopoverPropsProvider';

export const usePopoverOpenState = () => useContext(PopoverOpenContext);
export const usePopoverDefaults = () => useContext(PopoverDefaultsContext);
