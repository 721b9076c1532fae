/*
 * Shows the create dialog as `createNamespaceStore` describes it, with the same modal for
 * databases and collections. Submitting dispatches `createNamespace`, which closes the dialog
 * itself on success and leaves it open with an error on failure.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import { Banner, FormModal, Link } from '@gannet/gannet-components/page';
import { useEffect, useRef } from 'react';
import { CollectionFields } from './collection-fields';
import { isFilledIn } from './collection-form';
import { createNamespace, createNamespaceStore } from './store';

/** The dialog for a new database or collection */
export function CreateNamespaceModal() {
	const isVisible = createNamespaceStore.useSelector(state => state.isVisible);
	const request = createNamespaceStore.useSelector(state => state.request);
	const form = createNamespaceStore.useSelector(state => state.form);
	const isRunning = createNamespaceStore.useSelector(state => state.isRunning);
	const error = createNamespaceStore.useSelector(state => state.error);
	const dispatch = createNamespaceStore.useDispatch();
	const errorBanner = useRef<HTMLDivElement>(null);
	// Runs after the banner is rendered, when the ref is set. As it depends on the error object
	// and not on its message, a new error with the same words is scrolled to again.
	useEffect(() => {
		if (error) errorBanner.current?.scrollIntoView({ block: 'nearest' });
	}, [error]);

	const isDatabase = request.databaseName === null;
	const title = isDatabase ? 'Create Database' : 'Create Collection';
	// Blanks don't count as a name, because `createNamespace` trims them away. Within an existing
	// database "orders" is enough; a new database needs its own name too.
	const isNamed = form.collectionName.trim() !== '' && (!isDatabase || form.databaseName.trim() !== '');
	return (
		<FormModal
			open={isVisible}
			title={title}
			submitButtonText={title}
			submitDisabled={!isNamed || isRunning}
			onSubmit={() => dispatch(createNamespace())}
			onCancel={() => dispatch({ type: 'databases-collections/create-collection/Close' })}
			isEdited={isFilledIn(form, request.configuredKMSProviders)}
			data-testid="create-collection-modal"
		>
			<CollectionFields />
			{isDatabase && form.collectionName.trim() === '' && (
				<Banner>
					Before VeltoDB can save your new database, a collection name must also be specified at the time of creation.
					{'\u00a0'}
					<Link href={makerPage('/docs/manual/faq/fundamentals/#how-do-i-create-a-database-and-a-collection')}>
						More Information
					</Link>
				</Banner>
			)}
			{error && (
				<Banner
					ref={errorBanner}
					variant="danger"
					dismissible
					onClose={() => dispatch({ type: 'databases-collections/error/ClearError' })}
				>
					{error.message}
				</Banner>
			)}
		</FormModal>
	);
}
