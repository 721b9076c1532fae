import { describe, expect, test } from 'vitest';
import { CommaAndColonSeparatedRecord, ConnectionString, redactConnectionString } from './index';

const loose = { looseValidation: true };

describe('parsing', () => {
	test('gives the parts and one normal form', () => {
		const string = new ConnectionString(
			'VELTODB://us er:p%40ss:1@a.example,[::1]:27018,%2Ftmp%2Fveltodb-27017.sock?tls=true&readPreferenceTags=dc:ny&readPreferenceTags=',
		);
		expect(string).toMatchObject({
			protocol: 'veltodb:',
			isSRV: false,
			username: 'us%20er',
			password: 'p%40ss%3A1',
			hosts: ['a.example', '[::1]:27018', '%2Ftmp%2Fveltodb-27017.sock'],
			pathname: '/',
		});
		expect(string.searchParams.getAll('readPreferenceTags')).toEqual(['dc:ny', '']);
		expect(string.href).toBe(
			'veltodb://us%20er:p%40ss%3A1@a.example,[::1]:27018,%2Ftmp%2Fveltodb-27017.sock/?tls=true&readPreferenceTags=dc:ny&readPreferenceTags=',
		);
	});

	test.each([
		['veltodb://localhost', 'veltodb://localhost/'],
		['veltodb://u:p@ss@h/my db?appName=Velto+DB', 'veltodb://u:p%40ss@h/my%20db?appName=Velto%20DB'],
		['veltodb://u:100%@h/', 'veltodb://u:100%25@h/'],
		['veltodb://u:x@y%2541z@h/', 'veltodb://u:x%40y%2541z@h/'],
		['veltodb://u@h/?authSource=$external&x=a%26b', 'veltodb://u@h/?authSource=%24external&x=a%26b'],
		['veltodb://h/?readPreferenceTags=dc:ny,rack:1', 'veltodb://h/?readPreferenceTags=dc:ny,rack:1'],
		['veltodb+srv://h.example/?a=x@y', 'veltodb+srv://h.example/?a=x%40y'],
	])('%s is written as %s, which stays', (text, normal) => {
		expect(new ConnectionString(text).toString()).toBe(normal);
		expect(new ConnectionString(normal).toString()).toBe(normal);
	});

	test.each([
		'',
		'localhost:27017',
		'http://localhost',
		'veltodb:/localhost',
		'veltodb://user:pa/ss@host',
		'veltodb://user:pa?ss@host',
		'veltodb://user:pa/s?s@host/?tls=true',
	])('%j is refused, and the message keeps the password', text => {
		for (const options of [{}, loose]) {
			expect(() => new ConnectionString(text, options)).toThrow(
				expect.objectContaining({ name: 'ConnectionStringError', message: expect.not.stringContaining('ss@') }),
			);
		}
	});

	test.each([
		'veltodb://',
		'veltodb://a,,b',
		'veltodb://a:b',
		'veltodb://a:0',
		'veltodb://a:65536',
		'veltodb://[::1',
		'veltodb://a b',
		'veltodb://:secret@h',
		'veltodb+srv://a,b',
		'veltodb+srv://a:1',
		'veltodb://u:%ff@h',
	])('%j is accepted only while it is being typed', text => {
		expect(() => new ConnectionString(text)).toThrow(/\.$/);
		const typed = new ConnectionString(text, loose);
		expect(typed.clone()).toEqual(typed);
	});
});

test('whatever is assigned comes back from the text', () => {
	const string = new ConnectionString('veltodb://h');
	string.protocol = 'veltodb+srv:';
	string.username = 'a@b';
	string.password = '/?#%';
	string.hosts = ['c?d'];
	string.pathname = 'some/db';
	string.typedSearchParams<{ tls: boolean }>().set('tls', true);
	expect(string.toString()).toBe('veltodb+srv://a%40b:%2F%3F%23%25@c%3Fd/some%2Fdb?tls=true');
	const again = string.clone();
	again.hosts.push('e');
	again.searchParams.delete('tls');
	expect([string.hosts, string.searchParams.has('tls')]).toEqual([['c?d'], true]);
});

