import {
	DismissMode,
	type PopoverRenderSettings,
	type PopoverSettings,
	RenderMode,
} from '../foundation/popover-context';

/** Of the settings for a popover, those that matter to its render mode. */
export function popoverRenderModeProps(settings: PopoverRenderSettings): PopoverRenderSettings {
	const { renderMode, dismissMode, onToggle, portalClassName, portalContainer, portalRef, scrollContainer } = settings;
	if (renderMode === RenderMode.Inline) return { renderMode };
	if (renderMode === RenderMode.Portal) {
		return { renderMode, portalClassName, portalContainer, portalRef, scrollContainer };
	}
	return { dismissMode, onToggle, renderMode };
}

/** What can be settled for the popover of a component that closes it by itself. */
export interface OwnPopoverSettings extends Omit<PopoverRenderSettings, 'dismissMode' | 'onToggle'> {
	popoverZIndex?: number;
}

/** Takes the settings for its popover out of such a component's properties. */
export function splitPopoverSettings<Props extends OwnPopoverSettings>({
	renderMode = RenderMode.TopLayer,
	portalClassName,
	portalContainer,
	portalRef,
	scrollContainer,
	popoverZIndex,
	...rest
}: Props) {
	const place = { renderMode, portalClassName, portalContainer, portalRef, scrollContainer };
	const settings: PopoverSettings = {
		...popoverRenderModeProps({ ...place, dismissMode: DismissMode.Manual }),
		popoverZIndex,
	};
	return [settings, rest] as const;
}
