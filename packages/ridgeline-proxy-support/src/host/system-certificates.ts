import { execFile } from 'node:child_process';
import { X509Certificate } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';

/** Where the families of Linux keep all certificates in one file. */
const bundles = [
	'/etc/ssl/certs/ca-certificates.crt',
	'/etc/pki/tls/certs/ca-bundle.crt',
	'/etc/ssl/ca-bundle.pem',
	'/etc/ssl/cert.pem',
];

/** The system's own list of roots isn't among those that are searched by default. */
const keychains = [[], ['/System/Library/Keychains/SystemRootCertificates.keychain']];

const listWindowsStore = `
$stores = 'Cert:\\LocalMachine\\Root', 'Cert:\\LocalMachine\\CA', 'Cert:\\CurrentUser\\Root', 'Cert:\\CurrentUser\\CA'
Get-ChildItem $stores | ForEach-Object {
	"-----BEGIN CERTIFICATE-----"
	[Convert]::ToBase64String($_.RawData, 'InsertLineBreaks')
	"-----END CERTIFICATE-----"
}`;

export const certificateForm = /-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g;

const run = async (program: string, args: string[]) =>
	(await promisify(execFile)(program, args, { maxBuffer: 64 * 1024 * 1024, windowsHide: true })).stdout;

async function readBundle(): Promise<string> {
	const paths = process.env.SSL_CERT_FILE ? [process.env.SSL_CERT_FILE] : bundles;
	const attempts = paths.map(path => readFile(path, 'utf8'));
	return Promise.any(attempts).catch(({ errors }: AggregateError) => {
		throw errors[0];
	});
}

/** OpenSSL stops at the first certificate that it can't read, so one of them would take away all that stand behind it. */
function isReadable(certificate: string): boolean {
	try {
		return Boolean(new X509Certificate(certificate));
	} catch {
		return false;
	}
}

/** The certificates that the operating system trusts, each in PEM form. */
export async function readSystemCertificates(): Promise<string[]> {
	let text: string;
	if (process.platform === 'darwin') {
		const lists = keychains.map(keychain => run('/usr/bin/security', ['find-certificate', '-a', '-p', ...keychain]));
		text = (await Promise.all(lists)).join('\n');
	} else if (process.platform === 'win32') {
		text = (await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', listWindowsStore])).replaceAll(
			'\r',
			'',
		);
	} else text = await readBundle();
	return (text.match(certificateForm) ?? []).filter(isReadable);
}
