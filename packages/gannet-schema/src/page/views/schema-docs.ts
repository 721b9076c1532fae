import { makerPage } from '@gannet/gannet-build-settings';

/** Where to read more. */
export const schemaDocs = {
	analysis: makerPage('/docs/gannet/current/schema/'),
	sampling: makerPage('/docs/gannet/current/sampling/'),
	largeDocuments: makerPage('/docs/manual/data-modeling/design-antipatterns/bloated-documents/'),
};
