import { serialize } from '@gannet/bson';
import { expect, test } from 'vitest';
import type { DataServiceHost } from './protocol';
import { RemoteDataService } from './remote-data-service';

test('a text that isn’t valid UTF-8 is an error unless the connection string lets it pass', async () => {
	const bytes = serialize({ a: 'x' });
	// The byte 0xff occurs in no valid UTF-8 text.
	bytes[bytes.lastIndexOf('x'.charCodeAt(0))] = 0xff;
	// One piece holding one document, as the host would send a short list.
	const host = { run: async () => [bytes] } as Partial<DataServiceHost> as DataServiceHost;
	const find = (connectionString: string) =>
		new RemoteDataService(0, { connectionString }, {}, host, new Map()).find('shop.orders', {});
	await expect(find('veltodb://localhost/')).rejects.toThrow('UTF-8');
	expect(await find('veltodb://localhost/?enableUtf8Validation=false')).toEqual([{ a: '\ufffd' }]);
});
