/*
 * Checks the calculation of a SCRAM proof against published exchanges. It needs no connection,
 * since prove gets the nonce and the salted password from its caller and so gives the same answer
 * each time.
 */
import { pbkdf2Sync } from 'node:crypto';
import { expect, test } from 'vitest';
import { prove } from './scram';

// The exchanges that RFC 5802 and RFC 7677 print, both with the password "pencil".
test.each([
	{
		hash: 'sha1',
		nonce: 'fyko+d2lbbFgONRv9qkxdawL',
		serverFirst: 'r=fyko+d2lbbFgONRv9qkxdawL3rfcNHYJY1ZVvWVs7j,s=QSXCR+Q6sek8bf92,i=4096',
		message: 'c=biws,r=fyko+d2lbbFgONRv9qkxdawL3rfcNHYJY1ZVvWVs7j,p=v0X8v3Bz2T0CJGbJQyF0X+HI4Ts=',
		signature: 'rmF9pqV8S7suAoZWja4dJRkFsKQ=',
	},
	{
		hash: 'sha256',
		nonce: 'rOprNGfwEbeRWgbNEkqO',
		serverFirst: 'r=rOprNGfwEbeRWgbNEkqO%hvYDpWUa2RaTCAfuxFIlj)hNlF$k0,s=W22ZaJ0SNY7soEsUEjb6gQ==,i=4096',
		message:
			'c=biws,r=rOprNGfwEbeRWgbNEkqO%hvYDpWUa2RaTCAfuxFIlj)hNlF$k0,p=dHzbZapWIk4jUhN+Ute9ytag9zjfMHgsqmmiz7AndVQ=',
		signature: '6rriTRBi23WpRR/wtup+mMhUZUn/dB5nLTJRsjl95G4=',
	},
])('proves a password with $hash', ({ hash, nonce, serverFirst, message, signature }) => {
	const salt = Buffer.from(/s=([^,]+)/.exec(serverFirst)?.[1] as string, 'base64');
	// The key is as long as the output of its hash, 20 or 32 bytes, and 4096 is the i= of both
	// server messages.
	const salted = pbkdf2Sync('pencil', salt, 4096, hash === 'sha1' ? 20 : 32, hash);
	const proof = prove(hash, salted, 'user', nonce, serverFirst);
	expect(proof.message).toBe(message);
	expect(proof.serverSignature.toString('base64')).toBe(signature);
	// The server's r= does not begin with this nonce, so prove must refuse it.
	expect(() => prove(hash, salted, 'user', 'another nonce', serverFirst)).toThrow('doesn’t continue ours');
});
