import { describeLoss } from '@gannet/desktop-runtime';
import type { DesktopRuntime } from '@gannet/desktop-runtime/main';
import { dialogIcon } from '@gannet/gannet-build-settings';
import type { MainApplication } from './application';

/** Quits, unless something would be lost that the user wants to keep. With preferences it may ask in any case. */
export async function askToQuit(runtime: DesktopRuntime, preferences?: MainApplication['preferences']) {
	const isAlwaysAsked = preferences?.getPreferences().enableShowDialogOnQuit;
	const work = (await Promise.all(runtime.windows.map(window => window.findWork()))).flat();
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
