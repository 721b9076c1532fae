/*
 * Computes places for a diagram's nodes with ELK's layered algorithm, from left to right. Nodes
 * and edges are translated into ELK's graph, and of its result only ids and positions go back to
 * the caller.
 */
import ELK, { type LayoutOptions } from 'elkjs/lib/elk.bundled.js';
import type { DiagramLayout } from '../diagram-layout';

const layoutOptions: LayoutOptions = {
	'elk.algorithm': 'layered',
	'elk.direction': 'RIGHT',
	'elk.aspectRatio': '1.6',
	'elk.spacing.nodeNode': '60',
	'elk.spacing.componentComponent': '60',
	'elk.layered.spacing.nodeNodeBetweenLayers': '120',
	// What nothing connects stands in rows, in the order in which it came.
	'elk.layered.considerModelOrder.strategy': 'NODES_AND_EDGES',
	'elk.layered.considerModelOrder.components': 'MODEL_ORDER',
};

export const diagramLayout: DiagramLayout = {
	async layoutDiagram(nodes, edges) {
		const { children = [] } = await new ELK().layout({
			id: 'diagram',
			layoutOptions,
			children: nodes.map(({ id, width, height }) => ({ id, width, height })),
			edges: edges.map(({ id, source, target }) => ({ id, sources: [source], targets: [target] })),
		});
		// ELK's types leave coordinates and children optional, so a missing coordinate counts as 0
		// and missing children give an empty list.
		return children.map(({ id, x = 0, y = 0 }) => ({ id, position: { x, y } }));
	},
};
