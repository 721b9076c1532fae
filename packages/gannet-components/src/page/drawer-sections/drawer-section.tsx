/*
 * Registers a section with the drawer's registry and draws its children through a portal into the
 * element that the drawer keeps for its `id`. The way there is a round trip: the effect reports
 * the settings, the anchor draws a target for them, and that target comes back through context.
 */
import { type ReactNode, useContext, useEffect, useLayoutEffect } from 'react';
import { createPortal } from 'react-dom';
import { drawerAnchorClassName } from './drawer-anchor';
import { DrawerRegistryContext, type DrawerSectionSettings, DrawerTargetsContext } from './drawer-content-provider';

export interface DrawerSectionProps extends DrawerSectionSettings {
	children?: ReactNode;
}

/** Adds a button to the window's drawer; the drawer shows the children, which keep the context of this place. */
export function DrawerSection({
	id,
	title,
	label,
	glyph,
	onClick,
	disabled,
	order,
	autoOpen = false,
	children,
}: DrawerSectionProps) {
	const { updateSection, removeSection } = useContext(DrawerRegistryContext);
	// Missing until the anchor has drawn the target, so at first nothing is rendered.
	const target = useContext(DrawerTargetsContext).get(id);
	useLayoutEffect(() => {
		if (!document.querySelector(`.${drawerAnchorClassName}`)) {
			throw new Error('Can not use DrawerSection without DrawerAnchor being mounted on the page');
		}
	}, []);
	useEffect(() => {
		updateSection({ id, title, label, glyph, onClick, disabled, order, autoOpen });
	}, [updateSection, id, title, label, glyph, onClick, disabled, order, autoOpen]);
	// Kept apart from the update above: a changed title then replaces the entry where it stands,
	// instead of removing it and adding it at the end.
	useEffect(() => () => removeSection(id), [removeSection, id]);
	return target && createPortal(children, target);
}
