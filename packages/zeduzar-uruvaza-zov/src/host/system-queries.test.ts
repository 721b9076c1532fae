import dns from 'node:dns';
import * as koffi from 'koffi';
import { afterEach, expect, test, vi } from 'vitest';
import { createWindowsQueries, isSystemAnswer } from './system-queries';

afterEach(() => vi.restoreAllMocks());

/** What pointers lead to has to stay. */
const memory: Buffer[] = [];
const place = (bytes: Buffer): bigint => {
	memory.push(bytes);
	return koffi.address(bytes);
};
const text = (value: string) => place(Buffer.from(`${value}\0`, 'utf16le'));

/** Records as a Windows of 64 bits lays them out: a head of 32 bytes, which begins with the next one's address, and data. */
function chain(...records: [type: number, data: (bigint | number)[]][]): bigint | null {
	return records.reduceRight<bigint | null>((next, [type, data]) => {
		const bytes = Buffer.alloc(32 + 8 * data.length);
		bytes.writeBigUInt64LE(next ?? 0n, 0);
		bytes.writeUInt16LE(type, 16);
		for (const [index, value] of data.entries()) bytes.writeBigUInt64LE(BigInt(value), 32 + 8 * index);
		return place(bytes);
	}, null);
}
const server = (name: string, port: number): [number, (bigint | number)[]] => [33, [text(name), port * 2 ** 32]];

/** Windows gives this status and these records, and other servers one answer of their own or none. */
function setUp(status: number, first: bigint | null, others?: object[]) {
	const query = vi.fn((...args: unknown[]) => {
		const [found, , answer] = args.slice(-3) as [unknown[], null, (error: null, status: number) => void];
		found[0] = first;
		answer(null, status);
	});
	const free = vi.fn();
	const library = { func: (text: string) => (text.includes('DnsFree') ? free : { async: query }) };
	const ask = async () => others ?? Promise.reject(Object.assign(new Error('silent'), { code: 'ETIMEOUT' }));
	const asked = [vi.spyOn(dns.promises, 'resolveSrv'), vi.spyOn(dns.promises, 'resolveTxt')];
	for (const spy of asked) spy.mockImplementation(ask as never);
	return { queries: createWindowsQueries(async () => ({ ...koffi, load: () => library }) as never), query, free };
}

test('what Windows knows is read from its records, which are freed', async () => {
	const alias: [number, bigint[]] = [5, [text('alias')]];
	const servers = chain(alias, server('a.example', 27017), server('b.example', 27018), [1, [1]]);
	const srv = setUp(0, servers);
	const hosts = await srv.queries.resolveSrv('_veltodb._tcp.db.example');
	expect(hosts).toMatchObject([
		{ name: 'a.example', port: 27017 },
		{ name: 'b.example', port: 27018 },
	]);
	expect(isSystemAnswer(hosts)).toBe(true);
	expect(srv.query.mock.lastCall?.slice(0, 2)).toEqual(['_veltodb._tcp.db.example', 33]);
	expect(srv.free.mock.calls).toEqual([[servers, 1]]);

	const txt = setUp(0, chain([16, [2, text('authSource='), text('mine')]], [16, [1, text('b')]]));
	expect(await txt.queries.resolveTxt('db.example')).toEqual([['authSource=', 'mine'], ['b']]);
	expect(txt.free).toHaveBeenCalledOnce();
});

test('what Windows has no answer to is asked as on other systems', async () => {
	const authority = chain([6, [0]]);
	for (const [status, first] of [
		[9002, null],
		[9003, null],
		[9501, authority],
	] as const) {
		const { queries, free } = setUp(status, first, [{ name: 'c.example', port: 1 }]);
		for (const answer of [await queries.resolveSrv('db.example'), await queries.resolveTxt('db.example')]) {
			expect(answer).toEqual([{ name: 'c.example', port: 1 }]);
			expect(isSystemAnswer(answer)).toBe(false);
		}
		expect(free).toHaveBeenCalledTimes(first ? 2 : 0);
	}
	const missing = createWindowsQueries(() => Promise.reject(new Error('Cannot find package "koffi"')));
	expect(await missing.resolveSrv('db.example')).toHaveLength(1);
	expect(await missing.resolveTxt('db.example')).toHaveLength(1);
});

test('options that Windows knows to be absent fail no connection when other servers are out of reach', async () => {
	expect(await setUp(9501, null).queries.resolveTxt('db.example')).toEqual([]);
	expect(await setUp(0, chain([5, [text('alias')]])).queries.resolveTxt('db.example')).toEqual([]);
	await expect(setUp(9002, null).queries.resolveTxt('db.example')).rejects.toThrow('silent');
	await expect(setUp(9501, null).queries.resolveSrv('db.example')).rejects.toThrow('silent');
});
