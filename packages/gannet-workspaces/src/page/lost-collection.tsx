/*
 * Recognises collection tabs whose collection is gone and words the reason for the user. `isLost`
 * narrows the type, and the description and the banner accept nothing but such a tab.
 */
import { Banner, Link } from '@gannet/gannet-components/page';
import type { CollectionTabRecord, LostCollection, WorkspaceTabRecord } from './workspace';
import { useOpenWorkspace } from './workspaces-service';

type LostCollectionTab = CollectionTabRecord & { lost: LostCollection };

/**
 * An empty `lost` counts too: it stands for a collection that went without a known new name.
 */
export const isLost = (tab: WorkspaceTabRecord): tab is LostCollectionTab =>
	tab.type === 'Collection' && tab.lost !== undefined;

export const describeLoss = ({ namespace, lost: { renamedTo } }: LostCollectionTab): string =>
	renamedTo
		? `${namespace} was renamed to ${renamedTo}.`
		: `${namespace} was dropped, or renamed elsewhere, or you may no longer see it.`;

/** Tells why the tab of a collection is only good for copying from it. */
export function LostCollectionBanner(tab: LostCollectionTab) {
	// Only a known new name gives a link; it opens that collection on the tab's own connection.
	const { openCollectionWorkspace } = useOpenWorkspace();
	const { renamedTo } = tab.lost;
	return (
		<Banner variant="warning" data-testid="lost-collection">
			{describeLoss(tab)} Nothing can be saved from here any more, but you can copy what you have typed.{' '}
			{renamedTo && (
				<Link as="button" hideExternalIcon onClick={() => openCollectionWorkspace(tab.connectionId, renamedTo)}>
					Open {renamedTo}
				</Link>
			)}
		</Banner>
	);
}
