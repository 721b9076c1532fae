const loopbackHost = /^(\[::1]|localhost|127(\.\d+){3})$/;

/** Refuses addresses at which others could listen in. Only those of this machine may do without TLS. */
export function validateSecureHTTPUrl(url: unknown, name: string): 'http-allowed' | 'http-disallowed' {
	if (url === undefined) return 'http-disallowed';
	try {
		if (typeof url !== 'string') throw new Error(`Expected string or URL object, got ${typeof url} instead`);
		const { protocol, hostname } = new URL(url);
		if (protocol === 'https:') return 'http-disallowed';
		if (protocol !== 'http:') throw new Error(`Unknown protocol '${protocol}' '${url}'`);
		if (!loopbackHost.test(hostname)) {
			throw new Error(`Need to specify https: when accessing non-local URL '${url}'`);
		}
		return 'http-allowed';
	} catch (error) {
		const { message } = error as Error;
		throw new Error(`${message} (validating: ${name})`, { cause: error });
	}
}
