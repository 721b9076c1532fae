/*
 * Keeps a map from elements to React nodes in a store; draw and remove replace the map, and
 * DrawnPortals renders each entry as a portal into its element.
 */
import { StateStore, useStoreState } from '@gannet/gannet-app-registry/page';
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';

interface Drawing {
	key: number;
	node: ReactNode;
}

/** What React draws into elements that belong to the grid, with everything around the table as its context. */
export class Portals extends StateStore<{ drawings: ReadonlyMap<HTMLElement, Drawing> }> {
	#lastKey = 0;

	constructor() {
		super({ drawings: new Map() });
	}

	draw(element: HTMLElement, node: ReactNode) {
		// An element that is drawn again keeps its key, so React can update its portal and keep
		// the state inside; after a remove it gets a new number and starts afresh.
		const key = this.state.drawings.get(element)?.key ?? ++this.#lastKey;
		this.setState({ drawings: new Map(this.state.drawings).set(element, { key, node }) });
	}

	remove(element: HTMLElement) {
		const drawings = new Map(this.state.drawings);
		drawings.delete(element);
		this.setState({ drawings });
	}
}

export function DrawnPortals({ portals }: { portals: Portals }) {
	const { drawings } = useStoreState(portals);
	return Array.from(drawings, ([element, { key, node }]) => createPortal(node, element, String(key)));
}
