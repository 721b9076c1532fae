/*
 * Loads the application's code only once the window has its host.
 */
import { openWindow } from '@gannet/desktop-runtime/page';

await openWindow(async host => {
	const { startApplication } = await import('./application');
	await startApplication(host);
});
