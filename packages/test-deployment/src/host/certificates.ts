/*
 * Builds X.509 certificates by nesting DER elements, as Node's crypto module makes keys and
 * signatures but no certificates. An authority first creates its own key pair and signs its own
 * certificate with it; the same key then signs what it issues, each time for a new key pair.
 * Whoever is to accept an issued certificate therefore needs the certificate of that same
 * authority.
 */
import { generateKeyPairSync, type KeyObject, randomBytes, sign } from 'node:crypto';
import { isIP } from 'node:net';

/** Both in PEM, under the names that Node's TLS functions take. */
export interface Certificate {
	key: string;
	cert: string;
}

const tag = {
	boolean: 0x01,
	integer: 0x02,
	bits: 0x03,
	bytes: 0x04,
	id: 0x06,
	text: 0x0c,
	time: 0x17,
	sequence: 0x30,
	set: 0x31,
};

/** One element of DER: its kind, its length and its content. */
function der(kind: number, ...content: (Buffer | number[])[]): Buffer {
	const body = Buffer.concat(content.map(part => Buffer.from(part)));
	// Below 128 the length is one byte; otherwise the first byte tells how many follow, so 300
	// gives 82 01 2c. Two bytes reach up to 65,535.
	const length =
		body.length < 0x80
			? [body.length]
			: body.length < 0x100
				? [0x81, body.length]
				: [0x82, body.length >> 8, body.length & 0xff];
	return Buffer.concat([Buffer.from([kind, ...length]), body]);
}

const ids = {
	commonName: [0x55, 0x04, 0x03],
	alternativeNames: [0x55, 0x1d, 0x11],
	basicConstraints: [0x55, 0x1d, 0x13],
	ecdsaWithSha256: [0x2a, 0x86, 0x48, 0xce, 0x3d, 0x04, 0x03, 0x02],
};

const nameOf = (text: string) =>
	der(tag.sequence, der(tag.set, der(tag.sequence, der(tag.id, ids.commonName), der(tag.text, Buffer.from(text)))));
/**
 * Two digits each from the year to the second, in UTC: 2030-01-02T03:04:05 gives "300102030405Z".
 */
const timeOf = (time: number) =>
	der(tag.time, Buffer.from(`${new Date(time).toISOString().slice(2, 19).replaceAll(/[-:T]/g, '')}Z`));
const extension = (id: number[], value: Buffer) => der(tag.sequence, der(tag.id, id), der(tag.bytes, value));
const addressBytes = (address: string) => Buffer.from(address.split('.').map(Number));

export interface Authority {
	/** Its own, in PEM. */
	certificate: string;
	/** For a server with these host names and addresses, or for a user. */
	issue(subject: string, hosts?: string[]): Certificate;
}

/** One for each deployment: its keys live as long as the process. */
export function createAuthority(): Authority {
	const algorithm = der(tag.sequence, der(tag.id, ids.ecdsaWithSha256));
	const authorityName = 'Test authority';
	const day = 86_400_000;

	function certify(subject: string, publicKey: KeyObject, extensions: Buffer): string {
		// This is the part that gets signed. The 1 before the random serial bytes keeps the number
		// positive and free of leading zeros. Starting a day ago lets clocks that run behind
		// accept it.
		const content = der(
			tag.sequence,
			der(0xa0, der(tag.integer, [2])), // version 3
			der(tag.integer, [1], randomBytes(8)),
			algorithm,
			nameOf(authorityName),
			der(tag.sequence, timeOf(Date.now() - day), timeOf(Date.now() + 365 * day)),
			nameOf(subject),
			publicKey.export({ type: 'spki', format: 'der' }),
			der(0xa3, der(tag.sequence, extensions)),
		);
		// The algorithm has to equal the one inside the signed part. The 0 before the signature
		// says that its last byte has no unused bits.
		const certificate = der(
			tag.sequence,
			content,
			algorithm,
			der(tag.bits, [0], sign('sha256', content, authorityKeys.privateKey)),
		);
		const lines = certificate.toString('base64').match(/.{1,64}/g) as string[];
		return ['-----BEGIN CERTIFICATE-----', ...lines, '-----END CERTIFICATE-----', ''].join('\n');
	}

	const makeKeys = () => generateKeyPairSync('ec', { namedCurve: 'P-256' });
	// Has to be set before the first call of certify, which signs with it.
	const authorityKeys = makeKeys();
	const isAuthority = extension(ids.basicConstraints, der(tag.sequence, der(tag.boolean, [0xff])));
	return {
		certificate: certify(authorityName, authorityKeys.publicKey, isAuthority),

		issue(subject, hosts = []) {
			const { publicKey, privateKey } = makeKeys();
			const names = hosts.map(host => (isIP(host) ? der(0x87, addressBytes(host)) : der(0x82, Buffer.from(host))));
			const extensions = names.length ? extension(ids.alternativeNames, der(tag.sequence, ...names)) : Buffer.alloc(0);
			return {
				key: String(privateKey.export({ type: 'pkcs8', format: 'pem' })),
				cert: certify(subject, publicKey, extensions),
			};
		},
	};
}
