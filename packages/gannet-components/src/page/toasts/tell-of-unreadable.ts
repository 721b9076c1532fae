import { openToast } from './toasts';

/** How many damaged files of each kind the user has heard of: further tabs that show the same kind have no news then. */
const told = new Map<string, number>();

/** Tells of saved things whose files can't be read: they are shown nowhere, and nobody is to think that they are gone. */
export async function tellOfUnreadable(
	[one, many]: readonly [one: string, many: string],
	find: () => Promise<{ count: number; folder: string }>,
): Promise<void> {
	const tell = (title: string, description: string) =>
		openToast(`unreadable-${many}`, { title, description, variant: 'warning' });
	try {
		const { count, folder } = await find();
		const isNews = count > (told.get(many) ?? 0);
		told.set(many, count);
		if (!isNews) return;
		tell(
			count === 1 ? `A saved ${one} can’t be read` : `${count} saved ${many} can’t be read`,
			`Files that are damaged, or come from a newer version of Gannet, stay untouched in ${folder}.`,
		);
	} catch (error) {
		tell(`The saved ${many} can’t be read`, (error as Error).message);
	}
}
