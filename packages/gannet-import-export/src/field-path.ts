/** One step into a document. */
export type PathSegment = { type: 'field'; name: string } | { type: 'index'; index: number };

/** The path as people write it, such as a[0].b. */
export const formatFieldPath = (path: readonly PathSegment[]): string =>
	path
		.map((segment, place) => (segment.type === 'index' ? `[${segment.index}]` : `${place ? '.' : ''}${segment.name}`))
		.join('');

/** The path without positions: what it has in common with the paths of the other elements of its lists. */
export const generalizeFieldPath = (path: string): string => path.replace(/\[\d+\]/g, '[]');
