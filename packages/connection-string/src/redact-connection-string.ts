import { ConnectionString } from './connection-string';

interface RedactOptions {
	/** What stands in place of a secret. */
	replacement?: string;
	/** Hides user names, too; true by default. */
	redactUsernames?: boolean;
}

/**
 * The text without its secrets: credentials, passwords of keys and proxies, session tokens. It need not be a valid
 * connection string, and may hold several among other words: where it is unclear what is secret, too much goes.
 */
export function redactConnectionString(text: string, options: RedactOptions = {}): string {
	return text
		.split(/(?=veltodb(?:\+srv)?:\/\/)/i)
		.map(piece => redactPiece(piece, options))
		.join('');
}

function redactPiece(piece: string, { replacement = '<credentials>', redactUsernames = true }: RedactOptions): string {
	const [start] = /^\s*(?:[\w+]*:?\/\/+)?/.exec(piece) as RegExpExecArray;
	const rest = piece.slice(start.length);
	if (!isReadable(piece) && rest.includes('@')) return start + replacement;

	const end = rest.split(/[/?]/, 1)[0].lastIndexOf('@');
	if (end === -1) {
		const hosts = start.includes('//') ? redactUnfinished(rest, replacement) : rest;
		return start + redactOptions(hosts, replacement, redactUsernames);
	}
	const [username, password] = rest.slice(0, end).split(':');
	const credentials = redactUsernames ? replacement : password === undefined ? username : `${username}:${replacement}`;
	return start + credentials + redactOptions(rest.slice(end), replacement, redactUsernames);
}

const isReadable = (text: string) => {
	try {
		return Boolean(new ConnectionString(text, { looseValidation: true }));
	} catch {
		return false;
	}
};

/** Hides what stands like a port but is none: the password of somebody who hasn't typed the "@" yet. */
const redactUnfinished = (hosts: string, replacement: string) =>
	hosts.replace(
		/^((?:[^:/?[]|\[[^\]]*\]|:\d*(?=[,/?\s]|$))*:)(?!\d*(?:[,/?\s]|$)).*$/s,
		(_, start) => start + replacement,
	);

const secretOption = /password|passphrase|secret|token|^key$|^pfx$/i;

function redactOptions(text: string, replacement: string, redactUsernames: boolean): string {
	const option = /([?&\s])([^=&?\s]*)=/g;
	let result = '';
	let at = 0;
	for (let match = option.exec(text); match; match = option.exec(text)) {
		const name = decode(match[2]);
		const end = text.indexOf('&', option.lastIndex);
		const value = text.slice(option.lastIndex, end === -1 ? undefined : end);
		const isSecret = secretOption.test(name) || (redactUsernames && /username/i.test(name));
		const redacted = isSecret ? replacement : redactSessionToken(value, replacement);
		if (redacted === value) continue;
		result += text.slice(at, option.lastIndex) + redacted;
		at = option.lastIndex += value.length;
	}
	return result + text.slice(at);
}

/** The token stands in a list of properties, perhaps percent-encoded. What follows it may belong to it. */
function redactSessionToken(value: string, replacement: string): string {
	const properties = decode(value);
	if (!/session_token/i.test(properties)) return value;
	return properties.replace(/(session_token:?).*/is, (_, name) => name + replacement);
}

const decode = (text: string) => {
	try {
		return decodeURIComponent(text);
	} catch {
		return text;
	}
};
