import type { Document, Element } from '@gannet/document-model';
import { getIdText } from './document-id';

/** Opens the fields again that were open before: whoever reads deep inside of documents goes on there. */
export function keepOpenFields(before: readonly Document[], found: readonly Document[]): void {
	const byId = new Map(before.filter(document => document.get('_id')).map(document => [getIdText(document), document]));
	for (const document of found) {
		const earlier = byId.get(getIdText(document));
		if (earlier) openAlike(earlier, document);
	}
}

function openAlike(before: Document | Element, now: Document | Element) {
	now.expanded = before.expanded;
	now.maxVisibleElementsCount = before.maxVisibleElementsCount;
	for (const field of before.elements?.existing ?? []) {
		const same = field.expanded ? now.elements?.get(field.currentKey) : undefined;
		if (same?.elements) openAlike(field, same);
	}
}
