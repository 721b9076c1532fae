import parseArguments from 'yargs-parser';
import { type PreferenceDefinition, preferenceDefinitions } from '../definitions';

/** Switches of the browser and of the Windows installer, which are none of ours but may be given */
const isTolerated = (name: string) => name.startsWith('squirrel') || name === 'disableGpu' || name === 'sandbox';

const toKebabCase = (key: string) => key.replace(/[a-z\d](?=[A-Z])|[A-Z](?=[A-Z][a-z])/g, '$&-').toLowerCase();

const options = Object.entries<PreferenceDefinition>(preferenceDefinitions).filter(([, { cli }]) => cli);
const optionsOfType = (wanted: PreferenceDefinition['type']) =>
	options.flatMap(([key, { type }]) => (type === wanted ? [...new Set([key, toKebabCase(key)])] : []));

const switches: ReadonlySet<string | undefined> = new Set(optionsOfType('boolean'));

// "--max-time-ms" comes back as "maxTimeMs"
const keysByLowerCase = new Map(options.map(([key]) => [key.toLowerCase(), key]));

/** Switches with a value that is neither "true" nor "false": the parser would take each for a "false". */
function findUnclearSwitches(argv: string[]) {
	const end = argv.indexOf('--');
	return argv.slice(0, end < 0 ? undefined : end).flatMap(argument => {
		const [, name = '', value = ''] = /^--([^=]+)=(.*)$/s.exec(argument) ?? [];
		const key = keysByLowerCase.get(name.replaceAll('-', '').toLowerCase());
		const isUnclear = switches.has(key) && value !== 'true' && value !== 'false';
		return isUnclear ? [[key, value]] : [];
	});
}

/** The options on a command line by preference key, not yet validated. Names that nobody knows are kept. */
export function parseCommandLine(argv: string[]): Record<string, unknown> {
	const { _: positionalArguments, ...parsed } = parseArguments(argv, {
		string: optionsOfType('string'),
		// Chromium's switch is listed, or it would take the connection string behind it for its value.
		boolean: [...optionsOfType('boolean'), 'disable-gpu'],
		number: optionsOfType('number'),
		configuration: {
			'parse-numbers': false,
			'parse-positional-numbers': false,
			'strip-dashed': true,
			'dot-notation': false,
		},
	});
	const named = Object.entries(parsed)
		.filter(([name]) => !isTolerated(name))
		.map(([name, value]) => [keysByLowerCase.get(name.toLowerCase()) ?? name, value]);
	if (positionalArguments.length > 0) named.push(['positionalArguments', positionalArguments]);
	return Object.fromEntries([...named, ...findUnclearSwitches(argv)]);
}
