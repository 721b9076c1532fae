import { describeLoss } from '@gannet/desktop-runtime';
import type { DesktopRuntime } from '@gannet/desktop-runtime/main';
import { dialogIcon } from '@gannet/gannet-build-settings';
import type { MainApplication } from './application';

/** The programs whose windows are being asked what would be lost, for which a busy one may take seconds. */
const searching = new WeakSet<DesktopRuntime>();

/** Quits, unless something would be lost that the user wants to keep. With preferences it may ask in any case. */
export async function askToQuit(runtime: DesktopRuntime, preferences?: MainApplication['preferences']) {
	if (searching.has(runtime)) return; // or a user who presses the keys again would get two questions
	searching.add(runtime);
	const work = (await Promise.all(runtime.windows.map(window => window.findWork()))).flat();
	searching.delete(runtime);
	const isAlwaysAsked = preferences?.getPreferences().enableShowDialogOnQuit;
	if (isAlwaysAsked || work.length) {
		const { button, checkbox } = await runtime.showMessageBox(
			{
				type: 'warning',
				icon: dialogIcon,
				title: `Quit ${runtime.name}`,
				message: 'Are you sure you want to quit?',
				detail: work.length ? describeLoss(work) : undefined,
				buttons: ['Quit', 'Cancel'],
				defaultButton: work.length ? 1 : 0,
				checkbox: isAlwaysAsked ? 'Do not ask me again' : undefined,
			},
			runtime.focusedWindow,
		);
		if (button !== 0) return;
		if (checkbox) await preferences?.savePreferences({ enableShowDialogOnQuit: false });
	}
	await runtime.quit();
}
