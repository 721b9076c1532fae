import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { parseGlobalPreferences } from './global-preferences';
import { getExampleConfigFile, getHelpText } from './help';

let folder: string;
beforeAll(async () => {
	folder = await mkdtemp(join(tmpdir(), 'gannet-preferences-'));
});
afterAll(() => rm(folder, { recursive: true }));

const parse = async (argv: string[], configuration?: string) => {
	const path = join(folder, 'gannet.conf');
	if (configuration !== undefined) await writeFile(path, configuration);
	const {
		preferenceParseErrors: errors,
		valueErrors,
		...layers
	} = await parseGlobalPreferences({
		argv,
		globalConfigPaths: configuration === undefined ? [join(folder, 'missing')] : [path],
	});
	expect(errors.slice(0, valueErrors.length)).toEqual(valueErrors);
	return { ...layers, errors: errors.map(error => error.replace(path, 'FILE')) };
};

const fromCommandLine = '(while validating preferences from: Command line)';
const fromFile = '(while validating preferences from: Global config file: FILE)';

test.each<[argv: string[], cli: object, errors?: string[]]>([
	[['--export-connections', 'a', '--passphrase', 'b'], { exportConnections: 'a', passphrase: 'b' }],
	[
		['--no-networkTraffic', '--read-only', '123'],
		{ networkTraffic: false, readOnly: true, positionalArguments: ['123'] },
	],
	[['--max-time-ms', '5', '--theme=dark'], { maxTimeMS: 5, theme: 'DARK' }],
	[
		['--enable-search-activation-program-p1', 'x'],
		{ enableSearchActivationProgramP1: true, positionalArguments: ['x'] },
	],
	[
		['--readOnly=yes', '--protect-connection-strings=TRUE', '--enable-maps=false'],
		{ enableMaps: false },
		['readOnly', 'protectConnectionStrings'].map(
			name => `${name}: Invalid input: expected boolean, received string ${fromCommandLine}`,
		),
	],
	[['--username=ann', '--password', 'x@y%41z'], { username: 'ann', password: 'x@y%41z' }],
	[['--', '--readOnly=yes'], { positionalArguments: ['--readOnly=yes'] }],
	[['--no-sandbox', '--squirrel-install', '1.0.0'], {}],
	[['--disable-gpu', 'veltodb://localhost'], { positionalArguments: ['veltodb://localhost'] }],
	[
		['--forceConnectionOptions', 'a=1&b=2'],
		{
			forceConnectionOptions: [
				['a', '1'],
				['b', '2'],
			],
		},
	],
	[
		['--foo', '--constructor'],
		{},
		[`Unknown option "foo" ${fromCommandLine}`, `Unknown option "constructor" ${fromCommandLine}`],
	],
	[
		['--optInQuaysideGenAIFeatures'],
		{},
		[`Setting option "optInQuaysideGenAIFeatures" not allowed in this context ${fromCommandLine}`],
	],
	...['nowhere', 'null', '{"proxy":"nowhere"}'].map((proxy): [string[], object, string[]] => [
		['--proxy', proxy],
		{},
		[`proxy: Invalid proxy address ${fromCommandLine}`],
	]),
])('command line %j', async (argv, cli, errors = []) => {
	expect(await parse(argv)).toEqual({ cli, global: {}, errors });
});

test.each<[configuration: string, global: object, errors?: string[]]>([
	['\ufeff{"readOnly": true, "maxTimeMS": 5}', { readOnly: true, maxTimeMS: 5 }],
	['readOnly: true\ntheme: dark', { readOnly: true, theme: 'DARK' }],
	[
		'forceConnectionOptions:\n- a: 1\n- a: {b: 2}',
		{ forceConnectionOptions: [['a', '1']] },
		[`Could not interpret {"b":2} as a string value ${fromFile}`],
	],
	['', {}],
	[getExampleConfigFile(), {}],
	['word', {}, [`Invalid preferences structure ${fromFile}`]],
	['showedNetworkOptIn: true', {}, [`Setting option "showedNetworkOptIn" not allowed in this context ${fromFile}`]],
])('administrator’s file %j', async (configuration, global, errors = []) => {
	expect(await parse([], configuration)).toEqual({ cli: {}, global, errors });
});

test('a file that is there but broken is an error, so that its restrictions never vanish silently', async () => {
	const texts = {
		'password: hunter2\n: - [': /in line 2$/,
		'password: hunter2\n---\nreadOnly: true': /expected a single document/,
		'{"password": "hunter2" x': /not valid Extended JSON/,
		'{"readOnly": true, "readOnly": false}': /has a field twice$/,
	};
	for (const [broken, fault] of Object.entries(texts)) {
		const { global, errors } = await parse([], broken);
		expect(global).toEqual({});
		expect(errors).toEqual([expect.stringMatching(fault)]);
		expect(errors[0]).toMatch(/^Invalid global configuration file at FILE: /);
		expect(errors[0]).not.toContain('hunter2');
	}
	const unreadable = await parseGlobalPreferences({ argv: [], globalConfigPaths: [folder] });
	expect(unreadable.preferenceParseErrors).toEqual([expect.stringContaining(`at ${folder}: EISDIR`)]);
});

test('PowerShell writes a file that is read as any other', async () => {
	const path = join(folder, 'powershell.cfg');
	await writeFile(path, '\ufeffreadOnly: true\r\n', 'utf16le');
	expect(await parseGlobalPreferences({ argv: [], globalConfigPaths: [path] })).toMatchObject({
		global: { readOnly: true },
		preferenceParseErrors: [],
	});
});

test('an invalid value of the administrator counts more than a name that this version does not know', async () => {
	const path = join(folder, 'invalid.conf');
	await writeFile(path, 'readOnly: perhaps\nunheardOf: 1');
	expect(await parseGlobalPreferences({ argv: ['--foo'], globalConfigPaths: [path] })).toMatchObject({
		valueErrors: [expect.stringMatching(/^readOnly: /)],
		preferenceParseErrors: { length: 3 },
	});
});

test("the command line can't override the administrator", async () => {
	expect(await parse(['--maxTimeMS', '5000', '--readOnly'], 'maxTimeMS: 10000\nreadOnly: true')).toEqual({
		global: { maxTimeMS: 10_000, readOnly: true },
		cli: { readOnly: true },
		errors: ['Cannot override property maxTimeMS that has been set in the global configuration file at FILE'],
	});
});

test('the help lists options that can be given', () => {
	const lines = getHelpText().split('\n');
	expect(lines).toContain('  --theme (*)                                Gannet UI Theme');
	expect(lines.some(line => line.includes('showedNetworkOptIn'))).toBe(false);
	const at = lines.indexOf('The following global configuration file paths will be searched:');
	expect(lines[at + 2]).toBe('  /etc/veltodb-gannet.conf');
});
