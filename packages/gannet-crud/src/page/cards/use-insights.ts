/*
 * Gives a document's performance insights while the `showInsights` preference is on, and
 * `undefined` instead of an empty list.
 */
import type { Document } from '@gannet/document-model';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useMemo } from 'react';
import { getDocumentInsights } from './document-insights';

export function useInsights(doc: Document) {
	const isShown = usePreference('showInsights');
	return useMemo(() => {
		const insights = isShown ? getDocumentInsights(doc) : [];
		return insights.length > 0 ? insights : undefined;
	}, [isShown, doc]);
}
