import { useCanWrite } from '@gannet/gannet-app-stores/page';
import { useHasSubtab } from './collection-tabs';
import { collectionStore } from './store';

/** Whether the user may give the tab's collection an index, for what advises one. Views have none. */
export function useCanCreateIndex(): boolean {
	const isView = collectionStore.useSelector(({ metadata }) => metadata?.isReadonly);
	const canWrite = useCanWrite();
	const hasIndexes = useHasSubtab('Indexes');
	return hasIndexes && canWrite && !isView;
}
