import { VeltoParseError } from '../errors';

const defaultPort = 27017;

/** Where a server listens: a name or address with a port, or the path of a local socket. */
export class HostAddress {
	declare readonly socketPath?: string;
	declare readonly host?: string;
	declare readonly port?: number;

	constructor(text: string) {
		if (text.endsWith('.sock')) {
			this.socketPath = decodeURIComponent(text);
			return;
		}
		const [, bracketed, plain, port] = /^(?:\[([^\]]+)\]|([^:]+))(?::(\d+))?$/.exec(text) ?? [];
		// a connection string writes fe80::1%eth0 as fe80::1%25eth0
		const host = (bracketed?.replace('%25', '%') ?? plain)?.toLowerCase();
		const number = port === undefined ? defaultPort : Number(port);
		if (!host) throw new VeltoParseError(`${text} is no host name`);
		if (number < 1 || number > 65535) throw new VeltoParseError(`${text} has a port outside the range from 1 to 65535`);
		this.host = host;
		this.port = number;
	}

	/** The form in which servers name each other. */
	toString(): string {
		if (this.socketPath !== undefined) return this.socketPath;
		return this.host?.includes(':') ? `[${this.host}]:${this.port}` : `${this.host}:${this.port}`;
	}
}
