import dns, { type SrvRecord } from 'node:dns';
import { setTimeout } from 'node:timers/promises';
import { callInBackground, loadKoffi } from '@gannet/gannet-utils/host';

type Server = Pick<SrvRecord, 'name' | 'port'>;

export interface DnsQueries {
	resolveSrv(name: string): Promise<Server[]>;
	/** Each record as the pieces that it is sent in. */
	resolveTxt(name: string): Promise<string[][]>;
}

/** What Windows says when it has asked, and there is no such record, no such name, or only a name that this one stands for. */
const absent = [9501, 9003, 0];

/** So long other servers may take to find options that Windows says are absent. */
const patienceMS = 2_000;

const systemAnswers = new WeakSet<object>();

/** Whether the system's own resolver gave this answer. */
export const isSystemAnswer = (answer: object): boolean => systemAnswers.has(answer);

/** Asks Windows, which also knows names that only a VPN has. What fails there is asked as on other systems. */
export function createWindowsQueries(load = loadKoffi): DnsQueries {
	let opened: ReturnType<typeof openWindowsResolver> | undefined;
	const open = () => {
		opened ??= openWindowsResolver(load);
		return opened;
	};
	return {
		async resolveSrv(name) {
			const found = await open()
				.then(resolver => resolver.findServers(name))
				.catch(() => undefined);
			return found?.records.length ? found.records : dns.promises.resolveSrv(name);
		},
		async resolveTxt(name) {
			const found = await open()
				.then(resolver => resolver.findTexts(name))
				.catch(() => undefined);
			if (found?.records.length) return found.records;
			const answer = dns.promises.resolveTxt(name);
			if (!found || !absent.includes(found.status)) return answer;
			// Most deployments have no options there, and behind a VPN other servers may never answer.
			return Promise.race([answer, setTimeout(patienceMS, [], { ref: false })]).catch(() => []);
		},
	};
}

export const systemQueries: DnsQueries = process.platform === 'win32' ? createWindowsQueries() : dns.promises;

async function openWindowsResolver(loadKoffi: () => Promise<typeof import('koffi')>) {
	const { decode, load, sizeof, struct } = await loadKoffi();
	const library = load('dnsapi.dll');
	const query = library.func('int32 __stdcall DnsQuery_W(str16, uint16, uint32, void *, _Out_ void **, void *)');
	const free = library.func('void __stdcall DnsFree(void *, int32)');
	const Head = struct({
		next: 'void *',
		name: 'void *',
		type: 'uint16',
		length: 'uint16',
		flags: 'uint32',
		ttl: 'uint32',
		reserved: 'uint32',
	});
	const Target = struct({ name: 'str16', priority: 'uint16', weight: 'uint16', port: 'uint16' });

	const createSearch =
		<Found>(type: number, read: (data: bigint) => Found) =>
		async (name: string) => {
			const first: [bigint | null] = [null];
			const asFullName = 0x1000; // without it, Windows may add a domain of the computer's
			const status = await callInBackground(query, name, type, asFullName, null, first, null);
			try {
				const records: Found[] = [];
				for (let at = first[0]; at; ) {
					const head: { next: bigint | null; type: number } = decode(at, Head);
					if (head.type === type) records.push(read(at + BigInt(sizeof(Head))));
					at = head.next;
				}
				systemAnswers.add(records);
				return { status, records };
			} finally {
				if (first[0]) free(first[0], 1);
			}
		};
	return {
		findServers: createSearch<Server>(33, data => decode(data, Target)),
		findTexts: createSearch<string[]>(16, data =>
			// their number, and then a pointer to each
			Array.from({ length: decode(data, 'uint32') }, (_, index) =>
				decode(data, (index + 1) * sizeof('void *'), 'str16'),
			),
		),
	};
}
