/*
 * Keeps track of which toolbar item the drawer shows and whether the drawer is open, and hands
 * both down through a context. The two are separate states because closing takes place in two
 * steps: the drawer closes at once, while its content stays until it has slid out. The shown item
 * is looked up by id in the current data, so changed titles and contents appear without opening it
 * again.
 */
import {
	createContext,
	type MouseEvent,
	type ReactNode,
	useContext,
	useEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import type { GlyphName } from '../icon/glyphs';
import { motionDurations } from '../tokens/tokens';

export interface DrawerToolbarItem {
	id: string;
	glyph: GlyphName;
	/** Names the button. */
	label: ReactNode;
	/** Heads the drawer while it shows this item. */
	title?: ReactNode;
	/** What the drawer shows. Without it the item is a plain button. */
	content?: ReactNode;
	onClick?: (event: MouseEvent) => void;
	disabled?: boolean;
}

interface DrawerToolbarState {
	openDrawer: (id: string) => void;
	closeDrawer: () => void;
	getActiveDrawerContent: () => DrawerToolbarItem | undefined;
	isDrawerOpen: boolean;
}

const DrawerToolbarContext = createContext<DrawerToolbarState | undefined>(undefined);

export function DrawerToolbarProvider({ data, children }: { data: DrawerToolbarItem[]; children?: ReactNode }) {
	const [activeId, setActiveId] = useState<string>();
	const [isOpen, setIsOpen] = useState(false);
	// At most one clearing is pending, as each new one cancels the one before. It is cancelled on
	// unmount too.
	const clearing = useRef<ReturnType<typeof setTimeout>>(undefined);
	useEffect(() => () => clearTimeout(clearing.current), []);

	const active = data.find(item => item.id === activeId);
	// An item that goes takes the open drawer with it.
	const isDrawerOpen = isOpen && active !== undefined;
	const context = useMemo<DrawerToolbarState>(
		() => ({
			openDrawer(id) {
				// An item without content is refused like an unknown id, and the state stays as it
				// was.
				if (!data.some(item => item.id === id && item.content)) {
					console.error(
						`No matching item found in the toolbar for the provided id: ${id}. Please verify that the id is correct.`,
					);
					return;
				}
				// Reopened during the slide, the drawer would otherwise lose the new item when the
				// old timer fires, and close again.
				clearTimeout(clearing.current);
				setIsOpen(true);
				setActiveId(id);
			},
			closeDrawer() {
				setIsOpen(false);
				clearTimeout(clearing.current);
				// The content leaves with the drawer, which slides out first.
				clearing.current = setTimeout(() => setActiveId(undefined), motionDurations.slower);
			},
			getActiveDrawerContent: () => active,
			isDrawerOpen,
		}),
		[data, active, isDrawerOpen],
	);
	return <DrawerToolbarContext value={context}>{children}</DrawerToolbarContext>;
}

/**
 * Throws outside the provider, which includes the children of a `DrawerLayout` without
 * `toolbarData`.
 */
export function useDrawerToolbarContext(): DrawerToolbarState {
	const context = useContext(DrawerToolbarContext);
	if (!context) throw new Error('useDrawerToolbarContext must be used within a DrawerToolbarProvider');
	return context;
}
