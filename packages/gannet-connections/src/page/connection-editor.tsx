import { lazy, Suspense } from 'react';
import { useEditedConnection } from './hooks';

/** Loads what only people who edit a connection or open one need. */
export const loadConnectionEditor = () => Promise.all([import('./edit-connection-modal'), import('./prepare-options')]);

const EditConnectionModal = lazy(async () => ({ default: (await loadConnectionEditor())[0].EditConnectionModal }));

/** The editor of connections, from the first one on that is edited */
export function ConnectionEditor() {
	const { item } = useEditedConnection();
	return (
		item && (
			<Suspense>
				<EditConnectionModal />
			</Suspense>
		)
	);
}
