// Finds a browser of the Chromium family. Plain JavaScript, because the commands need it before anything is installed.
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = [
	'chromium',
	'chromium-browser',
	'google-chrome',
	'google-chrome-stable',
	'microsoft-edge',
	'brave-browser',
];

function usualPlaces() {
	const { platform, env } = process;
	if (platform === 'darwin')
		return ['Chromium', 'Google Chrome', 'Microsoft Edge', 'Brave Browser'].flatMap(name =>
			['/Applications', join(env.HOME ?? '', 'Applications')].map(folder =>
				join(folder, `${name}.app/Contents/MacOS`, name),
			),
		);
	if (platform === 'win32')
		return [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA]
			.filter(Boolean)
			.flatMap(folder =>
				[
					'Chromium/Application/chrome.exe',
					'Google/Chrome/Application/chrome.exe',
					'Microsoft/Edge/Application/msedge.exe',
					'BraveSoftware/Brave-Browser/Application/brave.exe',
				].map(file => join(folder, file)),
			);
	return [];
}

/** The path of the browser, or undefined. What `CHROMIUM_PATH` says counts, also when it's wrong: then the start says so. */
export function findChromium() {
	const { PATH = '', CHROMIUM_PATH } = process.env;
	if (CHROMIUM_PATH) return CHROMIUM_PATH;
	const onPath = PATH.split(delimiter).flatMap(folder => names.map(name => join(folder, name)));
	return [...onPath, ...usualPlaces()].find(path => {
		try {
			accessSync(path, constants.X_OK);
			return true;
		} catch {
			return false;
		}
	});
}
