const schemes: Record<string, string> = {
	HTTP: 'http',
	HTTPS: 'https',
	PROXY: 'http',
	SOCKS: 'socks5h',
	SOCKS4: 'socks4a',
	SOCKS5: 'socks5h',
};

/** What a proxy script says, such as "PROXY a:8080; DIRECT", as addresses to be tried in turn. An empty one stands for no proxy. */
export function readScriptAnswer(answer: string | undefined): string[] {
	const ways = (answer || 'DIRECT').split(';').map(way => way.trim().split(/\s+/));
	return ways
		.filter(([kind]) => kind)
		.map(([kind = '', server]) => [kind.toUpperCase(), server] as const)
		.map(([kind, server]) => (kind === 'DIRECT' ? '' : `${schemes[kind] ?? kind}://${server}`));
}
