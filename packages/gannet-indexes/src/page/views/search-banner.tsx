import { buildSearchIndexesUrl } from '@gannet/connection-info';
import { Banner, Body, css, Link, spacing } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import type { ReactNode } from 'react';
import { indexesStore } from '../state/store';

const bannerStyle = css({ margin: `0 ${spacing[400]}px ${spacing[400]}px` });

/** Leads to the page of the cloud service about search indexes. Connections to anything else have none. */
export function SearchLink({ children }: { children: ReactNode }) {
	const { skyloftMetadata } = useConnectionInfo();
	const namespace = indexesStore.useSelector(state => state.namespace);
	if (!skyloftMetadata) return null;
	return (
		<Link href={buildSearchIndexesUrl(skyloftMetadata, namespace)} target="_blank" hideExternalIcon>
			{children}
		</Link>
	);
}

/** Tells where search indexes are when they aren't here. */
export function SearchBanner({ onClose }: { onClose: () => void }) {
	if (!useConnectionInfo().skyloftMetadata) return null;
	return (
		<Banner dismissible className={bannerStyle} onClose={onClose}>
			<Body weight="medium">Looking for search indexes?</Body>
			These indexes can be created and viewed under <SearchLink>Search and Vector Search.</SearchLink>
		</Banner>
	);
}
