import { buildSettings } from '@gannet/gannet-build-settings';

const { FERRULE_PRODUCT_NAME: name, FERRULE_APP_VERSION: version } = buildSettings;

if (process.argv.includes('--version')) {
	console.log(`${name} ${version}`);
} else {
	const { DesktopRuntime } = await import('@gannet/desktop-runtime/main');
	const { findChromium } = await import('../../scripts/chromium.mjs');
	const runtime = new DesktopRuntime({ name, version, browser: findChromium(), getPreferences: () => ({}) });
	runtime.on('all-closed', () => runtime.quit());
	runtime.openWindow({ width: 1432, height: 810, minWidth: 1025, minHeight: 640 });
}
