import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { loadWhenDrawn } from '@gannet/gannet-components/page';

/** The sub-tab with the rules that the documents of a collection have to keep. */
export const ValidationTab: CollectionTabPlugin = {
	name: 'Validation',
	provider: ({ children }) => children,
	content: loadWhenDrawn(async () => (await import('./plugin')).GannetSchemaValidationPlugin),
	header: () => <span data-testid="validation-tab-title">Validation</span>,
};
