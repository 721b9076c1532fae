import { Emitter } from '@gannet/gannet-utils';
import { bson, type ServiceProvider } from '@gannet/shell-service-provider';
import { beforeEach, expect, test } from 'vitest';
import * as exported from '.';
import { type ClassSignature, type EvaluationListener, ShellInstanceState, signatures, toShellResult } from '.';
import { ShellConfig } from './shell-config';

const makeProvider = (uri: string, calls: string[] = []) =>
	({
		platform: 'CLI',
		initialDb: '',
		bsonLibrary: bson,
		getURI: () => uri,
		getRawClient: () => ({ options: { tls: true, serverApi: { version: '1' } } }),
		getTopology: () => undefined,
		async getConnectionInfo() {
			calls.push('getConnectionInfo');
			return { buildInfo: null, extraInfo: { uri } };
		},
		listCollections: async () => [{ name: 'a\nb' }, { name: 'crew' }],
		listDatabases: async () => ({ databases: [] }),
		async getNewConnection(newUri: string) {
			if (newUri.includes('nowhere')) throw Object.assign(new Error('no'), { name: 'VeltoServerSelectionError' });
			calls.push(newUri);
			return makeProvider(newUri, calls);
		},
		async close() {
			calls.push(`close ${uri}`);
		},
		suspend: async () => async () => {},
	}) as unknown as ServiceProvider;

let calls: string[];
let events: unknown[][];
let printed: unknown[];
let listener: EvaluationListener;
let state: ShellInstanceState;
// biome-ignore lint/suspicious/noExplicitAny: scripts use it without types
let context: Record<string, any>;

function start(options?: { nodb: boolean }) {
	calls = [];
	events = [];
	printed = [];
	const bus = new Emitter();
	const emit = bus.emit.bind(bus);
	bus.emit = (...event) => {
		events.push(event);
		emit(...event);
	};
	state = new ShellInstanceState(makeProvider('veltodb://a/', calls), bus, options);
	listener = {
		onPrint(values, kind) {
			printed.push(...values.map(({ printable }) => printable), kind);
		},
	};
	state.setEvaluationListener(listener);
	context = {};
	state.setCtx(context);
}
beforeEach(() => start());

test('every member for scripts has a text in the help of its class', () => {
	const classes = Object.values({ ...exported, ShellConfig }) as { name?: string; help?: () => exported.Help }[];
	const described = classes.flatMap(({ name = '', help }) => {
		const signature: ClassSignature | undefined = signatures[name];
		if (!help || !signature) return [];
		const texts = new Set(help().attr.map(({ name }) => name));
		expect(help().help, name).toBeTruthy();
		const missing = Object.keys(signature.attributes).filter(member => !texts.has(member));
		expect(missing, name).toEqual([]);
		return [name];
	});
	expect(described).toEqual(expect.arrayContaining(['Collection', 'Cursor', 'Database', 'ShellApi', 'ShellConfig']));
});

test('scripts name functions, values and the help', async () => {
	const kept = { own: 1, log: null };
	context = { console: kept };
	state.setCtx(context);
	await context.console.warn(context.NumberLong('5'));
	expect(printed).toEqual([context.NumberLong('5'), 'print']);
	printed.length = 0;
	await context.print('a', 600, context.NumberLong('5'), null, new Date(0), { a: 1 }, [], true, context.MinKey());
	expect(printed).toEqual(['a 600 5 null 1970-01-01T00:00:00.000Z', { a: 1 }, [], 'true MinKey()', 'print']);
	printed.length = 0;
	await context.console.log('%s: %d%%, %f %i %c%j %s', 'rows', 5, 1.5, 2.5, 'color: red', { a: 1 });
	await context.console.debug('100%%');
	await context.console.dir('%s', {});
	await context.console.dir({ a: 1 }, { depth: 0 });
	expect(printed).toEqual([
		...['rows: 5%, 1.5 2 {"a":1} %s', 'print', '100%%', 'print', "'%s'", 'print'],
		...[{ a: 1 }, 'print'],
	]);
	expect(context.console).toBe(kept);
	expect(context.version()).toBe('2.5.5');
	expect(await toShellResult(context.help)).toMatchObject({ type: 'Help', printable: { help: 'Shell Help' } });
	expect(await toShellResult(context.use.help())).toMatchObject({
		printable: { attr: [{ description: 'Set current database' }] },
	});
	expect(events.at(-1)?.[0]).not.toBe('veltosh:error');
});

test('settings are kept by the program around the shell, or have their defaults', async () => {
	const { config, DBQuery } = context;
	expect(await toShellResult(config)).toMatchObject({
		printable: { displayBatchSize: 20, maxTimeMS: null, enableTelemetry: false, editor: null },
	});
	expect(await config.get('toString')).toBeUndefined();
	expect(await config.set('foo', 1)).toBe('Option "foo" is not available in this environment');
	expect(await config.set('editor', 1)).toBe('Option "editor" is not available in this environment');
	expect(await config.reset('editor')).toBe('Option "editor" cannot be changed in this environment');
	expect(await context.enableTelemetry()).toBeUndefined();
	Object.assign(listener, {
		validateConfig: (_: string, value: unknown) => (value === 1 ? 'must be a text' : null),
		setConfig: () => 'success',
		resetConfig: () => 'success',
		getConfig: () => 7,
	});
	expect(await config.set('editor', 1)).toBe('Cannot set option "editor": must be a text');
	expect(await config.set('editor', 'vi')).toBe('Setting "editor" has been changed');
	expect(await config.reset('editor')).toBe('Setting "editor" has been reset to its default value');
	expect(await context.enableTelemetry()).toBe('Telemetry is now enabled.');

	const velto = context.db.getVelto();
	expect(await velto._displayBatchSize()).toBe(7);
	DBQuery.shellBatchSize = 1;
	DBQuery.shellBatchSize = 2;
	expect(await velto._displayBatchSize()).toBe(2);
	await Promise.resolve();
	expect(printed.filter(text => text !== 'print')).toEqual([expect.stringMatching(/^DeprecationWarning: DBQuery/)]);
});

