import dns from 'node:dns/promises';
import { BlockList, isIPv6 } from 'node:net';
import { makerPage } from '@gannet/gannet-build-settings';

/** The maker's list of the address ranges that the providers publish: a network's address and the length of its prefix. */
const rangesAddress = makerPage('/cloud-address-ranges.json');

type Provider = 'aws' | 'gcp' | 'azure';
type Ranges = Record<Provider, Record<'v4' | 'v6', [address: string, prefix: number][]>>;

interface CloudInfo {
	isAws: boolean;
	isGcp: boolean;
	isAzure: boolean;
}

/** Shared by all calls of the process; a failed download isn't kept. */
let pendingRanges: Promise<Ranges> | undefined;

type Fetch = (address: string) => Promise<Response>;

async function download(fetch: Fetch): Promise<Ranges> {
	const response = await fetch(rangesAddress);
	if (!response.ok) throw new Error(`${rangesAddress} answered with ${response.status}`);
	return (await response.json()) as Ranges;
}

function loadRanges(fetch: Fetch): Promise<Ranges> {
	pendingRanges ??= download(fetch).catch(error => {
		pendingRanges = undefined;
		throw error;
	});
	return pendingRanges;
}

/** Which provider's cloud a host runs in, by its address. The function sends web requests. */
export async function getCloudInfo(host: string | undefined, fetch: Fetch): Promise<CloudInfo> {
	if (!host) return { isAws: false, isGcp: false, isAzure: false };
	const { address } = await dns.lookup(host);
	const ranges = await loadRanges(fetch);
	const family = isIPv6(address) ? 'v6' : 'v4';
	const isIn = (provider: Provider) => {
		const networks = new BlockList();
		for (const [network, prefix] of ranges[provider][family]) networks.addSubnet(network, prefix, `ip${family}`);
		return networks.check(address, `ip${family}`);
	};
	const info = { isAws: isIn('aws'), isGcp: isIn('gcp'), isAzure: isIn('azure') };
	if (!info.isAws && !info.isGcp && !info.isAzure) info.isAws = await isNamedByAws(host);
	return info;
}

async function isNamedByAws(host: string): Promise<boolean> {
	try {
		return (await dns.resolveCname(host)).some(name => name.endsWith('.amazonaws.com'));
	} catch {
		return false;
	}
}
