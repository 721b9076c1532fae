import { openToast } from './toasts';

/** Tells of saved things whose files can't be read: they are shown nowhere, and nobody is to think that they are gone. */
export function openUnreadableToast(
	[one, many]: readonly [one: string, many: string],
	{ count, folder }: { count: number; folder: string },
): void {
	if (count === 0) return;
	openToast(`unreadable-${many}`, {
		title: count === 1 ? `A saved ${one} can’t be read` : `${count} saved ${many} can’t be read`,
		description: `Files that are damaged, or come from a newer version of Gannet, stay untouched in ${folder}.`,
		variant: 'warning',
	});
}
