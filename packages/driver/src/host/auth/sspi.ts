/*
 * Carries on a Kerberos conversation through the Windows library secur32.dll. The first call of an
 * opener loads and binds the library, and each client then gets its own credentials, with which
 * step builds up a context. wrap and unwrap need that context, so the steps come before them, and
 * close gives both handles back. Tokens come and go in base64; inside, each becomes a single block
 * of memory whose entries point to its parts, which the library changes in place.
 */
import { callInBackground, loadKoffi } from '@gannet/gannet-utils/host';
import { VeltoKerberosError, VeltoMissingDependencyError } from '../../errors';
import type { OpenKerberosClient } from './kerberos-client';

/** Stands for credentials or for a conversation. Only the library knows what its two members mean. */
type Handle = [bigint | null, bigint | null];

const forClients = 2;
/** Each side shows who it is, and no message can be changed, repeated or left out. */
const flags = 2 | 8 | 0x1_0000;
const withoutEncryption = 0x8000_0001;
/**
 * The library writes its answer into memory that the caller has set aside, so the space must be
 * there beforehand.
 */
const maxTokenSize = 65_535;

/** What a part of a message holds. */
const kinds = { data: 1, token: 2, padding: 9, stream: 10 };

const utf16 = 2;
const fromSystem = 0x1200;

/**
 * Statuses below this are no failures, even when they are not 0, as 0x9_0312 in the middle of a
 * conversation.
 */
const firstFailure = 0x8000_0000;
const wrongPassword = 0x8009_030c;
const noTicket = 0x8009_030e;

async function openLibrary(loadKoffi: () => Promise<typeof import('koffi')>) {
	const { address, as, decode, encode, load, pointer, sizeof, struct } = await loadKoffi();
	const library = load('secur32.dll');
	// The results are declared unsigned: as signed numbers, the failures would be negative and
	// never reach firstFailure.
	const define = (definition: string) => library.func(`uint32 __stdcall ${definition}`);
	const Identity = pointer(
		struct({
			user: 'str16',
			userLength: 'uint32',
			domain: 'str16',
			domainLength: 'uint32',
			password: 'str16',
			passwordLength: 'uint32',
			encoding: 'uint32',
		}),
	);
	const Part = struct({ size: 'uint32', kind: 'uint32', start: 'void *' });
	const partSize = sizeof(Part);

	return {
		acquire: define(
			'AcquireCredentialsHandleW(void *, str16 mechanism, uint32 use, void *, void *identity, void *, void *, _Out_ void **credentials, _Out_ int64 *expiry)',
		),
		initialise: define(
			'InitializeSecurityContextW(void **credentials, void **context, str16 server, uint32 flags, uint32, uint32, void *given, uint32, _Inout_ void **next, void *answer, _Out_ uint32 *flags, _Out_ int64 *expiry)',
		),
		queryAttributes: define('QueryContextAttributesW(void **context, uint32 attribute, _Out_ uint32 *sizes)'),
		encrypt: define('EncryptMessage(void **context, uint32 quality, void *message, uint32)'),
		decrypt: define('DecryptMessage(void **context, void *message, uint32, _Out_ uint32 *quality)'),
		deleteContext: define('DeleteSecurityContext(void **context)'),
		freeCredentials: define('FreeCredentialsHandle(void **credentials)'),
		formatMessage: load('kernel32.dll').func(
			'uint32 __stdcall FormatMessageW(uint32 flags, void *, uint32 code, uint32 language, void *text, uint32 length, void *)',
		),

		identify(name: string, password: string) {
			// ann@EXAMPLE gives the user ann and the domain EXAMPLE; without an @ the domain has
			// the length 0. Lengths count UTF-16 units, as JavaScript does.
			const [user = '', domain] = name.split('@');
			const lengths = { userLength: user.length, domainLength: domain?.length ?? 0, passwordLength: password.length };
			return as({ user, domain, password, ...lengths, encoding: utf16 }, Identity);
		},
		/**
		 * Puts a message and all that it points to into one piece of memory, so that nothing goes before the rest. It begins with
		 * the list of its parts, and the first entry there stands for the list: a version, their number, and where they begin.
		 */
		write(...parts: [kind: number, bytes: Buffer][]): Buffer {
			// The bytes begin after the list's own entry and one for each part. For a part of 7
			// bytes and an empty one on 64 bits that is 3 × 16 = 48, and the block has 55 bytes.
			let place = (parts.length + 1) * partSize;
			const memory = Buffer.alloc(parts.reduce((size, [, bytes]) => size + bytes.length, place));
			const base = address(memory);
			encode(memory, Part, { size: 0, kind: parts.length, start: base + BigInt(partSize) });
			for (const [index, [kind, bytes]] of parts.entries()) {
				const start = bytes.length ? base + BigInt(place) : null;
				encode(memory, (index + 1) * partSize, Part, { size: bytes.length, kind, start });
				place += bytes.copy(memory, place);
			}
			return memory;
		},
		/** Gives a part as the library has left it, which may have made it shorter or moved it within the message. */
		read(memory: Buffer, index: number): Buffer {
			const { size, start }: { size: number; start: bigint | null } = decode(memory, (index + 1) * partSize, Part);
			// Turns the address back into an offset in the block. A part of size 0 without an
			// address gives an empty result, as does an address before the block.
			const place = start ? Number(start - address(memory)) : 0;
			return place < 0 ? Buffer.alloc(0) : memory.subarray(place, place + size);
		},
	};
}

