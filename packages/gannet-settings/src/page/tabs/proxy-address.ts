import { decodeCredential } from '@gannet/ridgeline-proxy-support';

/** The address of a proxy as the user edits it: its credentials have fields of their own, in which nothing is encoded. */
export interface ProxyAddress {
	url: string;
	username: string;
	password: string;
	/** Why the address can't be used */
	error?: string;
}

function parse(text: string) {
	const url = new URL(text);
	// "proxy.lan:3128" would be an address with the scheme "proxy.lan".
	if (!url.host && !url.protocol.startsWith('pac+')) throw new TypeError('Invalid URL');
	return url;
}

export function readProxyAddress(proxy = ''): ProxyAddress {
	if (!proxy) return { url: '', username: '', password: '' };
	try {
		const url = parse(proxy);
		const credentials = { username: decodeCredential(url.username), password: decodeCredential(url.password) };
		url.username = '';
		url.password = '';
		return { url: url.href, ...credentials };
	} catch (error) {
		return { url: proxy, username: '', password: '', error: (error as Error).message };
	}
}

/** Fails for an address that isn't one. */
export function buildProxyAddress({ url: text, username, password }: ProxyAddress): string {
	if (!text) return '';
	const url = parse(text);
	url.username = encodeURIComponent(username);
	url.password = encodeURIComponent(password);
	return url.href;
}

/** Gives the address after an edit and, when it can be used, the text to store. */
export function editProxyAddress(address: ProxyAddress, edit: Partial<ProxyAddress>) {
	const edited: ProxyAddress = { ...address, ...edit, error: undefined };
	if (edit.url !== undefined) {
		const { username, password } = readProxyAddress(edit.url);
		if (username || password) Object.assign(edited, { username, password });
	}
	try {
		const proxy = buildProxyAddress(edited);
		// Credentials in the address would contradict the fields as soon as one of these is edited.
		if (edit.url === undefined) edited.url = readProxyAddress(proxy).url;
		return { edited, proxy };
	} catch (error) {
		return { edited: { ...edited, error: (error as Error).message } };
	}
}