test('the names of options are found in any letter case', () => {
	const { searchParams } = new ConnectionString('veltodb://h/?TLS=1&w=1&tls=2&proxypassword=x');
	expect([searchParams.getAll('tls'), searchParams.get('proxyPassword')]).toEqual([['1', '2'], 'x']);
	searchParams.set('tls', '3');
	searchParams.delete('proxyPassword');
	expect(String(searchParams)).toBe('TLS=3&w=1');
});

test('a record of commas and colons keeps values that hold a colon', () => {
	const record = new CommaAndColonSeparatedRecord('SERVICE_NAME:db,TOKEN_RESOURCE:velto://x,EMPTY');
	expect(Object.fromEntries(record)).toEqual({ SERVICE_NAME: 'db', TOKEN_RESOURCE: 'velto://x', EMPTY: '' });
	record.delete('EMPTY');
	expect(String(record.set('A', 'b'))).toBe('SERVICE_NAME:db,TOKEN_RESOURCE:velto://x,A:b');
	expect(new CommaAndColonSeparatedRecord().size).toBe(0);
});

describe('redaction', () => {
	const shown = { redactUsernames: false, replacement: '*****' };

	test.each([
		['veltodb://u:p@h:1/db?tls=true', 'veltodb://<credentials>@h:1/db?tls=true', 'veltodb://u:*****@h:1/db?tls=true'],
		['veltodb://u@h', 'veltodb://<credentials>@h', 'veltodb://u@h'],
		[
			'veltodb://[::1]:27017,b:2/?appName=a@b',
			'veltodb://[::1]:27017,b:2/?appName=a@b',
			'veltodb://[::1]:27017,b:2/?appName=a@b',
		],
		[
			'veltodb://h/?proxyUsername=u&proxyPassword=p&w=1',
			'veltodb://h/?proxyUsername=<credentials>&proxyPassword=<credentials>&w=1',
			'veltodb://h/?proxyUsername=u&proxyPassword=*****&w=1',
		],
		[
			'veltodb://h/?authMechanismProperties=X%3A1%2CAWS_SESSION_TOKEN%3Aa%2Cb&w=1',
			'veltodb://h/?authMechanismProperties=X:1,AWS_SESSION_TOKEN:<credentials>&w=1',
			'veltodb://h/?authMechanismProperties=X:1,AWS_SESSION_TOKEN:*****&w=1',
		],
		[
			'cannot reach veltodb://h1 nor veltodb://u:p@h2',
			'cannot reach veltodb://h1 nor veltodb://<credentials>@h2',
			'cannot reach veltodb://h1 nor veltodb://u:*****@h2',
		],
	])('%s', (text, hidden, withUsernames) => {
		expect(redactConnectionString(text)).toBe(hidden);
		expect(redactConnectionString(text, shown)).toBe(withUsernames);
	});

	// Each secret is a chain of marked pieces joined by what could end it early.
	const joints = ['', '@', '/', '?', ':', '#', '%', '%40', '%41', ' ', '\n', '\r\n', ',', '[', ']', '=', '$', 'ü'];
	const secrets = joints.flatMap(one => joints.map(other => `SECRET${one}SECRET${other}SECRET`));
	const places: ((secret: string) => string)[] = [
		secret => `veltodb://user:${secret}@host/db?tls=true`,
		secret => `veltodb+srv://user:${secret}@host`,
		secret => `\nveltodb://:${secret}@a,b:2/?x=${encodeURIComponent('@')}`,
		secret => `user:${secret}@host`,
		secret => `veltodb//user:${secret}@host/`,
		secret => `veltodb://user:${secret.replaceAll('@', '')}`,
		secret => `veltodb://h/?tlsCertificateKeyFilePassword=${secret}&tls=true`,
		secret => `veltodb://u:p@h/?proxyPass%77ord=${secret}`,
		secret => `veltodb://h\n?PROXYPASSWORD=${secret}`,
		secret => `veltodb://h/?authMechanismProperties=A:b,AWS_SESSION_TOKEN:${secret}`,
		secret => `veltodb://h/?authMechanismProperties=${encodeURIComponent(`AWS_SESSION_TOKEN:${secret}`)}&tls=true`,
	];
	test.each(places.map(place => [place('…'), place]))('no secret survives in %j', (_, place) => {
		const survivors = secrets
			.map(place)
			.filter(text => [undefined, shown].some(options => redactConnectionString(text, options).includes('SECRET')));
		expect(survivors).toEqual([]);
	});
});