/** Speaks to the library that Windows has for Kerberos. */
export function createKerberosOpener(load = loadKoffi): OpenKerberosClient {
	let opened: ReturnType<typeof openLibrary> | undefined;
	return async (principal, user, password) => {
		// The promise is shared, so clients opened at the same time load the library once; a
		// failure is kept too.
		opened ??= openLibrary(load).catch(cause => {
			throw new VeltoMissingDependencyError('Kerberos needs the package "koffi", which is not installed', { cause });
		});
		const library = await opened;

		const explain = (status: number): string => {
			if (status === noTicket && !password) return `There is no Kerberos ticket for ${user}: give the password`;
			if (status === wrongPassword) return `The name ${user} or the password is wrong`;
			const text = Buffer.alloc(1024);
			// Lengths are in characters here, 512 for 1024 bytes, and the result is doubled to get
			// bytes. A result of 0 leaves an empty text, and the code is shown instead.
			const length: number = library.formatMessage(fromSystem, null, status, 0, text, text.length / 2, null);
			return (
				text.toString('utf16le', 0, length * 2).trim() || `Kerberos has failed with the code ${status.toString(16)}`
			);
		};
		const run = async (...args: Parameters<typeof callInBackground>) => {
			const status = await callInBackground(...args);
			if (status >= firstFailure) throw new VeltoKerberosError(explain(status));
		};

		const credentials: Handle = [null, null];
		// Without a password the library gets no identity and uses the Windows user who is signed
		// in.
		const identity = password ? library.identify(user, password) : null;
		await run(library.acquire, null, 'Kerberos', forClients, null, identity, null, null, credentials, [0]);
		let context: Handle | null = null;
		return {
			async step(token) {
				const given = token ? library.write([kinds.token, Buffer.from(token, 'base64')]) : null;
				const answer = library.write([kinds.token, Buffer.alloc(maxTokenSize)]);
				// After the first step this is the context itself, which the library updates in
				// place.
				const next: Handle = context ?? [null, null];
				const { initialise } = library;
				await run(initialise, credentials, context, principal, flags, 0, 0, given, 0, next, answer, [0], [0]);
				// Set only after success, so that close doesn't delete a context that was never
				// made.
				context = next;
				return library.read(answer, 0).toString('base64');
			},
			async unwrap(token) {
				// The empty data part is there for the library to fill in: it decrypts in place
				// and points that part to the content within the stream.
				const message = library.write([kinds.stream, Buffer.from(token, 'base64')], [kinds.data, Buffer.alloc(0)]);
				await run(library.decrypt, context, message, 0, [0]);
				return library.read(message, 1).toString('base64');
			},
			async wrap(data) {
				const sizes = [0, 0, 0, 0];
				// Must come first, since the parts need enough room for the token and the padding.
				await run(library.queryAttributes, context, 0, sizes);
				const [, , padding = 0, trailer = 0] = sizes;
				const message = library.write(
					[kinds.token, Buffer.alloc(trailer)],
					[kinds.data, Buffer.from(data, 'base64')],
					[kinds.padding, Buffer.alloc(padding)],
				);
				await run(library.encrypt, context, withoutEncryption, message, 0);
				// read cuts each part to the size that the library has left, so no unused bytes
				// get between them.
				return Buffer.concat([0, 1, 2].map(index => library.read(message, index))).toString('base64');
			},
			close() {
				if (context) library.deleteContext(context);
				library.freeCredentials(credentials);
			},
		};
	};
}

/**
 * Making the opener loads nothing; that waits for its first call.
 */
export const openKerberosClient = createKerberosOpener();
