import type { Document } from '@gannet/document-model';
import { useMemo } from 'react';
import { getDocumentInsights } from './document-insights';

export function useInsights(doc: Document) {
	return useMemo(() => {
		const insights = getDocumentInsights(doc);
		return insights.length > 0 ? insights : undefined;
	}, [doc]);
}
