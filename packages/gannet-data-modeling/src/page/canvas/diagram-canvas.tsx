/*
 * Shows collections and relationships with React Flow and reports clicks, moves and changes of the
 * view to its owner. Records from the owner are turned into flow nodes and edges; a copy of the
 * nodes in state follows a drag until the owner hands in new ones. Selection comes only from the
 * owner. Keys are handled beside the pointer and end in the same callbacks. The colors and the
 * edge width are exported because captureDiagram paints the same diagram without React Flow.
 */
import '@xyflow/react/base.css';
import { memoizeByIdentity } from '@gannet/data-model-log';
import { css, cx, palette } from '@gannet/gannet-components/page';
import {
	BaseEdge,
	type Edge,
	type EdgeProps,
	Handle,
	type Node,
	NodeChangeset,
	type NodeProps,
	Position,
	ReactFlow,
	type ReactFlowProps,
	ReactFlowProvider,
	useInternalNode,
	useViewportStore,
	type Viewport,
} from '@xyflow/react';
import { type FocusEvent, type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { CollectionNode } from './collection-node';
import { drawEdge } from './edge-path';
import { getNodeSize } from './node-size';
import type { DiagramEdge, DiagramNode } from './records';
import { useSelectionInView } from './use-selection-in-view';

type FlowNode = Node<{ node: DiagramNode }, 'collection'>;
type FlowEdge = Edge<{ edge: DiagramEdge }, 'relationship'>;

/**
 * Memoized by identity: a record that didn't change gives the same flow node, so moving one
 * collection doesn't make new objects for the others. The size is passed as measured too, since it
 * is calculated and needn't be read from the page. The position is handed on as the same object,
 * which handleKeyUp relies on.
 */
const toFlowNode = memoizeByIdentity((node: DiagramNode): FlowNode => {
	const size = getNodeSize(node);
	return {
		id: node.id,
		type: 'collection',
		position: node.position,
		selected: node.selected,
		data: { node },
		...size,
		measured: size,
		ariaLabel: node.title,
	};
});

const toFlowEdge = (edge: DiagramEdge): FlowEdge => ({
	id: edge.id,
	type: 'relationship',
	source: edge.source,
	target: edge.target,
	selected: edge.selected,
	data: { edge },
	ariaLabel: `Relationship from ${edge.source} to ${edge.target}`,
});

export const edgeWidth = 1.5;
/**
 * React Flow's own class for the line of an edge, so that its stroke rules also apply to the
 * markers at both ends.
 */
const edgeClass = 'react-flow__edge-path';

/**
 * Reads the places from React Flow's store rather than from the edge, so the line follows a node
 * while it is dragged. It draws nothing as long as one of its ends is unknown.
 */
function RelationshipEdge({ source, target, data }: EdgeProps<FlowEdge>) {
	const from = useInternalNode(source)?.internals.positionAbsolute;
	const to = useInternalNode(target)?.internals.positionAbsolute;
	if (!from || !to || !data) return null;
	const { line, start, end } = drawEdge(from, to, data.edge);
	return (
		<>
			<BaseEdge path={line} />
			<path className={edgeClass} d={start} data-marker={data.edge.markerStart} />
			<path className={edgeClass} d={end} data-marker={data.edge.markerEnd} />
		</>
	);
}

/**
 * Hidden but still laid out: with display none, React Flow would have no handle to measure.
 */
const handleStyle = css({ visibility: 'hidden' });

/**
 * Defined once outside the component, like edgeTypes: new component types in each render would
 * make React mount every node again.
 */
const nodeTypes = {
	collection: ({ data }: NodeProps<FlowNode>) => (
		<>
			<CollectionNode node={data.node} />
			{/* Without handles no edges are drawn, though these find their ends themselves. */}
			<Handle type="source" position={Position.Right} className={handleStyle} />
			<Handle type="target" position={Position.Left} className={handleStyle} />
		</>
	),
};
const edgeTypes = { relationship: RelationshipEdge };

const { black, blue, gray, white } = palette;
export const edgeColors = { light: gray.dark1, dark: gray.light1 };
/**
 * The edges get wider from afar to make up for the zoom: 5 pixels at 0.3 are 1.5 on the screen, as
 * wide as a near edge at full size.
 */
const canvasStyle = css({
	'--xy-edge-stroke': 'currentColor',
	'--xy-edge-stroke-selected': 'currentColor',
	'--xy-edge-stroke-width': edgeWidth,
	'&[data-is-far=true]': { '--xy-edge-stroke-width': 5 },
	'& .react-flow__edges svg': { color: 'var(--diagram-edge)' },
	'& .react-flow__edge:is(.selected, :focus-visible)': { color: 'var(--diagram-selection)' },
	'&:focus': { outline: 'none' },
	'& .react-flow__node': { borderRadius: 6 },
	'& .react-flow__node:focus-visible': { outline: '3px solid var(--diagram-selection)', outlineOffset: 2 },
	'& .react-flow__attribution a': { color: 'var(--diagram-secondary)' },
});
/**
 * Each theme sets the same variables, which the styles of nodes and edges read. A variable added
 * to one is needed in the other as well.
 */
export const themes = {
	light: css({
		'--xy-background-color': white,
		'--diagram-node': white,
		'--diagram-text': gray.dark3,
		'--diagram-secondary': gray.dark1,
		'--diagram-line': gray.light1,
		'--diagram-edge': edgeColors.light,
		'--diagram-selection': blue.base,
		'--diagram-preview': blue.light3,
	}),
	dark: css({
		'--xy-background-color': black,
		'--diagram-node': gray.dark3,
		'--diagram-text': gray.light2,
		'--diagram-secondary': gray.light1,
		'--diagram-line': gray.dark1,
		'--diagram-edge': edgeColors.dark,
		'--diagram-selection': blue.light1,
		'--diagram-preview': blue.dark2,
	}),
};

/**
 * Replaces React Flow's own descriptions, since the keys work differently here: handleKeyDown
 * sends Enter to the owner and uses Escape to end the selection.
 */
const keyboardHelp = {
	'node.a11yDescription.default':
		'Press Enter to see the details of the collection. The arrow keys move it then, and Escape ends that.',
	'edge.a11yDescription.default': 'Press Enter to see the details of the relationship.',
};

export interface DiagramCanvasProps {
	nodes: readonly DiagramNode[];
	edges: readonly DiagramEdge[];
	title: string;
	isDarkMode: boolean;
	/** Pixels; a pointer that goes less far has clicked. */
	nodeDragThreshold?: number;
	/**
	 * Matters only without defaultViewport, because only then is the diagram fitted into the view.
	 */
	fitViewOptions?: { maxZoom: number; minZoom: number };
	/** Without it the canvas begins with the whole diagram. */
	defaultViewport?: Viewport;
	/**
	 * Called when a movement of the view has ended, not at each step of it.
	 */
	onViewportChange?: (viewport: Viewport) => void;
	/**
	 * Also called for Enter or Space on a focused collection; onEdgeClick works alike.
	 */
	onNodeClick?: (id: string) => void;
	onEdgeClick?: (id: string) => void;
	/**
	 * Also called for Escape, whatever has the focus inside the canvas.
	 */
	onPaneClick?: () => void;
	/**
	 * Also called when an arrow key that moved a collection is released.
	 */
	onNodeDragStop?: (id: string, position: { x: number; y: number }) => void;
}

/** Collections and their relationships, to look at from near and far. The owner keeps their places and the selection. */
export const DiagramCanvas = (props: DiagramCanvasProps) => (
	<ReactFlowProvider>
		<Canvas {...props} />
	</ReactFlowProvider>
);

/** Whether somebody goes from one thing to the next by keyboard. They can only reach what is drawn. */
function useHasTabbed(): boolean {
	// Goes to true once and stays there. From then on Canvas draws what is out of view too, which
	// costs more but gives Tab something to reach.
	const [hasTabbed, setHasTabbed] = useState(false);
	useEffect(() => {
		const controller = new AbortController();
		const notice = ({ key }: globalThis.KeyboardEvent) => key === 'Tab' && setHasTabbed(true);
		// Listens in the capture phase, so that a handler further down that stops the event can't
		// hide the key.
		document.addEventListener('keydown', notice, { capture: true, signal: controller.signal });
		// Aborting the signal removes the listener.
		return () => controller.abort();
	}, []);
	return hasTabbed;
}

/** Where texts would be smaller than four pixels. */
const farZoom = 0.3;

function Canvas({
	nodes,
	edges,
	title,
	isDarkMode,
	nodeDragThreshold,
	fitViewOptions,
	defaultViewport,
	onViewportChange,
	onNodeClick,
	onEdgeClick,
	onPaneClick,
	onNodeDragStop,
}: DiagramCanvasProps) {
	// The canvas always gets the same functions: others would have every node drawn again whenever one moves.
	const latest = useRef({ onNodeClick, onEdgeClick, onPaneClick, onNodeDragStop, onViewportChange });
	// Has no dependencies, so it runs after every render and the stable functions below find the
	// callbacks of the latest one.
	useEffect(() => {
		latest.current = { onNodeClick, onEdgeClick, onPaneClick, onNodeDragStop, onViewportChange };
	});
	// The initializer runs once, so this object and its functions stay the same for as long as the
	// canvas is mounted. They must read the owner's callbacks through latest: a prop used directly
	// would remain that of the first render.
	const [events] = useState(
		(): ReactFlowProps<FlowNode, FlowEdge> => ({
			onNodeClick: (_event, { id }) => latest.current.onNodeClick?.(id),
			onEdgeClick: (_event, { id }) => latest.current.onEdgeClick?.(id),
			onPaneClick: () => latest.current.onPaneClick?.(),
			onNodeDragStop: (_event, { id, position }) => latest.current.onNodeDragStop?.(id, position),
			onMoveEnd: (_event, viewport) => latest.current.onViewportChange?.(viewport),
			onNodesChange(changes) {
				// Only moves are followed: the owner settles the selection, and sizes are fixed.
				const moves = changes.getByType('position');
				// The setter is declared further down, which works because this runs only on later
				// events. The update starts from the current nodes, since several changes can
				// arrive before the next render.
				if (moves.length > 0) setFlowNodes(current => new NodeChangeset<FlowNode>(moves).applyTo(current));
			},
		}),
	);
	// While a node is moved, only the canvas knows where it is.
	const [flowNodes, setFlowNodes] = useState(() => nodes.map(toFlowNode));
	// New nodes from the owner replace the copy, including places it wasn't told of. After a move
	// the owner must therefore hand in the new position, or the next nodes it passes put the
	// collection back.
	useEffect(() => setFlowNodes(nodes.map(toFlowNode)), [nodes]);
	const flowEdges = useMemo(() => edges.map(toFlowEdge), [edges]);
	const showEdge = useSelectionInView(nodes, edges);
	const hasTabbed = useHasTabbed();

	// React Flow writes the id of a node or edge into data-id. For any other target neither flag
	// is set, and the keys for opening details do nothing.
	const readTarget = ({ target }: KeyboardEvent) => {
		const { id = '' } = (target as HTMLElement).dataset;
		return { id, isNode: flowNodes.some(node => node.id === id), isEdge: edges.some(edge => edge.id === id) };
	};
	/** The canvas moves by itself to a collection that gets the focus by key, but not to a relationship. */
	const handleFocus = ({ target }: FocusEvent<HTMLElement>) => {
		const edge = edges.find(({ id }) => id === target.dataset.id);
		// A click focuses an edge as well, but :focus-visible usually matches only focus by
		// keyboard, so the view doesn't jump under the pointer.
		if (edge && target.matches(':focus-visible')) showEdge(edge);
	};
	const handleKeyDown = (event: KeyboardEvent) => {
		const { id, isNode, isEdge } = readTarget(event);
		// Escape comes before the target is looked at, so it works from anywhere on the canvas;
		// the other branches need a node or an edge.
		if (event.key === 'Escape') onPaneClick?.();
		else if (event.key !== 'Enter' && event.key !== ' ') return;
		else if (isNode) onNodeClick?.(id);
		else if (isEdge) onEdgeClick?.(id);
	};
	const handleKeyUp = (event: KeyboardEvent) => {
		// Waits for the key to be released: one held down moves the node many times, but the owner
		// hears of it once.
		const moved = event.key.startsWith('Arrow') && flowNodes.find(({ id }) => id === readTarget(event).id);
		// Compares objects, not coordinates. An untouched flow node still has the very position
		// object of its record, so an arrow key that moved nothing reports nothing.
		if (moved && moved.position !== moved.data.node.position) onNodeDragStop?.(moved.id, moved.position);
	};

	// The key codes set to null switch off React Flow's own deleting and selecting by key, which
	// would bypass the owner. A tabIndex of -1 lets focusCanvas focus the canvas without making it
	// a stop for Tab. What data-is-far gets is a boolean, so it changes only when the zoom crosses
	// the threshold.
	return (
		<ReactFlow
			{...events}
			aria-label={title}
			tabIndex={-1}
			data-is-far={useViewportStore(({ transform: [, , zoom] }) => zoom < farZoom)}
			className={cx(canvasStyle, themes[isDarkMode ? 'dark' : 'light'])}
			forceColorMode={isDarkMode ? 'dark' : 'light'}
			nodes={flowNodes}
			edges={flowEdges}
			nodeTypes={nodeTypes}
			edgeTypes={edgeTypes}
			onFocus={handleFocus}
			onKeyDown={handleKeyDown}
			onKeyUp={handleKeyUp}
			nodeDragThreshold={nodeDragThreshold}
			onlyRenderVisibleElements={!hasTabbed}
			nodesConnectable={false}
			selectNodesOnDrag={false}
			deleteKeyCode={null}
			selectionKeyCode={null}
			multiSelectionKeyCode={null}
			minZoom={0.1}
			defaultViewport={defaultViewport}
			fitView={!defaultViewport}
			fitViewOptions={fitViewOptions}
			ariaLabelConfig={keyboardHelp}
		/>
	);
}

/** Gives the focus to the canvas when what had it beside the canvas has gone. */
export const focusCanvas = () => document.querySelector<HTMLElement>('.react-flow')?.focus();
