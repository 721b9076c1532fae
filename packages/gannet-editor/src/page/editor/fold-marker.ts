const paths = { open: 'M2 4l4 4 4-4', folded: 'M4 2l4 4-4 4' };

/** The arrow beside a line that can be folded. */
export function createFoldMarker(isOpen: boolean): HTMLElement {
	const marker = document.createElement('span');
	marker.className = 'foldMarker';
	marker.title = isOpen ? 'Fold line' : 'Unfold line';
	marker.innerHTML = `<svg width="12" height="12" viewBox="0 0 12 12" fill="none" stroke="currentColor" stroke-width="1.5" aria-hidden="true"><path d="${paths[isOpen ? 'open' : 'folded']}"/></svg>`;
	return marker;
}
