import { serviceName } from '@gannet/ferrule-ipc';

export interface LayoutNode {
	id: string;
	width: number;
	height: number;
}

/** Finds places for the nodes of a diagram, from left to right, in the window's host. */
export interface DiagramLayout {
	layoutDiagram(
		nodes: readonly LayoutNode[],
		edges: readonly { id: string; source: string; target: string }[],
	): Promise<{ id: string; position: { x: number; y: number } }[]>;
}
export const diagramLayoutName = serviceName<DiagramLayout>('DiagramLayout');
