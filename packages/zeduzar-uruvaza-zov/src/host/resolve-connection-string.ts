import { randomInt } from 'node:crypto';
import { ConnectionString } from '@gannet/connection-string';
import { type DnsQueries, systemQueries } from './system-queries';

const defaultPort = 27017;

/** Options that whoever runs the deployment can publish. */
const publishedOptions = ['authSource', 'replicaSet', 'loadBalanced'];

/** Turns a string with "veltodb+srv://" into one that names the deployment's hosts; others stay as they are. */
export async function resolveConnectionString(text: string, queries: DnsQueries = systemQueries): Promise<string> {
	if (text.startsWith('veltodb://')) return text;
	if (!text.startsWith('veltodb+srv://')) throw new Error('Unknown URL scheme');
	const connectionString = new ConnectionString(text, { looseValidation: true });
	const { searchParams: params, hosts } = connectionString;
	const name = withoutFinalDot(hosts.join()); // several are no name, and DNS will say so
	if (/:\d*$/.test(name)) throw new Error('veltodb+srv:// URL cannot have port number');

	const [found, published] = await Promise.all([
		findHosts(name, params.get('srvServiceName') || 'veltodb', queries),
		findOptions(name, queries),
	]);
	connectionString.protocol = 'veltodb:';
	connectionString.hosts = choose(found, Number(params.get('srvMaxHosts')) || 0);
	for (const [option, value] of published) if (!params.has(option)) params.set(option, value);
	if (!params.has('tls') && !params.has('ssl')) params.set('tls', 'true');
	params.delete('srvServiceName');
	params.delete('srvMaxHosts');
	return connectionString.toString();
}

async function findHosts(name: string, service: string, queries: DnsQueries): Promise<string[]> {
	const answer = await queries.resolveSrv(`_${service}._tcp.${name}`);
	if (!answer?.length) throw new Error('No addresses found at host');
	const records = answer.map(({ name, port }) => ({ name: withoutFinalDot(name), port }));
	const stranger = records.find(record => !isPlainName(record.name) || !isOfDomain(record.name, name));
	if (stranger) {
		throw new Error(
			`Server record does not share hostname with parent URI: ${stranger.name} isn't part of the domain of ${name}`,
		);
	}
	return records.map(({ name, port }) => (port && port !== defaultPort ? `${name}:${port}` : name));
}

/** DNS takes names with and without it. */
const withoutFinalDot = (name: string) => name.replace(/\.$/, '');

/** Names come from outside: one with a comma would bring in a further host. */
const isPlainName = (name: string) => /^[\w.-]+$/.test(name);

/** All after the first label, with a dot before it. */
const domainOf = (name: string) => `.${name.toLowerCase().replace(/^[^.]*\./, '')}`;

/** A forged answer could name any host of "com", so a name that short is a domain by itself. */
const isOfDomain = (host: string, name: string) =>
	name.split('.').length < 3
		? `.${host}`.toLowerCase().endsWith(`.${name}`.toLowerCase())
		: domainOf(host).endsWith(domainOf(name));

const noAnswerCodes = ['ENODATA', 'ENOTFOUND'];

async function findOptions(name: string, queries: DnsQueries): Promise<URLSearchParams> {
	const records = await queries.resolveTxt(name).catch((error: NodeJS.ErrnoException): string[][] => {
		if (error.code && !noAnswerCodes.includes(error.code)) throw error;
		return [];
	});
	if (records.length > 1) throw new Error('Multiple text records not allowed');
	const options = new URLSearchParams(records[0]?.join('') ?? '');
	for (const [option, value] of options) {
		if (!publishedOptions.includes(option)) {
			throw new Error(`Text record must only set ${publishedOptions.join(', ')}`);
		}
		if (!value) throw new Error('Cannot have empty URI params in DNS TXT Record');
		if (option === 'loadBalanced' && value !== 'true' && value !== 'false') {
			throw new Error(`DNS TXT Record contains invalid value ${value} for loadBalanced option (allowed: true, false)`);
		}
	}
	return options;
}

/** So many hosts by chance, so that the clients of a large deployment spread over it; 0 stands for all. */
function choose(hosts: string[], count: number): string[] {
	if (count <= 0 || count >= hosts.length) return hosts;
	const rest = [...hosts];
	return Array.from({ length: count }, () => rest.splice(randomInt(rest.length), 1)[0] as string);
}
