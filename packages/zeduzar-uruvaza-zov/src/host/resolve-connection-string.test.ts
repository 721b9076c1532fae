import { expect, test, vi } from 'vitest';
import { resolveConnectionString } from './index';

const fail = (code: string) => Promise.reject(Object.assign(new Error(code), { code }));

const resolve = (text: string, servers: [string, number?][], texts: string[][] | string = 'ENODATA') => {
	const resolveSrv = vi.fn(async () => servers.map(([name, port = 27017]) => ({ name, port })));
	const resolveTxt = vi.fn(async () => (typeof texts === 'string' ? fail(texts) : texts));
	return { answer: resolveConnectionString(text, { resolveSrv, resolveTxt }), resolveSrv, resolveTxt };
};
const two: [string, number?][] = [['a.shop.example'], ['B.Shop.example.', 27018]];

test.each([
	['veltodb://plain:1', undefined, 'veltodb://plain:1'],
	['veltodb+srv://db.shop.example', undefined, 'veltodb://a.shop.example,B.Shop.example:27018/?tls=true'],
	['veltodb+srv://db.shop.example./', undefined, 'veltodb://a.shop.example,B.Shop.example:27018/?tls=true'],
	['veltodb+srv://SHOP.example', undefined, 'veltodb://a.shop.example,B.Shop.example:27018/?tls=true'],
	[
		'veltodb+srv://me:p%40ss@DB.shop.example/orders?ssl=false&authSource=mine&srvMaxHosts=2',
		[['authSource=theirs&', 'replicaSet=rs']],
		'veltodb://me:p%40ss@a.shop.example,B.Shop.example:27018/orders?ssl=false&authSource=mine&replicaSet=rs',
	],
])('%s', async (text, texts, resolved) => {
	expect(await resolve(text, two, texts).answer).toBe(resolved);
});

test('asks for the service that is named', async () => {
	const { answer, resolveSrv, resolveTxt } = resolve('veltodb+srv://db.shop.example/?srvServiceName=own', two);
	expect(await answer).not.toContain('srvServiceName');
	expect(resolveSrv).toHaveBeenCalledWith('_own._tcp.db.shop.example');
	expect(resolveTxt).toHaveBeenCalledWith('db.shop.example');
});

test('takes no more hosts than wanted, and none twice', async () => {
	const servers = [1, 2, 3, 4, 5].map((number): [string] => [`db${number}.shop.example`]);
	const resolved = await resolve('veltodb+srv://db.shop.example/?srvMaxHosts=3', servers).answer;
	expect(new Set(resolved.match(/db\d/g)).size).toBe(3);
	expect(resolved).toMatch(/^veltodb:\/\/([^,/]+,){2}[^,/]+\/\?tls=true$/);
});

const foreign = 'Server record does not share hostname with parent URI';
test.each([
	['veltodb+srv://db.shop.example:27017', two, [], 'veltodb+srv:// URL cannot have port number'],
	['http://db.shop.example', two, [], 'Unknown URL scheme'],
	['veltodb+srv://db.shop.example', [], [], 'No addresses found at host'],
	['veltodb+srv://db.shop.example', [...two, ['a.other.example']], [], foreign],
	['veltodb+srv://db.shop.example', [['other.example,a.shop.example']], [], foreign],
	['veltodb+srv://db.shop.example', [['a.workshop.example']], [], foreign],
	['veltodb+srv://shop.com', [['evil.com']], [], `${foreign}: evil.com isn't part of the domain of shop.com`],
	['veltodb+srv://shop.com', [['workshop.com']], [], foreign],
	['veltodb+srv://shop.com./', [['evil.com.']], [], foreign],
	['veltodb+srv://db.shop.example,db.other.example', two, [], foreign],
	['veltodb+srv://db.shop.example', two, [['authSource=a'], ['authSource=b']], 'Multiple text records not allowed'],
	[
		'veltodb+srv://db.shop.example',
		two,
		[['tls=false']],
		'Text record must only set authSource, replicaSet, loadBalanced',
	],
	['veltodb+srv://db.shop.example', two, [['replicaSet=']], 'Cannot have empty URI params in DNS TXT Record'],
	[
		'veltodb+srv://db.shop.example',
		two,
		[['loadBalanced=yes']],
		'DNS TXT Record contains invalid value yes for loadBalanced option (allowed: true, false)',
	],
	['veltodb+srv://db.shop.example', two, 'ETIMEOUT', 'ETIMEOUT'],
] as [string, [string][], string[][] | string, string][])(
	'%s with %j and %j is refused',
	async (text, servers, texts, message) => {
		await expect(resolve(text, servers, texts).answer).rejects.toThrow(message);
	},
);
