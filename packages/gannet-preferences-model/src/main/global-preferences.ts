import { createLogger } from '@gannet/gannet-logging';
import type { z } from '@gannet/gannet-user-data';
import { type AllPreferences, findPreferenceDefinition } from '../definitions';
import type { PreferenceLayers } from '../preferences';
import { parseCommandLine } from './command-line';
import { getGlobalConfigPaths, readGlobalConfiguration } from './global-configuration';

const { log, veltoLogId } = createLogger('GANNET-PREFERENCES');

/** The preferences that this start was given, and what was wrong with them */
interface ParsedGlobalPreferencesResult extends PreferenceLayers {
	preferenceParseErrors: string[];
	/** Those that may hide a restriction. The others are about names that something else may know. */
	valueErrors: string[];
}

/** Reads the administrator's file and the command line. Bad input gives errors, it never makes this fail. */
export async function parseGlobalPreferences({
	globalConfigPaths = getGlobalConfigPaths(),
	// Arguments begin behind the executable and the program's file.
	argv = process.argv.slice(2),
} = {}): Promise<ParsedGlobalPreferencesResult> {
	const configuration = await readGlobalConfiguration(globalConfigPaths);
	const commandLine = parseCommandLine(argv);
	log.info(veltoLogId(1_001_000_158), 'preferences', 'Parsed command line flags', {
		options: Object.keys(commandLine),
	});
	const global = validatePreferenceOptions(
		configuration.values,
		'global',
		`Global config file: ${configuration.source}`,
	);
	const cli = validatePreferenceOptions(commandLine, 'cli', 'Command line');
	const overrides = Object.keys(cli.values).filter(
		key => Object.hasOwn(global.values, key) && global.values[key] !== cli.values[key],
	);
	for (const key of overrides) delete cli.values[key];
	const valueErrors = [...configuration.errors, ...global.errors, ...cli.errors];
	return {
		global: global.values as Partial<AllPreferences>,
		cli: cli.values as Partial<AllPreferences>,
		valueErrors,
		preferenceParseErrors: [
			...valueErrors,
			...global.unknown,
			...cli.unknown,
			...overrides.map(
				key =>
					`Cannot override property ${key} that has been set in the global configuration file at ${configuration.source}`,
			),
		],
	};
}

/** Keeps the values that are preferences, allowed in their place and valid. */
export function validatePreferenceOptions(raw: unknown, context: 'cli' | 'global', source: string) {
	const values: Record<string, unknown> = {};
	const errors: string[] = [];
	/** Another version may know these names. */
	const unknown: string[] = [];
	const reportTo = (list: string[]) => (error: string) =>
		list.push(`${error} (while validating preferences from: ${source})`);
	const report = reportTo(errors);
	const reportUnknown = reportTo(unknown);

	if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) {
		report('Invalid preferences structure');
		return { values, errors, unknown };
	}
	for (const [key, value] of Object.entries(raw)) {
		const definition = findPreferenceDefinition(key);
		if (!definition) {
			reportUnknown(`Unknown option "${key}"`);
		} else if (!definition[context]) {
			reportUnknown(`Setting option "${key}" not allowed in this context`);
		} else {
			const processed = definition.customPostProcess ? definition.customPostProcess(value, report) : value;
			const { success, data, error } = definition.validator.safeParse(processed) as z.ZodSafeParseResult<unknown>;
			if (success) values[key] = data;
			else report(`${key}: ${error.issues[0]?.message}`);
		}
	}
	return { values, errors, unknown };
}
