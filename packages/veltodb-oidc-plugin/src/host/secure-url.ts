const loopbackHost = /^(\[::1]|localhost|127(\.\d+){3})$/;

/** Refuses addresses at which others could listen in. True for those of this machine, which may do without TLS. */
export function isLocalHTTPUrl(url: string, name: string): boolean {
	try {
		const { protocol, hostname } = new URL(url);
		if (protocol === 'https:') return false;
		if (protocol !== 'http:') throw new Error(`Unknown protocol '${protocol}' '${url}'`);
		if (!loopbackHost.test(hostname)) {
			throw new Error(`Need to specify https: when accessing non-local URL '${url}'`);
		}
		return true;
	} catch (error) {
		const { message } = error as Error;
		throw new Error(`${message} (validating: ${name})`, { cause: error });
	}
}
