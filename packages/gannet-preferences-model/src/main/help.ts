import { type PreferenceDefinition, preferenceDefinitions } from '../definitions';
import { getGlobalConfigPaths } from './global-configuration';

const listOptions = (isListed: (definition: PreferenceDefinition) => boolean, name: (key: string) => string) =>
	Object.entries<PreferenceDefinition>(preferenceDefinitions)
		.filter(([, definition]) => !definition.omitFromHelp && isListed(definition))
		.map(([key, { global, cli, description }]) => {
			const option = `  ${name(key)}${cli && global ? ' (*)' : ''}`;
			return description ? `${option.padEnd(44)} ${description.short}` : option;
		});

/** Quotes a path for the shell that the user most likely has. */
function quote(path: string) {
	if (/^[\w\-./\\]+$/.test(path)) return path;
	const mark = process.platform === 'win32' ? '"' : "'";
	return mark + path + mark;
}

export function getHelpText() {
	const paths = getGlobalConfigPaths();
	const program = process.argv.slice(0, 2).map(quote).join(' ');
	return [
		'Available options:',
		'',
		...listOptions(
			({ cli }) => cli,
			key => `--${key}`,
		),
		'',
		'Options marked with (*) are also configurable through the global configuration file.',
		'Boolean options can be negated by using a `--no` prefix, e.g. `--no-networkTraffic`.',
		'',
		'Only available in the global configuration file:',
		'',
		...listOptions(
			({ cli, global }) => global && !cli,
			key => key,
		),
		'',
		'The following global configuration file paths will be searched:',
		'',
		...paths.map(path => `  ${path}`),
		'',
		'If no global configuration file exists, running Gannet as',
		`  ${program} --show-example-config > ${quote(paths[0] as string)}`,
		'can be used to install one.',
		'',
		'See the VeltoDB Gannet documentation for more details.',
		'',
	].join('\n');
}

export const getExampleConfigFile = () => `\
# Gannet supports a number of configuration options.
# Run Gannet with --help for a full list.

# Set this option to disable outgoing network traffic, other than to the
# database that Gannet connects to.
# networkTraffic: false

# Set this option to disable editing or deleting database contents in Gannet.
# readOnly: true

# Set this option to provide an upper limit for the timeout of long-running
# database operations in Gannet.
# maxTimeMS: 10000

# Set this option to disable running Gannet in developer mode.
# Note that enabling any of the options above will already imply this.
# enableDevTools: false

# Specify a set of connection options that cannot be overwritten by the user
# when starting Gannet or through the connection form.
# forceConnectionOptions:
# - readPreference: secondary
# - readPreferenceTags: nodeType:ANALYTICS
# - readPreferenceTags: nodeType:READ_ONLY
`;
