import type { Document, Element } from '@gannet/document-model';

/** Rows in a block: more than fit on a screen would be laid out for nothing, fewer make work of their own. */
const blockSize = 50;

/** Rows that the browser lays out together, or leaves alone while they are out of sight. */
export interface RowBlock {
	/** It stays the same when rows before it come or go. */
	key: string;
	/** The line number of the first row. */
	firstLine: number;
	elements: Element[];
}

/** What a document shows from top to bottom: blocks of rows, and after the members of an open element their end. */
type RowPart = RowBlock | { key: string; parent: Element };

/** An element opens and closes without moving others than those of its own block. */
export function getRowParts(document: Document): RowPart[] {
	const parts: RowPart[] = [];
	let line = 1;
	const add = (container: Document | Element) => {
		let block: RowBlock | undefined;
		const begin = (key: string) => {
			block = { key, firstLine: line, elements: [] };
			parts.push(block);
		};
		for (const [index, element] of container.getVisibleElements().entries()) {
			if (index % blockSize === 0) begin(`${container.uuid} ${index}`);
			block?.elements.push(element);
			line++;
			if (!element.expanded || !element.elements) continue;
			add(element);
			parts.push({ key: `${element.uuid} end`, parent: element });
			if ((index + 1) % blockSize !== 0) begin(`${element.uuid} after`);
		}
	};
	add(document);
	return parts;
}
