/*
 * Builds one connection string from the specifier, host and port that a user gives. A full string
 * is taken nearly as it is, a list of hosts becomes a replica set or a plain list, and other input
 * becomes a single address with defaults filled in. The same address may not be given in two ways,
 * and such conflicts are refused and not resolved. At the end, direct connection and a short
 * timeout for local servers are added where the user has not decided them.
 */
import { CommaAndColonSeparatedRecord, ConnectionString } from '@gannet/connection-string';
import { CommonErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import { __ } from '@gannet/shell-messages';
import type { CliOptions } from './cli-options';

const refuse = (text: string): never => {
	throw new VeltoshInvalidInputError(text, CommonErrors.InvalidArgument);
};
const textOf = (reason: string) => __(`cli-repl.uri-generator.${reason}`);

/**
 * Splits "h1:1" into "h1" and "1", and "[::1]:5" into "[::1]" and "5"; an IPv6 address keeps its
 * brackets.
 */
const hostForm = /^([\w.-]+|\[[\da-f:]+\])(?::(\d+))?$/i;
/** A host, perhaps with a port and a database. */
const shortForm = /^([a-z\d][\w.-]+)(?::(\d+))?(?:\/(\S*))?$/i;

/** Makes a complete connection string of the ways in which users say where to connect. */
export function generateUri(options: CliOptions): string {
	// Comes first, so the other options are not even looked at when there is to be no connection.
	if (options.nodb) return '';
	const uri = toConnectionString(options);
	// The name must end there or be followed by a port, so "localhost.example" does not count. One
	// remote host makes the whole list remote.
	const isLocal = uri.hosts.every(host => /^(localhost|127\.0\.0\.1)(:|$)/.test(host));
	// nobody wants to wait half a minute to hear that no server runs on this machine
	if (isLocal && !uri.searchParams.has('serverSelectionTimeoutMS')) {
		uri.searchParams.set('serverSelectionTimeoutMS', '2000');
	}
	return uri.toString();
}

function toConnectionString(options: CliOptions): ConnectionString {
	const { connectionSpecifier: specifier = '', port } = options;
	if (/^veltodb(\+srv)?:\/\//i.test(specifier)) {
		const uri = new ConnectionString(specifier);
		checkConflicts(options, uri);
		return uri.isSRV ? uri : withDirectConnection(uri);
	}
	const { setName, hosts } = readHostList(options.host);
	if (setName || hosts.length > 1) {
		const uri = new ConnectionString(`veltodb://host/${encodeURIComponent(specifier)}`);
		uri.hosts = hosts.map(([name, ownPort]) => {
			if (port && ownPort && ownPort !== port) refuse(textOf('host-list-port-mismatch'));
			return withPort(name, ownPort ?? port);
		});
		if (setName) uri.searchParams.set('replicaSet', setName);
		return withDirectConnection(uri);
	}
	const { host, port: ownPort, database = '' } = readSpecifier(specifier);
	// Once the specifier names an address, the host and port options are refused; a mere database
	// name can be combined with them.
	if (host || ownPort) checkConflicts(options);
	const address = withPort(host ?? getHost(options), ownPort ?? getPort(options));
	return withDirectConnection(new ConnectionString(`veltodb://${address}/${encodeURIComponent(database)}`));
}

const withPort = (host: string, port: string | undefined) => (port ? `${host}:${port}` : host);

/** Nothing when the option names anything but hosts. */
function readHostList(text = ''): { setName?: string; hosts: [name: string, port?: string][] } {
	const parts = text.split('/');
	const list = parts.pop() ?? '';
	const matches = list
		.split(',')
		.filter(Boolean)
		.map(entry => hostForm.exec(entry));
	// An empty list sends the caller on to splitHost, which names the offending character, as for
	// "a%b".
	if (parts.length > 1 || matches.includes(null)) return { hosts: [] };
	return { setName: parts[0], hosts: matches.map(match => [match?.[1] ?? '', match?.[2]]) };
}

function readSpecifier(specifier: string): { host?: string; port?: string; database?: string } {
	if (!specifier) return {};
	const match = shortForm.exec(specifier);
	// Words the short form does not match, such as the single letter "x", are still fine as
	// database names unless they contain one of these characters.
	if (!match && /[/\\. "$]/.test(specifier)) refuse(`Invalid URI: ${specifier}`);
	const [, host = specifier, port, database] = match ?? [];
	// a single word is the name of a database
	return port || database || host.includes('.') ? { host, port, database } : { database: host };
}

function checkConflicts({ host, port, gssapiServiceName }: CliOptions, uri?: ConnectionString): void {
	if (host || port) refuse(textOf('no-host-port'));
	if (!uri) return;
	const properties = new CommaAndColonSeparatedRecord(uri.searchParams.get('authMechanismProperties'));
	const serviceName = properties.get('SERVICE_NAME');
	// Naming the service twice is accepted as long as both agree.
	if (gssapiServiceName && serviceName !== undefined && serviceName !== gssapiServiceName) {
		refuse(textOf('diverging-service-name'));
	}
	if (uri.searchParams.has('gssapiServiceName')) refuse(textOf('gssapi-service-name-unsupported'));
}

/** A single server is meant to be that server, and not whatever its replica set has chosen. */
function withDirectConnection(uri: ConnectionString): ConnectionString {
	// Any of these parameters, whatever its value, settles the question and is left alone.
	const isDecided = ['replicaSet', 'directConnection', 'loadBalanced'].some(name => uri.searchParams.has(name));
	if (!isDecided && uri.hosts.length === 1) uri.searchParams.set('directConnection', 'true');
	return uri;
}

/** The parts of the option `host`. */
function splitHost(host: string): string[] {
	const strange = /[^a-z\d.:[\]_-]/i.exec(host);
	if (strange) refuse(`${textOf('invalid-host')}: ${strange[0]}`);
	// "h:1" gives "h" and "1", and "[::1]" gives itself and no port, since colons inside brackets
	// do not separate.
	return /^(\[.*\]|[^:]*)(?::(.*))?$/.exec(host)?.slice(1) ?? [];
}

const getHost = ({ host }: CliOptions) => (host && splitHost(host)[0]) || '127.0.0.1';

function getPort({ host, port }: CliOptions): string {
	const ownPort = host && splitHost(host)[1];
	// Repeating the same port is harmless: "[::1]:5" with port 5 passes, "h:1" with port 2 does
	// not.
	if (ownPort && port && port !== ownPort) refuse(textOf('no-host-port'));
	return ownPort || port || '27017';
}