test('a script knows where it lies, and those that it loads too', async () => {
	const seen: unknown[] = [];
	const look = () => seen.push([context.__filename, context.__dirname]);
	await expect(context.load('a.js')).rejects.toThrow('load is not currently implemented for this platform');
	listener.onLoad = async name => ({
		resolvedFilename: `/scripts/${name}`,
		async evaluate() {
			look();
			if (name === 'inner/b.js') throw new Error('no');
			await context.load('inner/b.js').catch(look);
		},
	});
	expect(await context.load('a.js')).toBe(true);
	expect(seen).toEqual([
		['/scripts/a.js', '/scripts'],
		['/scripts/inner/b.js', '/scripts/inner'],
		['/scripts/a.js', '/scripts'],
	]);
	expect('__filename' in context).toBe(false);
	const loads = events.filter(([name]) => name === 'veltosh:api-load-file').map(([, event]) => event);
	expect(loads).toMatchObject([{ nested: false }, { nested: true }]);
});

test('other connections are opened, used and closed', async () => {
	const db = await context.connect('b.example', 'ann', 'p@ss');
	expect(calls).toEqual(['veltodb://ann:p%40ss@b.example:27017/?directConnection=true']);
	expect(await toShellResult(db.getVelto())).toMatchObject({ printable: expect.not.stringContaining('p%40ss') });
	expect(state.veltos).toHaveLength(2);
	expect(state.currentDb).not.toBe(db);
	context.db = db;
	expect(context.use('test')).toBe('already on db test');
	await state.fetchConnectionInfo();
	await db.getVelto().close();
	expect(state.veltos).toHaveLength(1);
	await expect(context.connect('nowhere')).rejects.toThrow('no (is ?tls=true missing from the connection string?)');
	const error = events.filter(([name]) => name === 'veltosh:error');
	expect(error).toEqual([]);
	listener.onExit = async code => {
		throw new Error(`exit ${code}`);
	};
	await expect(context.exit(3)).rejects.toThrow('exit 3');
	expect(calls.at(-1)).toBe('close veltodb://a/');
});

test('facts of a connection are asked for again when another becomes current', async () => {
	await Promise.all([state.fetchConnectionInfo(), state.fetchConnectionInfo()]);
	await state.fetchConnectionInfo();
	expect(calls).toEqual(['getConnectionInfo']);
	expect(events.filter(([name]) => name === 'veltosh:connect')).toMatchObject([
		[{}, { api_version: '1', api_strict: false }].map((_, index) => (index ? { api_version: '1' } : 'veltosh:connect')),
	]);
	context.db = await context.connect('b');
	await state.fetchConnectionInfo();
	expect(calls.filter(call => call === 'getConnectionInfo')).toHaveLength(2);
	expect(await state.getAutocompleteParameters().getCollectionCompletionsForCurrentDb('')).toEqual(['crew']);
});

test('without a connection everything but that is told', async () => {
	start({ nodb: true });
	await expect(context.rs.status()).rejects.toThrow('[SHAPI-10004] No connected database');
	expect(await state.fetchConnectionInfo()).toBeUndefined();
	expect(await state.getDefaultPrompt()).toBe('> ');
	for (const ask of [() => context.db.getName(), () => context.use('x')])
		expect(ask).toThrow('[SHAPI-10004] No connected');
	await expect(context.show('dbs')).rejects.toThrow('No connected database');
	expect(state.getAutocompletionContext().currentDatabaseAndConnection()).toBeUndefined();
	expect(await state.getAutocompleteParameters().getDatabaseCompletions('')).toEqual([]);
});

test('errors and warnings are told once', async () => {
	let count = 0;
	state.registerPlugin({ transformError: error => new Error(`${error.message} ${++count}`) });
	const error = new Error('no');
	expect(state.transformError(error)).toBe(state.transformError(error));
	expect(state.transformError('text')).toBe('text');
	expect(count).toBe(1);
	await state.printWarning('a');
	await state.printDeprecationWarning('a');
	expect(printed).toEqual(['Warning: a', 'print']);
});

test.each([
	['show', ['show', 'd'], ['databases']],
	['show', ['show', 'c'], ['collections']],
	['show', ['show', 'c', 'x'], undefined],
	['use', ['use', 'x', 'y'], undefined],
])('the command "%s" completes %j to %j', async (command, words, completions) => {
	const complete = signatures.ShellApi.attributes[command].shellCommandCompleter;
	expect(await complete?.(state.getAutocompleteParameters(), words)).toEqual(completions);
});
