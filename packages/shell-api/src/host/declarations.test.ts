/*
 * Checks the declarations that the shell gives to editors, which are a text and not part of the
 * compiled program. One test compiles a small script against this text with the TypeScript
 * compiler, the other compares the methods it declares with those in `signatures`.
 */
import ts from 'typescript-5';
import { expect, test } from 'vitest';
import { api, signatures } from '..';

const files = new Map([
	['/bson.ts', 'export interface Document { [name: string]: any }'],
	[
		'/veltodb.ts',
		'export interface ReadPreference { mode: string } export interface WriteConcern { w?: number | string }',
	],
	['/api.ts', api.replaceAll(/'(bson|veltodb)'/g, "'/$1.ts'")],
	[
		'/main.ts',
		`
		import type { DatabaseWithSchema, ReplicaSet, Shard, Streams } from '/api.ts';
		type Server = { ships: { crew: { schema: { name: string } } } };
		declare const db: DatabaseWithSchema<Server, Server['ships']>;
		declare const rs: ReplicaSet<Server, Server['ships']>;
		declare const sh: Shard<Server, Server['ships']>;
		declare const sp: Streams<Server, Server['ships']>;

		db.crew.find({ name: 'Ann' }).sort({ name: 1 }).toArray();
		db.getCollection('crew').explain().find().finish();
		db.getSiblingDB('test').getVelto().getReadPref().mode;
		db.crew.getDB().createUser({});
		rs.status(); sh.getShardedDataDistribution().toArray(); sp.alarms.start(); sp.listConnections();
		db.cooks.archive.findOne();
		db.getVelto().startSession().getDatabase('test').crew.stats();
		// @ts-expect-error
		db.crew.find().insertOne;
		// @ts-expect-error
		sh.find;`,
	],
]);

test('the declarations fit what scripts write, and nothing else', () => {
	const options: ts.CompilerOptions = {
		strict: true,
		noEmit: true,
		allowImportingTsExtensions: true,
		module: ts.ModuleKind.ESNext,
		moduleResolution: ts.ModuleResolutionKind.Bundler,
		target: ts.ScriptTarget.ES2023,
		lib: ['lib.es5.d.ts'],
		types: [],
		skipLibCheck: true,
	};
	const host = ts.createCompilerHost(options);
	const { getSourceFile, fileExists } = host;
	// Names outside the map, such as the standard library, still come from the disk.
	host.getSourceFile = (name, target) => {
		const text = files.get(name);
		return text === undefined ? getSourceFile(name, target) : ts.createSourceFile(name, text, target);
	};
	host.fileExists = name => files.has(name) || fileExists(name);
	const program = ts.createProgram(['/main.ts'], options, host);
	const problems = ts.getPreEmitDiagnostics(program);
	expect(problems.map(({ messageText }) => ts.flattenDiagnosticMessageText(messageText, '\n'))).toEqual([]);
});

test('every registered method is declared', () => {
	// A body ends at the first brace that starts a line, and a method is a name after a single
	// tab. The ending `Methods` is cut off, so an interface `CollectionMethods` is entered as
	// `Collection`.
	const declared = new Map(
		Array.from(api.matchAll(/^export interface (\w+?)(?:Methods)?(?:<[^>]*>)? \{\n(.*?)^\}/gms), ([, name, body]) => [
			name,
			Array.from(body?.matchAll(/^\t(\w+)\(/gm) ?? [], ([, method]) => method),
		]),
	);
	const classes = Object.entries(signatures).filter(
		([name, { attributes }]) => Object.keys(attributes).length && !name.startsWith('Test'),
	);
	// Without this, an empty list would let the loop below pass without comparing anything.
	expect(classes.length).toBeGreaterThan(20);
	// Lists are compared, so the methods must also be declared in the order in which they are
	// registered.
	for (const [name, { attributes }] of classes) expect(declared.get(name), name).toEqual(Object.keys(attributes));
});
