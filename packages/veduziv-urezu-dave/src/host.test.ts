/*
 * Checks that local names and addresses are recognized with ports, brackets, capitals or a whole
 * connection string, and that look-alike names, other addresses and missing input are not.
 */
import { expect, test } from 'vitest';
import { isLocalhost } from '.';

test.each([
	'localhost',
	'LocalHost:27017',
	'127.0.0.1',
	'127.255.0.255:1',
	'0.0.0.0',
	'[::1]:27017',
	'[0:0:0:0:0:0:0:1]',
	'veltodb://me:pw@127.0.0.1:27017,example.com/',
])('%s is this machine', host => expect(isLocalhost(host)).toBe(true));

test.each([
	'',
	undefined,
	'127.0.0.256',
	'127.0.0.1.example.com',
	'localhost.example.com',
	'[::2]',
	'[2001:db8::1]',
	'veltodb://localhost@example.com/',
])('%s is not', host => expect(isLocalhost(host)).toBe(false));
