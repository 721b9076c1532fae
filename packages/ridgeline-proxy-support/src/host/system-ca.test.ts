import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { rootCertificates } from 'node:tls';
import { createAuthority } from '@gannet/test-deployment/host';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { mergeCA, resetSystemCACache, systemCA } from './system-ca';

const certificate = (name: string) => `-----BEGIN CERTIFICATE-----\n${name}\n-----END CERTIFICATE-----`;
const own = createAuthority().certificate.trim();
let folder: string;

beforeAll(async () => {
	folder = await mkdtemp(join(tmpdir(), 'system-ca-'));
	await writeFile(
		join(folder, 'store.pem'),
		`# a comment\n${certificate('damaged')}\n${own}\n${rootCertificates[0]}\n`,
	);
	await writeFile(join(folder, 'connection.pem'), certificate('file'));
});
afterAll(() => rm(folder, { recursive: true }));
afterEach(() => vi.unstubAllEnvs());

const useStore = (path: string) => {
	vi.stubEnv('SSL_CERT_FILE', path);
	resetSystemCACache();
};

test('merges lists, texts and bytes, each certificate once', () => {
	expect(mergeCA(undefined, '', ['a', 'b'], new TextEncoder().encode('a'), 'c')).toBe('a\nb\nc');
	expect(mergeCA([], undefined)).toBe('');
});

test.skipIf(process.platform !== 'linux')(
	'puts what can be read of the system before the built-in roots, the caller and the file',
	async () => {
		useStore(join(folder, 'store.pem'));
		const result = await systemCA({ ca: certificate('caller'), tlsCAFile: join(folder, 'connection.pem') });
		const [first, ...others] = rootCertificates;
		const expected = [own, first, ...others, certificate('caller'), certificate('file')];
		expect(result).toEqual({ ca: expected.join('\n'), systemCACount: rootCertificates.length + 2, messages: [] });
	},
);

test.skipIf(process.platform !== 'linux')(
	'goes on without the system, but not without the file that was named',
	async () => {
		useStore(join(folder, 'missing.pem'));
		const result = await systemCA();
		expect(result.ca).toBe(rootCertificates.join('\n'));
		expect(result.systemCertsError).toMatchObject({ code: 'ENOENT' });
		await expect(systemCA({ tlsCAFile: join(folder, 'missing.pem') })).rejects.toMatchObject({ code: 'ENOENT' });
	},
);
