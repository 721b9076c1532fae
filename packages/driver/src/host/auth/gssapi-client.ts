/*
 * Opens a Kerberos client on the system's GSSAPI library, called through koffi. The library is
 * loaded once and its functions are shared, while each client has handles of its own for names,
 * credentials and context. Opening imports the server and user names and then acquires
 * credentials, with the password or from an existing ticket. After that, step must build up the
 * context before unwrap and wrap can use it, and close gives everything back. Tokens and data go
 * in and out as base64.
 */
import { callInBackground, loadKoffi } from '@gannet/gannet-utils/host';
import type { LibraryHandle } from 'koffi';
import { VeltoKerberosError, VeltoMissingDependencyError } from '../../errors';
import type { OpenKerberosClient } from './kerberos-client';

const isMac = process.platform === 'darwin';
const libraryName = isMac ? '/System/Library/Frameworks/GSS.framework/GSS' : 'libgssapi_krb5.so.2';

type Pointer = bigint | null;
/** A length and where the bytes stand: the library's own form, whose two members are as wide as pointers. */
type Bytes = [length: Pointer, start: Buffer | Pointer];
/** Where the library keeps the pointer to something of its own. */
type Handle = [Pointer];
type Call = ReturnType<LibraryHandle['func']>;

const initiate = 1;
const indefinite = 0xffff_ffff;
/** Each side shows who it is, and no message can be repeated or left out. */
const flags = 2 | 8;

const noCredentials = 0x7_0000;
/** Only the second code tells what it is. */
const unspecified = 0xd_0000;
/** Where the codes of Kerberos begin. */
const firstCode = 2_529_638_912;
const unknownServer = 7;
/**
 * Counted from firstCode, as are unknownServer and the keys of textsOnMac: a minor code of
 * 2529638936 less 2529638912 gives 24.
 */
const wrongPassword = [24, 31];
/** As RFC 4120 has them. macOS tells its own only to the thread that made the call. */
const textsOnMac: Record<number, string> = {
	6: 'Client not found in Kerberos database',
	7: 'Server not found in Kerberos database',
	32: 'Ticket expired',
	37: 'Clock skew too great',
	156: 'Cannot contact any KDC for requested realm',
};

async function load() {
	const koffi = await loadKoffi().catch(cause => {
		throw new VeltoMissingDependencyError('Kerberos needs the package "koffi", which is not installed', { cause });
	});
	let library: LibraryHandle;
	try {
		library = koffi.load(libraryName);
	} catch (cause) {
		const packages = isMac ? '' : ', which is part of "libgssapi-krb5-2" (Debian) or "krb5-libs" (Fedora)';
		throw new VeltoMissingDependencyError(`Kerberos needs the library ${libraryName}${packages}`, { cause });
	}
	// Each function defined here returns its status and writes the minor code through its first
	// parameter, which is why run can treat them all alike.
	const define = (name: string, parameters: string) =>
		library.func(`uint32_t ${name}(_Out_ uint32_t *minor, ${parameters})`);
	// On macOS the symbol is the descriptor itself, so its address is what the calls need.
	// Elsewhere the symbol is a variable holding a pointer to the descriptor, which has to be read
	// first.
	const find = (name: string, nameOnMac: string): bigint =>
		isMac ? library.symbol(nameOnMac) : koffi.decode(library.symbol(name), 'void *');
	return {
		read: (start: bigint, length: number) => Buffer.from(koffi.decode(start, 'uint8_t', length)),
		kerberos: find('gss_mech_krb5', '__gss_krb5_mechanism_oid_desc'),
		userName: find('GSS_C_NT_USER_NAME', '__gss_c_nt_user_name_oid_desc'),
		serviceAtHost: find('GSS_C_NT_HOSTBASED_SERVICE', '__gss_c_nt_hostbased_service_oid_desc'),
		principalName: find('GSS_KRB5_NT_PRINCIPAL_NAME', '__gss_krb5_nt_principal_name_oid_desc'),
		importName: define('gss_import_name', 'void **text, void *kind, _Inout_ void **name'),
		acquire: define(
			'gss_acquire_cred',
			'void *name, uint32_t time, void **mechanisms, int usage, _Inout_ void **credentials, void *, void *',
		),
		acquireWithPassword: define(
			'gss_acquire_cred_with_password',
			'void *name, void **password, uint32_t time, void **mechanisms, int usage, _Inout_ void **credentials, void *, void *',
		),
		initialise: define(
			'gss_init_sec_context',
			'void *credentials, _Inout_ void **context, void *server, void *mechanism, uint32_t flags, uint32_t time, void *binding, void **token, void *, _Out_ void **answer, void *, void *',
		),
		unwrap: define('gss_unwrap', 'void *context, void **token, _Out_ void **data, void *, void *'),
		wrap: define('gss_wrap', 'void *context, int isSecret, uint32_t quality, void **data, void *, _Out_ void **token'),
		displayStatus: define(
			'gss_display_status',
			'uint32_t status, int kind, void *mechanism, _Inout_ uint32_t *place, _Out_ void **text',
		),
		releaseBuffer: define('gss_release_buffer', 'void **bytes'),
		releaseName: define('gss_release_name', '_Inout_ void **name'),
		releaseCredentials: define('gss_release_cred', '_Inout_ void **credentials'),
		deleteContext: define('gss_delete_sec_context', '_Inout_ void **context, void *'),
	};
}

