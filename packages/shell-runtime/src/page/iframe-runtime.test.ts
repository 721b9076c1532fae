import type { ShellResult } from '@gannet/shell-api';
import { bson, type ServiceProvider } from '@gannet/shell-service-provider';
import { expect, test } from 'vitest';
import { IframeRuntime } from '.';

const provider = {
	platform: 'Browser',
	initialDb: 'shop',
	bsonLibrary: bson,
	getURI: () => 'veltodb://shop.example/',
	getRawClient: () => ({ options: {} }),
	getTopology: () => undefined,
	getConnectionInfo: async () => ({ buildInfo: null, extraInfo: { uri: '' } }),
	listCollections: async () => [{ name: 'orders' }, { name: 'people' }],
	countDocuments: async () => 3,
} as unknown as ServiceProvider;

test('scripts run in one hidden frame, and print to whoever listens', async () => {
	const frames = document.querySelectorAll('iframe').length;
	const runtime = new IframeRuntime(provider);
	const printed: unknown[] = [];
	const listen = (name: string) => ({
		onPrint: (values: ShellResult[]) => void printed.push(name, ...values.map(({ printable }) => printable)),
	});
	const first = listen('first');
	expect(runtime.setEvaluationListener(first)).toBe(null);
	const run = async (code: string) => (await runtime.evaluate(code)).printable;

	const together = await Promise.all([run('var a = 1; typeof prompt'), run('db.orders.countDocuments()')]);
	expect(together).toEqual(['undefined', 3]);
	expect(document.querySelectorAll('iframe')).toHaveLength(frames + 1);
	await run('print(a)');
	// The list comes from outside of the frame.
	const script =
		'let total = 0; db.getCollectionNames().forEach(name => { total += db[name].countDocuments() }); total';
	expect((await runtime.evaluate(script, { isTyped: true })).printable).toBe(6);
	expect(runtime.setEvaluationListener(listen('second'))).toBe(first);
	await run('print(db.getName())');
	expect(printed).toEqual(['first', 1, 'second', 'shop']);
	expect('a' in window).toBe(false);

	expect(await runtime.getCompletions('db.ord')).toEqual([{ completion: 'db.orders' }]);
	expect(await runtime.getShellPrompt()).toMatch(/shop> $/);
	runtime.destroy();
	expect(document.querySelectorAll('iframe')).toHaveLength(frames);
});
