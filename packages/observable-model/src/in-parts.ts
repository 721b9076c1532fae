import { nextTask } from '@gannet/gannet-utils';

/** Calls back for each item of a list that may be long, with pauses in which the window can answer its user. */
export async function forEachInParts<Item>(items: readonly Item[], callback: (item: Item) => void): Promise<void> {
	for (const [index, item] of items.entries()) {
		if (index % 1000 === 999) await nextTask();
		callback(item);
	}
}
