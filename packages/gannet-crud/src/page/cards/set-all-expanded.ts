import type { Document } from '@gannet/document-model';

/** Shows or hides the inner fields of every document. */
export function setAllExpanded(docs: readonly Document[], expanded: boolean): void {
	for (const doc of docs) {
		if (doc.expanded !== expanded) expanded ? doc.expand() : doc.collapse();
	}
}
