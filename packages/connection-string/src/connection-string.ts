import { SearchParams, type TypedSearchParams } from './search-params';

/** Why a text is no connection string. The message never repeats the text: it may hold a password. */
export class ConnectionStringError extends Error {
	override readonly name = 'ConnectionStringError';
}

export interface ParseOptions {
	/** Accepts what somebody is still typing: hosts that are missing or can't exist, a password without a user name. */
	looseValidation?: boolean;
}

type Protocol = 'veltodb:' | 'veltodb+srv:';

// Up to the first "/" or "?" stand the credentials, which end at the last "@", and the hosts.
const form = /^(veltodb(?:\+srv)?:)\/\/(?:([^/?:]*)(?::([^/?]*))?@)?([^/?@]*)(?:\/([^?]*))?(?:\?(.*))?$/is;
const hostForm = /^(?:\[[\da-f:.]+(?:%25[\w.~-]+)?\]|%2F[^:]+|[^\s%:[\]]+)(?::(\d+))?$/i;

/**
 * A connection string to read and edit. All parts but `searchParams` are percent-encoded; what isn't when it is assigned
 * is encoded in the text. Each text has one normal form, and reading that gives it again.
 */
export class ConnectionString {
	protocol: Protocol;
	username: string;
	password: string;
	/** Host names with or without a port, IPv6 addresses in brackets, paths of sockets. */
	hosts: string[];
	/** The default database, after a "/". */
	pathname: string;
	readonly searchParams: SearchParams;

	constructor(text: string, { looseValidation = false }: ParseOptions = {}) {
		const match = form.exec(text.trim());
		if (!match) throw new ConnectionStringError('A connection string begins with "veltodb://" or "veltodb+srv://".');
		const [, protocol, username = '', password = '', hosts, database, query = ''] = match;
		if (holdsCredentials(hosts, database, query))
			throw new ConnectionStringError('A "/" or "?" in the user name or password has to be written as %2F or %3F.');
		this.protocol = protocol.toLowerCase() as Protocol;
		this.username = encode(username);
		this.password = encode(password);
		this.hosts = hosts.split(',').map(encodeHost);
		this.pathname = `/${encode(database ?? '')}`;
		this.searchParams = new SearchParams(query);
		if (!looseValidation) validate(this);
	}

	get isSRV(): boolean {
		return this.protocol === 'veltodb+srv:';
	}

	get href(): string {
		return this.toString();
	}

	toString(): string {
		const password = this.password && `:${encode(this.password)}`;
		const credentials = this.username || password ? `${encode(this.username)}${password}@` : '';
		const query = this.searchParams.size ? `?${this.searchParams}` : '';
		return `${this.protocol}//${credentials}${this.hosts.map(encodeHost).join(',')}/${encode(this.pathname.replace(/^\//, ''))}${query}`;
	}

	clone(): ConnectionString {
		return new ConnectionString(this.toString(), { looseValidation: true });
	}

	/** `searchParams` for code that knows the names of the options. */
	typedSearchParams<Options extends object>(): TypedSearchParams<Options> {
		return this.searchParams as unknown as TypedSearchParams<Options>;
	}
}

/**
 * Whether a "/" or "?" in the credentials cut them off: an "@" then stands where none belongs. Read as anything else, a
 * part of the password would count as the database or an option, and be shown and stored as such.
 */
function holdsCredentials(hosts: string, database: string | undefined, query: string): boolean {
	if (database?.includes('@')) return true;
	const isOrderly = database !== undefined && hosts.split(',').every(host => hostForm.test(host));
	return query.includes('@') && (!isOrderly || /(^|&)[^=&]*@/.test(query));
}

function validate({ isSRV, username, password, hosts }: ConnectionString) {
	const refuse = (message: string) => {
		throw new ConnectionStringError(message);
	};
	if (password && !username) refuse('A password needs a user name.');
	if ([username, password].some(text => !isDecodable(text)))
		refuse('The user name or password is not percent-encoded UTF-8.');
	if (hosts.some(host => !host)) refuse('A host name is missing.');
	const ports = hosts
		.map(
			host =>
				hostForm.exec(host) ??
				refuse('A host is a name, an IPv4 address or an IPv6 address in brackets, with or without ":" and a port.'),
		)
		.map(match => match?.[1]);
	if (ports.some(port => port !== undefined && !(Number(port) >= 1 && Number(port) <= 65535)))
		refuse('A port is a number from 1 to 65535.');
	if (isSRV && (hosts.length > 1 || ports[0] !== undefined))
		refuse('With "veltodb+srv://" there is one host name, without a port.');
}

const isDecodable = (text: string) => {
	try {
		return decodeURIComponent(text) !== undefined;
	} catch {
		return false;
	}
};

/** The one way to write a text: what is percent-encoded already stays so, a "%" that encodes nothing is one. */
function encode(text: string): string {
	const escaped = text.replace(/%(?![\da-f]{2})/gi, '%25');
	return isDecodable(escaped)
		? encodeURIComponent(decodeURIComponent(escaped))
		: escaped.replace(/[^\w.!~*'()%-]+/g, encodeURIComponent);
}

const encodeHost = (host: string) => host.replace(/%(?![\da-f]{2})|[\s/?#@\\]/gi, encodeURIComponent);
