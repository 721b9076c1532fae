/*
 * Tests the Kerberos client without Windows: the functions of its library are replaced by ones
 * written here, while koffi still lays out real memory. The replacements follow the addresses in
 * the messages they are given, check the parts and change their entries as Windows would. The
 * tests go through a whole conversation, the texts of failures and a missing package.
 */
import * as koffi from 'koffi';
import { expect, test } from 'vitest';
import { createKerberosOpener } from './sspi';

const base64 = (text: string) => Buffer.from(text).toString('base64');
const readAt = (place: bigint, size: number) => Buffer.from(koffi.decode(place, 'uint8', size));
const writeAt = (place: bigint, bytes: Buffer) => koffi.encode(place, 'uint8', [...bytes], bytes.length);

/** The parts of a message as a Windows of 64 bits finds them, which only has addresses. */
function follow(message: Buffer) {
	// The first entry describes the list: a version of 0, the number of parts at byte 4 and the
	// address of the first part at byte 8. Each entry takes 16 bytes.
	expect(message.readUInt32LE(0)).toBe(0);
	const list = message.readBigUInt64LE(8);
	return Array.from({ length: message.readUInt32LE(4) }, (_, index) => {
		const entry = list + BigInt(16 * index);
		const part = readAt(entry, 16);
		const [size, kind, start] = [part.readUInt32LE(0), part.readUInt32LE(4), part.readBigUInt64LE(8)];
		// An empty part has the address 0 and must not be read. Zero bytes are dropped, so an
		// unused buffer reads as empty text.
		const text = size ? String(readAt(start, size)).replaceAll('\0', '') : '';
		const change = (place: bigint, size: number) => {
			part.writeUInt32LE(size, 0);
			part.writeBigUInt64LE(place, 8);
			writeAt(entry, part);
		};
		const fill = (text: string) => {
			writeAt(start, Buffer.from(text));
			change(start, text.length);
		};
		return { kind, size, text, start, change, fill };
	});
}
type Part = ReturnType<typeof follow>[number];

/** Has functions in the place of those of Windows. */
function setUp(functions: Record<string, (...values: never[]) => number>) {
	const calls: string[] = [];
	const func = (definition: string) => {
		const name = /(\w+)\(/.exec(definition)?.[1] as string;
		const run = (...values: unknown[]) => {
			calls.push(name);
			// A function that a test leaves out answers 0, which counts as success.
			return functions[name]?.(...(values as never[])) ?? 0;
		};
		const async = (...values: unknown[]) => {
			// The background form of a koffi function takes its callback last; this one calls it
			// at once.
			const answer = values.pop() as (error: null, status: number) => void;
			answer(null, run(...values));
		};
		return Object.assign(run, { async });
	};
	return { calls, open: createKerberosOpener(async () => ({ ...koffi, load: () => ({ func }) }) as never) };
}

test('messages have their parts in the order of Windows, and are read where it leaves them', async () => {
	const contexts: unknown[] = [];
	const { calls, open } = setUp({
		InitializeSecurityContextW(...values) {
			const [, context, server, , , , given, , next, answer] = values as unknown as [
				...[unknown, bigint[] | null, string, number, number, number],
				...[Buffer | null, number, bigint[], Buffer],
			];
			// In the second call, context and next are the same array, which the splice below
			// changes, so the values are copied first.
			contexts.push(context && [...context]);
			next.splice(0, 2, 7n, 8n);
			const [token] = follow(answer) as [Part];
			expect(token).toMatchObject({ kind: 2, size: 65_535 });
			token.fill([server, ...(given ? follow(given) : []).map(({ kind, text }) => `${kind}:${text}`)].join());
			// The first status is not 0 but lies below 0x8000_0000, so the client must go on.
			return given ? 0 : 0x9_0312;
		},
		DecryptMessage(_context: unknown, message: Buffer) {
			const [stream, data] = follow(message) as [Part, Part];
			expect([stream, data]).toMatchObject([
				{ kind: 10, text: '<offer>' },
				{ kind: 1, size: 0, start: 0n },
			]);
			// The data now lies inside the stream: one byte after its start and five bytes long,
			// which turns <offer> into offer.
			data.change(stream.start + 1n, 5);
			return 0;
		},
		QueryContextAttributesW(_context: unknown, _attribute: number, sizes: number[]) {
			// wrap uses only the last two: 8 bytes of padding and 20 for the token.
			sizes.splice(0, 4, 100, 50, 8, 20);
			return 0;
		},
		EncryptMessage(_context: unknown, quality: number, message: Buffer) {
			const [token, data, padding] = follow(message) as [Part, Part, Part];
			expect([quality, token, data, padding]).toMatchObject([
				0x8000_0001,
				{ kind: 2, size: 20 },
				{ kind: 1, text: 'choice' },
				{ kind: 9, size: 8 },
			]);
			// Both parts shrink, the token from 20 bytes to 7 and the padding from 8 to 1, so wrap
			// must leave out the unused rest.
			token.fill('signed:');
			padding.fill('.');
			return 0;
		},
	});
	const client = await open('veltodb/db1', 'ann');
	expect(await client.step('')).toBe(base64('veltodb/db1'));
	expect(await client.step(base64('reply'))).toBe(base64('veltodb/db1,2:reply'));
	expect(contexts).toEqual([null, [7n, 8n]]);
	expect(await client.unwrap(base64('<offer>'))).toBe(base64('offer'));
	expect(await client.wrap(base64('choice'))).toBe(base64('signed:choice.'));
	client.close();
	expect(calls.slice(-2)).toEqual(['DeleteSecurityContext', 'FreeCredentialsHandle']);
});

test.each([
	[0x8009_030c, 'secret', 'The name ann or the password is wrong'],
	[0x8009_030e, undefined, 'There is no Kerberos ticket for ann: give the password'],
	[0x8009_0303, 'secret', 'The server is unknown'],
	[0x8009_0399, 'secret', 'Kerberos has failed with the code 80090399'],
])('%s with the password %s: %s', async (status, password, message) => {
	const { calls, open } = setUp({
		InitializeSecurityContextW: () => status,
		// The function counts characters of two bytes: 23 here, with the line break that the
		// client trims.
		FormatMessageW: (_flags: number, _source: null, code: number, _language: number, text: Buffer) =>
			code === 0x8009_0303 ? text.write('The server is unknown\r\n', 'utf16le') / 2 : 0,
	});
	const client = await open('veltodb/db1', 'ann', password);
	await expect(client.step('')).rejects.toMatchObject({ name: 'VeltoKerberosError', message });
	client.close();
	// The first step failed, so there is no context to delete, but the credentials are still
	// freed.
	expect(calls).not.toContain('DeleteSecurityContext');
	expect(calls.at(-1)).toBe('FreeCredentialsHandle');
});

test('without the package for it, Windows is out of reach', async () => {
	const open = createKerberosOpener(() => Promise.reject(new Error('Cannot find package')));
	await expect(open('veltodb/db1', 'ann')).rejects.toMatchObject({ name: 'VeltoMissingDependencyError' });
});
