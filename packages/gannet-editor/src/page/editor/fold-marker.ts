/** The arrow beside a line that can be folded. The theme draws it. */
export function createFoldMarker(isOpen: boolean): HTMLElement {
	const marker = document.createElement('span');
	marker.className = isOpen ? 'foldMarker' : 'foldMarker folded';
	marker.title = isOpen ? 'Fold line' : 'Unfold line';
	return marker;
}
