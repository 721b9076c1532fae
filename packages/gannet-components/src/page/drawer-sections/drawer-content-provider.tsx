import type { DrawerToolbarItem } from '@gannet/kit/page';
import { createContext, type ReactNode, useContext, useState } from 'react';

export interface DrawerSectionSettings extends Omit<DrawerToolbarItem, 'content'> {
	/** Sections stand in this order; one without comes last. */
	order?: number;
	/** Opens the drawer when the section appears. */
	autoOpen?: boolean;
}

interface DrawerActions {
	openDrawer: (id: string) => void;
	closeDrawer: () => void;
}

interface DrawerRegistry {
	/** What components call, whether a drawer is there or not. */
	actions: DrawerActions;
	/** Hands over the actions of the drawer itself. */
	connect: (drawer: DrawerActions) => void;
	updateSection: (section: DrawerSectionSettings) => void;
	removeSection: (id: string) => void;
	/** Tells where in the drawer a section is shown. */
	setTarget: (id: string, element: HTMLElement | null) => void;
}

const nowhere: DrawerRegistry = {
	actions: { openDrawer() {}, closeDrawer() {} },
	connect() {},
	updateSection() {},
	removeSection() {},
	setTarget() {},
};

export const DrawerRegistryContext = createContext(nowhere);
export const DrawerSectionsContext = createContext<DrawerSectionSettings[]>([]);
export const DrawerTargetsContext = createContext<ReadonlyMap<string, HTMLElement | null>>(new Map());

/** Brings together the sections, which stand anywhere in the window, and the one drawer that shows them. */
export function DrawerContentProvider({ children }: { children?: ReactNode }) {
	const [sections, setSections] = useState<DrawerSectionSettings[]>([]);
	const [targets, setTargets] = useState<ReadonlyMap<string, HTMLElement | null>>(new Map());
	const [registry] = useState<DrawerRegistry>(() => {
		let drawer = nowhere.actions;
		return {
			actions: { openDrawer: id => drawer.openDrawer(id), closeDrawer: () => drawer.closeDrawer() },
			connect(next) {
				drawer = next;
			},
			updateSection: section =>
				setSections(list =>
					list.some(({ id }) => id === section.id)
						? list.map(known => (known.id === section.id ? section : known))
						: [...list, section],
				),
			removeSection: id => setSections(list => list.filter(section => section.id !== id)),
			setTarget: (id, element) => setTargets(known => new Map(known).set(id, element)),
		};
	});
	return (
		<DrawerRegistryContext value={registry}>
			<DrawerSectionsContext value={sections}>
				<DrawerTargetsContext value={targets}>{children}</DrawerTargetsContext>
			</DrawerSectionsContext>
		</DrawerRegistryContext>
	);
}

/** Opens and closes the drawer; without one nothing happens. Always the same object. */
export const useDrawerActions = (): DrawerActions => useContext(DrawerRegistryContext).actions;
