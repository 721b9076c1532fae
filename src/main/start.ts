/*
 * Decides what one start of the program does. Requests for mere information are answered first,
 * before an application exists; then errors in the preferences end the program with exit code 1.
 * What remains is either a transfer of connections without a window or the normal opening, where a
 * failure is shown before quitting.
 */
import { styleText } from 'node:util';
import type { DesktopRuntime } from '@gannet/desktop-runtime/main';
import type { AllPreferences } from '@gannet/gannet-preferences-model';
import {
	getExampleConfigFile,
	getHelpText,
	parseGlobalPreferences,
	StorageError,
} from '@gannet/gannet-preferences-model/main';
import { GannetApplication } from './application';
import { captureEarlyLogEvents } from './logging';
import { transferConnections } from './transfer-connections';
import { handleUncaughtException, handleUnexpectedErrors } from './unexpected-errors';

/** Answers what the command line asks for, or opens Gannet. */
export async function start(runtime: DesktopRuntime) {
	// Comes first, so that lines logged while the preferences are parsed are kept too.
	captureEarlyLogEvents();
	const { preferenceParseErrors, valueErrors, ...layers } = await parseGlobalPreferences();
	const globalPreferences = { ...layers, hardcoded: getHardcodedPreferences() };
	// The later layer wins: a readOnly of false on the command line loses to a hardcoded true.
	const preferences = { ...layers.cli, ...layers.global, ...globalPreferences.hardcoded };

	if (preferences.version) return console.log(`${runtime.name} ${runtime.version}`);
	if (preferences.versions) return console.log(JSON.stringify(await runtime.getVersions()));
	if (preferences.help) return void process.stdout.write(getHelpText());
	if (preferences.showExampleConfig) return void process.stdout.write(getExampleConfigFile());

	// Compared with undefined because an empty file name is a request as well, which
	// transferConnections then rejects with a message.
	const transfersConnections = (preferences.exportConnections ?? preferences.importConnections) !== undefined;
	const application = new GannetApplication(runtime);
	runtime.getPreferences = () => application.preferences.getPreferences();
	const ignoresOthers = preferences.ignoreAdditionalCommandLineFlags;
	const errors = ignoresOthers ? valueErrors : preferenceParseErrors;
	if (errors.length > 0) {
		const message = errors.join('\n');
		console.error(process.stderr.hasColors?.() ? styleText('yellow', message) : message);
		// The flag does not excuse wrong values, so the hint would be of no use with them.
		if (!valueErrors.length) {
			console.error(
				'Use --ignore-additional-command-line-flags to allow passing additional options to Chromium/Node.js',
			);
			if (transfersConnections)
				console.error('Exiting because there are parse errors and --ignore-additional-command-line-flags was not set');
		}
		if (!transfersConnections) {
			await runtime.showMessageBox({ type: 'error', title: 'Errors while parsing Gannet preferences', message });
		}
		process.exitCode = 1;
		return runtime.quit();
	}

	// Has to come before handleUnexpectedErrors, as a transfer installs its own listeners, which
	// show no dialogs.
	if (transfersConnections) return transferConnections(application, globalPreferences, preferences);
	handleUnexpectedErrors(runtime);
	try {
		const storage = await application.init(globalPreferences);
		const { lostSettings } = application;
		if (lostSettings) await runtime.showMessageBox({ type: 'warning', message: lostSettings });
		application.open(globalPreferences, storage);
	} catch (error) {
		process.exitCode = 1;
		if (error instanceof StorageError) {
			console.error(error.message);
			await runtime.showMessageBox({ type: 'error', message: error.message });
		} else await handleUncaughtException(runtime, error);
		await runtime.quit();
	}
}

/** What the edition fixes, whatever anybody else says */
function getHardcodedPreferences() {
	const hardcoded: Partial<AllPreferences> = {};
	// Only the exact text "true" counts. Otherwise the key stays absent, and the other layers
	// decide.
	if (process.env.FERRULE_ISOLATED === 'true') hardcoded.networkTraffic = false;
	if (process.env.FERRULE_READONLY === 'true') hardcoded.readOnly = true;
	return hardcoded;
}
