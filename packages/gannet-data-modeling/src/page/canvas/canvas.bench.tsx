/*
 * Measures how long a diagram with a long log takes from JSON text to nodes on the screen. A log
 * is generated and made into text before the clock starts; then it is parsed, checked, turned into
 * nodes and edges and rendered by the real canvas. The best of three rounds is set beside a fixed
 * number of milliseconds.
 */
import { type DataModelDescription, type DiagramEdit, dataModelDescriptionSchema } from '@gannet/data-model-log';
import type { Benchmark } from '@gannet/gannet-bench';
import { rafraf } from '@gannet/gannet-components/page';
import { createRoot } from 'react-dom/client';
import { DiagramCanvas } from './diagram-canvas';
import { getDiagramEdges, getDiagramNodes } from './records';

const now = '2027-01-01T10:00:00.000Z';
/**
 * Fields 0, 5 and 10 are objectId, the other twelve string.
 */
const properties = Object.fromEntries(
	Array.from({ length: 15 }, (_, index) => [`field${index}`, { bsonType: index % 5 ? 'string' : 'objectId' }]),
);

/** A diagram whose log has so many edits: places and relationships, in turn. */
function createDiagram(collectionCount: number, editCount: number): DataModelDescription {
	// Wraps around, so an index beyond the last collection still names one: with 50 collections,
	// 51 is collection1.
	const getNamespace = (index: number) => `shop.collection${index % collectionCount}`;
	// Twenty to a row: index 20 begins the second one at 0, 420.
	const collections = Array.from({ length: collectionCount }, (_, index) => ({
		ns: getNamespace(index),
		jsonSchema: { bsonType: 'object', properties },
		indexes: [],
		displayPosition: [(index % 20) * 320, Math.floor(index / 20) * 420] as const,
	}));
	const getEdit = (index: number): DiagramEdit => {
		const edit = { id: crypto.randomUUID(), timestamp: now };
		// The model has to come first, since the later edits refer to its collections.
		if (index === 0) return { ...edit, type: 'SetModel', model: { collections, relationships: [] } };
		const { ns, displayPosition } = collections[index % collectionCount] ?? {};
		// Each tenth edit falls through to a relationship. A log of 2,000 has one SetModel, 1,800
		// moves and 199 relationships. The moves lead to where the collection already stands, so
		// they cost replaying but leave the picture as it is.
		if (index % 10 && ns && displayPosition)
			return { ...edit, type: 'MoveCollection', ns, newPosition: displayPosition };
		const end = { cardinality: 1, fields: ['field1'] };
		const ends = [
			{ ...end, ns: getNamespace(index) },
			{ ...end, ns: getNamespace(index + 1) },
		] as const;
		const relationship = { id: crypto.randomUUID(), relationship: ends, isInferred: false };
		return { ...edit, type: 'AddRelationship', relationship };
	};
	const edits = Array.from({ length: editCount }, (_, index) => getEdit(index));
	return { id: 'a', name: 'Shop', connectionId: null, createdAt: now, updatedAt: now, edits };
}

/** Milliseconds from the text of a file until the diagram is painted. */
async function open(): Promise<number> {
	const text = JSON.stringify(createDiagram(50, 2000));
	const place = document.body.appendChild(document.createElement('div'));
	// React Flow fills its parent, so without a size there would be no room to draw in.
	Object.assign(place.style, { width: '1200px', height: '800px' });
	const root = createRoot(place);
	const start = performance.now();
	const { edits } = dataModelDescriptionSchema.parse(JSON.parse(text));
	const diagram = { edits: { current: edits, next: [] }, selectedItems: null };
	root.render(
		<DiagramCanvas nodes={getDiagramNodes(diagram)} edges={getDiagramEdges(diagram)} title="Shop" isDarkMode={false} />,
	);
	// Rendering isn't done when render returns, so each frame looks for the first node.
	while (!place.querySelector('.react-flow__node')) await new Promise(requestAnimationFrame);
	await new Promise(rafraf);
	const time = performance.now() - start;
	// Each round starts with a new element and root, so nothing drawn before can end the wait
	// early.
	root.unmount();
	place.remove();
	return time;
}

/** Whatever else the machine does makes some rounds look worse than they are. */
const findBest = async (run: () => Promise<number>) => Math.min(await run(), await run(), await run());

export default [
	{
		name: 'diagram: a log of 2,000 edits is read, replayed and painted',
		against: '300 ms',
		aim: 1,
		// The number beside is a constant, not a second measurement.
		run: async () => ({ ours: await findBest(open), beside: 300 }),
	},
] satisfies Benchmark[];
