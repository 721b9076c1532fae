import { DesktopRuntime } from '@gannet/desktop-runtime/main';
import { findChromium } from '../../scripts/chromium.mjs';

/** In a module of its own, so that the browser can start before the rest of the program is loaded. */
export const createRuntime = (name: string, version: string) =>
	new DesktopRuntime({
		name,
		version,
		browser: findChromium(),
		developmentServer: process.env.GANNET_INDEX_RENDERER_URL,
	});