/**
 * Holds the promise rather than its result, so clients opened at the same time wait for one load.
 */
let loading: ReturnType<typeof load> | undefined;

const toBytes = (text: string, encoding?: BufferEncoding): Bytes => {
	// The length must count bytes, not characters: "é" gives 2.
	const bytes = Buffer.from(text, encoding);
	return [BigInt(bytes.length), bytes];
};

/** Speaks to the library that Linux and macOS bring for Kerberos, as RFC 2744 has it. */
export const openKerberosClient: OpenKerberosClient = async (principal, user, password) => {
	loading ??= load();
	const library = await loading;

	/** Copies what the library has written, and lets it free its own. */
	const take = (written: Bytes): Buffer => {
		const [length, start] = written as [bigint | null, bigint | null];
		// The copy must come before the release, after which the memory is no longer ours. A null
		// pointer or a length of zero gives an empty buffer.
		const copy = length && start ? library.read(start, Number(length)) : Buffer.alloc(0);
		library.releaseBuffer([0], written);
		return copy;
	};
	const explain = (status: number, minor: number): string => {
		const code = minor - firstCode;
		if (!password && status === noCredentials)
			return `There is no Kerberos ticket for ${user}: get one, for instance with "kinit", or give the password`;
		if (password && wrongPassword.includes(code)) return `The password for ${user} is wrong`;
		const display = (value: number, kind: number) => {
			const text: Bytes = [null, null];
			library.displayStatus([0], value, kind, library.kerberos, [0], text);
			return String(take(text));
		};
		// A minor code below firstCode isn't one of Kerberos, so the status itself is explained
		// (kind 1). With minor 0 and a status other than unspecified, for instance, code is far
		// below zero. Otherwise the minor code has the better text (kind 2).
		if (code < 0 && status !== unspecified) return display(status, 1);
		const text = isMac ? (textsOnMac[code] ?? `Kerberos has failed with the code ${code}`) : display(minor, 2);
		return code === unknownServer ? `${text}: ${principal}` : text;
	};
	const run = async (call: Call, ...values: unknown[]): Promise<void> => {
		const minor: [number] = [0];
		const status = await callInBackground(call, minor, ...values);
		// Errors stand in the upper 16 bits of a status, and the lower ones only inform. So 1,
		// which asks for another step, passes, while 0xd0000 throws.
		if (status >= 0x1_0000) throw new VeltoKerberosError(explain(status, minor[0]));
	};

	const name: Handle = [null];
	const server: Handle = [null];
	const credentials: Handle = [null];
	const context: Handle = [null];
	// Also runs when opening fails halfway, with some handles still null, so the statuses are not
	// looked at.
	const close = () => {
		library.deleteContext([0], context, null);
		library.releaseCredentials([0], credentials);
		library.releaseName([0], server);
		library.releaseName([0], name);
	};
	try {
		// "velto@db1" has no realm and is imported as a service at a host; "velto@db1@REALM"
		// becomes the full principal "velto/db1@REALM".
		const [service, host, realm] = principal.split('@');
		if (realm === undefined) await run(library.importName, toBytes(principal), library.serviceAtHost, server);
		else await run(library.importName, toBytes(`${service}/${host}@${realm}`), library.principalName, server);
		await run(library.importName, toBytes(user), library.userName, name);
		// Any other mechanism that took part could store the password.
		const rest = [indefinite, [1n, library.kerberos], initiate, credentials, null, null];
		// The name goes in as the pointer itself, so it must have been imported by now. The
		// credentials go in as their handle, because the library fills it.
		if (password) await run(library.acquireWithPassword, name[0], toBytes(password), ...rest);
		else await run(library.acquire, name[0], ...rest);
	} catch (error) {
		close();
		throw error;
	}
	/** Gives what a function writes. */
	const receive = async (call: (written: Bytes) => Promise<void>): Promise<string> => {
		const written: Bytes = [null, null];
		try {
			await call(written);
		} catch (error) {
			// A failed call may have written something too, for instance an error token, and take
			// frees it.
			take(written);
			throw error;
		}
		return take(written).toString('base64');
	};
	const { initialise, kerberos, unwrap, wrap } = library;
	return {
		step(token) {
			// The first step has no token from the server yet, and null tells the library so.
			const given = token ? toBytes(token, 'base64') : null;
			// The context is passed as its handle: the first step fills it and later ones carry on
			// with it.
			const subject = [credentials[0], context, server[0], kerberos, flags, 0, null, given, null];
			return receive(written => run(initialise, ...subject, written, null, null));
		},
		// The pointer of the context is read at each call, not when the client is made, since at
		// that time it is still null.
		unwrap: token => receive(written => run(unwrap, context[0], toBytes(token, 'base64'), written, null, null)),
		// The first 0 asks for no encryption: the message is protected against changes but stays
		// readable.
		wrap: data => receive(written => run(wrap, context[0], 0, 0, toBytes(data, 'base64'), null, written)),
		close,
	};
};
