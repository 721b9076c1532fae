import { createPrivateKey, type KeyObject } from 'node:crypto';

/** The library behind SSH reads these files itself, and PuTTY's second version with the two old kinds of keys. */
const readable = /^(?:-----BEGIN (?:OPENSSH|RSA|DSA|EC) PRIVATE KEY-----|PuTTY-User-Key-File-2: ssh-(?:rsa|dss)\b)/;

/** The private key of a file, in a form that the library reads; only OpenSSL's general one has to be changed for that. */
export function readPrivateKey(file: Buffer, passphrase: string | undefined): string | Buffer {
	const text = file.toString('latin1').trimStart();
	if (readable.test(text)) return file;
	if (text.startsWith('PuTTY-User-Key-File-')) {
		throw new Error(
			'This private key is stored in a form of PuTTY’s that Gannet can’t read. Open it in PuTTYgen, choose "Conversions" and "Export OpenSSH key", and use the file that this makes.',
		);
	}
	if (!/^-----BEGIN (?:ENCRYPTED )?PRIVATE KEY-----/.test(text)) return file;
	let key: KeyObject;
	try {
		key = createPrivateKey({ key: file, passphrase });
	} catch (cause) {
		const isEncrypted = text.startsWith('-----BEGIN ENCRYPTED');
		throw new Error(
			isEncrypted
				? 'The private key can’t be decrypted with this passphrase.'
				: 'The file with the private key is damaged.',
			{ cause },
		);
	}
	const type = key.asymmetricKeyType;
	if (type === 'rsa') return key.export({ type: 'pkcs1', format: 'pem' });
	if (type === 'ec') return key.export({ type: 'sec1', format: 'pem' });
	if (type === 'ed25519') return writeOpenSSH(key);
	throw new Error(`A private key of the kind ${type} can’t be used for SSH.`);
}

const number = (value: number) => {
	const bytes = Buffer.alloc(4);
	bytes.writeUInt32BE(value);
	return bytes;
};
const field = (content: string | Buffer) => Buffer.concat([number(Buffer.byteLength(content)), Buffer.from(content)]);

/** An Ed25519 key has no other form that the library knows. */
function writeOpenSSH(key: KeyObject): string {
	const { x = '', d = '' } = key.export({ format: 'jwk' });
	const [open, secret] = [Buffer.from(x, 'base64url'), Buffer.from(d, 'base64url')];
	const type = field('ssh-ed25519');
	const check = Buffer.alloc(8); // twice the same number, by which a wrong passphrase would be found
	const content = Buffer.concat([check, type, field(open), field(Buffer.concat([secret, open])), field('')]);
	const padding = Buffer.from([1, 2, 3, 4, 5, 6, 7].slice(0, (8 - (content.length % 8)) % 8));
	const file = Buffer.concat([
		Buffer.from('openssh-key-v1\0'),
		...['none', 'none', ''].map(field),
		number(1),
		field(Buffer.concat([type, field(open)])),
		field(Buffer.concat([content, padding])),
	]);
	const lines = file.toString('base64').replace(/.{70}/g, '$&\n');
	return `-----BEGIN OPENSSH PRIVATE KEY-----\n${lines}\n-----END OPENSSH PRIVATE KEY-----\n`;
}
