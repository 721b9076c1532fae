/*
 * Derives what the canvas draws, nodes and edges, from the current edits of a diagram and its
 * selection. Both getters build the model from the same edits, and edges refer to nodes by
 * namespace and to fields by row number. Those row numbers hold because nodes and row lookups take
 * their fields from the same schema conversion.
 */
import {
	buildModelFromEdits,
	type DiagramCollection,
	memoizeByIdentity,
	type RelationshipEnd,
} from '@gannet/data-model-log';
import { Namespace } from '@gannet/veltodb-ns';
import { type NodeField, nodeFieldsFromSchema } from '../../node-fields';
import type { DiagramState } from '../state/diagram-reducer';

export interface DiagramNode {
	/** The namespace of the collection. */
	readonly id: string;
	readonly type: 'collection';
	readonly position: { readonly x: number; readonly y: number };
	readonly title: string;
	readonly fields: readonly NodeField[];
	readonly selected: boolean;
}

export type Marker = 'one' | 'many';

export interface DiagramEdge {
	readonly id: string;
	/** The ids of nodes; empty while an end isn't chosen. */
	readonly source: string;
	readonly target: string;
	/** The rows that it connects; -1 is the title. */
	readonly sourceRow: number;
	readonly targetRow: number;
	readonly markerStart: Marker;
	readonly markerEnd: Marker;
	readonly selected: boolean;
}

interface NodeLooks {
	/** The way to the field whose row is marked. */
	highlight?: readonly string[];
	selected?: boolean;
}

const createNode = (
	{ ns, jsonSchema, displayPosition: [x, y] }: DiagramCollection,
	{ highlight, selected = false }: NodeLooks,
): DiagramNode => ({
	id: ns,
	type: 'collection',
	position: { x, y },
	title: new Namespace(ns).collection,
	fields: nodeFieldsFromSchema(jsonSchema, highlight),
	selected,
});

/** Most nodes stay as they are from one edit to the next, and aren't drawn again then. */
const createPlainNode = memoizeByIdentity((collection: DiagramCollection) => createNode(collection, {}));

/**
 * A node with looks goes round the cache, which knows a collection by its identity alone and would
 * give a selected node back after the selection has gone.
 */
export const diagramNodeFromCollection = (collection: DiagramCollection, looks: NodeLooks = {}): DiagramNode =>
	looks.highlight || looks.selected ? createNode(collection, looks) : createPlainNode(collection);

type ShownDiagram = Pick<DiagramState, 'edits' | 'selectedItems'>;

export function getDiagramNodes({ edits, selectedItems }: ShownDiagram): DiagramNode[] {
	const { collections, relationships } = buildModelFromEdits(edits.current);
	const isSelected = (type: 'collection' | 'relationship', id: string) =>
		selectedItems?.type === type && selectedItems.id === id;
	// Without a selected relationship there are no ends, and no field is marked. Where both ends
	// lie in one collection, findLast marks the foreign one.
	const ends = relationships.find(({ id }) => isSelected('relationship', id))?.relationship ?? [];
	return collections.map(collection =>
		diagramNodeFromCollection(collection, {
			highlight: ends.findLast(({ ns }) => ns === collection.ns)?.fields ?? undefined,
			selected: isSelected('collection', collection.ns),
		}),
	);
}

/** The row of a field, found from the outermost document inwards. */
function findRow(collection: DiagramCollection | undefined, path: RelationshipEnd['fields']): number {
	const rows = collection ? createPlainNode(collection).fields : [];
	let row = -1;
	for (const [depth, name] of (path ?? []).entries()) {
		const start = row;
		// Each name is sought below the row of its parent, at its own depth. With the rows _id,
		// customer and id (depth 1), the path customer, id gives row 1 and then row 2. A name that
		// isn't found gives -1, as an empty path or an unknown collection does, so the edge ends
		// at the title.
		row = rows.findIndex((field, index) => index > start && field.depth === depth && field.name === name);
		if (row < 0) return -1;
	}
	return row;
}

/**
 * Any cardinality but exactly 1 is drawn as many.
 */
const getMarker = ({ cardinality }: RelationshipEnd): Marker => (cardinality === 1 ? 'one' : 'many');

export function getDiagramEdges({ edits, selectedItems }: ShownDiagram): DiagramEdge[] {
	const { collections, relationships } = buildModelFromEdits(edits.current);
	const byNamespace = new Map(collections.map(collection => [collection.ns, collection]));
	return relationships.map(({ id, relationship: [local, foreign] }) => ({
		id,
		source: local.ns ?? '',
		target: foreign.ns ?? '',
		sourceRow: findRow(byNamespace.get(local.ns ?? ''), local.fields),
		targetRow: findRow(byNamespace.get(foreign.ns ?? ''), foreign.fields),
		markerStart: getMarker(local),
		markerEnd: getMarker(foreign),
		selected: selectedItems?.type === 'relationship' && selectedItems.id === id,
	}));
}
