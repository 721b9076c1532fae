import { rafraf } from '@gannet/gannet-components/page';
import { toBlob } from 'html-to-image';
import { createRoot } from 'react-dom/client';
import { canvasMargin, DiagramCanvas } from './diagram-canvas';
import { getDiagramBounds } from './node-size';
import type { DiagramEdge, DiagramNode } from './records';

/** Pixels of a picture that every browser can make. */
const maxSide = 16_384;
const maxArea = 100_000_000;

/** All that nodes and edges are styled with. To copy every property there is takes five times as long. */
const styleProperties = [
	'display position top right bottom left z-index transform transform-origin visibility',
	'width height min-width min-height box-sizing margin-left padding-top padding-right padding-bottom padding-left',
	'align-items column-gap flex-shrink overflow-x overflow-y',
	'color background-color box-shadow border-bottom-color border-bottom-style border-bottom-width',
	'border-top-left-radius border-top-right-radius border-bottom-left-radius border-bottom-right-radius',
	'font-family font-size font-weight line-height text-overflow text-wrap-mode overflow-wrap',
	'd fill fill-rule clip-rule stroke stroke-opacity stroke-width',
].join(' ');

/** A PNG of the whole diagram, at twice its size where that isn't too large. */
export async function captureDiagram(nodes: readonly DiagramNode[], edges: readonly DiagramEdge[]): Promise<Blob> {
	const bounds = getDiagramBounds(nodes);
	const width = Math.ceil(bounds.width) + 2 * canvasMargin;
	const height = Math.ceil(bounds.height) + 2 * canvasMargin;
	const container = document.body.appendChild(document.createElement('div'));
	container.inert = true;
	Object.assign(container.style, {
		position: 'fixed',
		top: '100vh',
		left: '100vw',
		width: `${width}px`,
		height: `${height}px`,
	});
	const root = createRoot(container);
	try {
		root.render(
			<DiagramCanvas
				nodes={nodes}
				edges={edges}
				title=""
				isDarkMode={false}
				onlyRenderVisibleElements={false}
				defaultViewport={{ x: canvasMargin - bounds.x, y: canvasMargin - bounds.y, zoom: 1 }}
			/>,
		);
		// Once for the canvas, once for the edges, which follow the nodes.
		await new Promise(rafraf);
		await new Promise(rafraf);
		const viewport = container.querySelector<HTMLElement>('.react-flow__viewport');
		if (!viewport) throw new Error('Diagram element not found');
		const picture = await toBlob(viewport, {
			backgroundColor: '#fff',
			width,
			height,
			pixelRatio: Math.min(2, maxSide / Math.max(width, height), Math.sqrt(maxArea / (width * height))),
			includeStyleProperties: styleProperties.split(' '),
			style: { width: `${width}px`, height: `${height}px` },
		});
		if (!picture) throw new Error('The picture is too large');
		return picture;
	} finally {
		root.unmount();
		container.remove();
	}
}
