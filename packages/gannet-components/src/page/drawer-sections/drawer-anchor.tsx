import { css, cx, DrawerDisplayMode, DrawerLayout, useDrawerToolbarContext } from '@gannet/kit/page';
import sortBy from 'lodash/sortBy';
import { type ReactNode, useCallback, useContext, useEffect, useMemo, useRef } from 'react';
import { rafraf } from '../interaction/rafraf';
import { DrawerRegistryContext, DrawerSectionsContext } from './drawer-content-provider';

export const drawerAnchorClassName = 'gannet-drawer-anchor';

const layoutStyle = css({
	'& > :first-child': { display: 'flex', alignItems: 'stretch', overflow: 'auto' },
	'& > :first-child > *': { flex: '1 1 auto', minWidth: 0 },
	// The drawer's border lies over that of the tabs above.
	'& > :nth-child(2)': { marginTop: -1 },
});
const emptyStyle = css({ transition: 'none', '& > :nth-child(2)': { animation: 'none' } });
const targetStyle = css({ minWidth: '100%', minHeight: '100%' });

/** The place in the drawer that a section fills. */
function SectionTarget({ id }: { id: string }) {
	const { setTarget } = useContext(DrawerRegistryContext);
	const ref = useCallback((element: HTMLElement | null) => setTarget(id, element), [id, setTarget]);
	return <div ref={ref} data-drawer-section={id} className={targetStyle} />;
}

function DrawerAnchorBridge({ children }: { children?: ReactNode }) {
	const { openDrawer, closeDrawer } = useDrawerToolbarContext();
	const { connect } = useContext(DrawerRegistryContext);
	// Connected while it is drawn, not in an effect: those of the children come first, and may open the drawer already.
	connect({ openDrawer, closeDrawer });
	return children;
}

/** Lays out its children beside the drawer that shows every mounted `DrawerSection`. */
export function DrawerAnchor({
	displayMode = DrawerDisplayMode.Embedded,
	children,
}: {
	displayMode?: DrawerDisplayMode;
	children?: ReactNode;
}) {
	const sections = useContext(DrawerSectionsContext);
	const { actions } = useContext(DrawerRegistryContext);
	const items = useMemo(
		() =>
			sortBy(sections, ({ order }) => order ?? Number.POSITIVE_INFINITY).map(({ order, autoOpen, ...item }) => ({
				...item,
				content: <SectionTarget key={item.id} id={item.id} />,
			})),
		[sections],
	);
	const known = useRef(new Set<string>());
	useEffect(() => {
		for (const { id, autoOpen } of sections) {
			if (autoOpen && !known.current.has(id)) rafraf(() => actions.openDrawer(id));
		}
		known.current = new Set(sections.map(({ id }) => id));
	}, [sections, actions]);
	return (
		<DrawerLayout
			displayMode={displayMode}
			toolbarData={items}
			className={cx(drawerAnchorClassName, layoutStyle, !items.length && emptyStyle)}
		>
			<DrawerAnchorBridge>{children}</DrawerAnchorBridge>
		</DrawerLayout>
	);
}
