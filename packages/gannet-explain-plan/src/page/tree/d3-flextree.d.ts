/**
 * Declares the part of d3-flextree that the plan layout uses: flextree takes the settings and
 * gives a layout, whose hierarchy method wraps the data in nodes before the layout itself is
 * called to place them.
 */
declare module 'd3-flextree' {
	interface FlexNode<Data> {
		readonly data: Data;
		readonly parent: FlexNode<Data> | null;
		readonly children?: FlexNode<Data>[];
		/** The middle. */
		readonly x: number;
		/** The upper edge. */
		readonly y: number;
		readonly extents: { readonly left: number; readonly right: number; readonly bottom: number };
		descendants(): FlexNode<Data>[];
	}

	interface Layout<Data> {
		(tree: FlexNode<Data>): FlexNode<Data>;
		hierarchy(data: Data): FlexNode<Data>;
	}

	export function flextree<Data>(settings: {
		children(data: Data): readonly Data[];
		nodeSize(node: FlexNode<Data>): [width: number, height: number];
		spacing: number;
	}): Layout<Data>;
}
