import { fontFamilies } from '@gannet/gannet-components/page';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { CollectionNode } from './collection-node';
import { edgeColors, edgeWidth, themes } from './diagram-canvas';
import { drawEdge } from './edge-path';
import { getDiagramBounds, getNodeSize } from './node-size';
import type { DiagramEdge, DiagramNode } from './records';

/** Room for edges that go round a node at the rim. */
const margin = 48;

/** Pixels of a picture that every browser can make. */
const maxSide = 16_384;
const maxArea = 100_000_000;

/** A PNG of the whole diagram, at twice its size where that isn't too large. */
export async function captureDiagram(nodes: readonly DiagramNode[], edges: readonly DiagramEdge[]): Promise<Blob> {
	const bounds = getDiagramBounds(nodes);
	const width = Math.ceil(bounds.width) + 2 * margin;
	const height = Math.ceil(bounds.height) + 2 * margin;
	const scale = Math.min(2, maxSide / Math.max(width, height), Math.sqrt(maxArea / (width * height)));
	const canvas = new OffscreenCanvas(width * scale, height * scale);
	const context = canvas.getContext('2d');
	if (!context) throw new Error('The picture is too large');
	context.scale(scale, scale);
	context.fillStyle = '#fff';
	context.fillRect(0, 0, width, height);
	context.translate(margin - bounds.x, margin - bounds.y);
	drawEdges(context, nodes, edges);
	await drawNodes(context, nodes, scale);
	return canvas.convertToBlob();
}

function drawEdges(
	context: OffscreenCanvasRenderingContext2D,
	nodes: readonly DiagramNode[],
	edges: readonly DiagramEdge[],
) {
	const places = new Map(nodes.map(({ id, position }) => [id, position]));
	context.strokeStyle = edgeColors.light;
	context.lineWidth = edgeWidth;
	for (const edge of edges) {
		const [from, to] = [places.get(edge.source), places.get(edge.target)];
		if (from && to) for (const path of Object.values(drawEdge(from, to, edge))) context.stroke(new Path2D(path));
	}
}

/** Each collection is a picture of its own, so that the window can be used in between. */
async function drawNodes(context: OffscreenCanvasRenderingContext2D, nodes: readonly DiagramNode[], scale: number) {
	const page = document.createElement('div');
	page.className = themes.light;
	const root = createRoot(page);
	flushSync(() => root.render(nodes.map(node => <CollectionNode key={node.id} node={node} />)));
	const style = document.createElement('style');
	style.textContent = getStyles(page);
	const elements = [...(page.cloneNode(true) as HTMLElement).children];
	root.unmount();
	const serializer = new XMLSerializer();
	for (const [index, node] of nodes.entries()) {
		const frame = page.cloneNode() as HTMLElement;
		frame.style.cssText = `height: 100%; font-family: ${fontFamilies.default}`;
		frame.append(style, elements[index]);
		const { width, height } = getNodeSize(node);
		const image = new Image();
		image.src = toAddress(
			`<svg xmlns="http://www.w3.org/2000/svg" width="${width * scale}" height="${height * scale}" viewBox="0 0 ${width} ${height}"><foreignObject width="100%" height="100%">${serializer.serializeToString(frame)}</foreignObject></svg>`,
		);
		await image.decode();
		context.drawImage(image, node.position.x, node.position.y, width, height);
	}
}

/** Pictures know no style sheet of the window, so they bring along the rules for their classes. */
function getStyles(page: HTMLElement): string {
	const classes = new Set([page, ...page.querySelectorAll('[class]')].flatMap(({ classList }) => [...classList]));
	const isUsed = (rule: CSSRule) =>
		rule instanceof CSSStyleRule && (rule.selectorText.match(/(?<=\.)[\w-]+/g) ?? []).every(name => classes.has(name));
	const rules = [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules]);
	return rules
		.filter(isUsed)
		.map(({ cssText }) => cssText)
		.join('');
}

/** Names may have characters that XML and addresses can't take. */
const toAddress = (svg: string) =>
	`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg.replace(/[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu, ' '))}`;
