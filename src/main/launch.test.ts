import { expect, test } from 'vitest';
import { describeLaunch } from './launch';

const storage = { getLegacyConnections: async () => [{ name: 'Old' }] };
const broken = { getLegacyConnections: () => Promise.reject(new Error('unreadable')) };

test('a launch is described by what it was given, never by the values', async () => {
	const cli = { positionalArguments: ['veltodb://u:secret@host/'], maxTimeMS: 5 };
	const described = await describeLaunch(cli, { cli, global: {} }, storage);
	expect(described).toMatchObject({ launch_connection: 'string', maxTimeMS: 5, cli_args: true, global_config: false });
	expect(described.legacy_connections).toBe(true);
	expect(JSON.stringify(described)).not.toContain('secret');

	const global = { file: '/connections' };
	const other = await describeLaunch({ ...global, ...cli }, { global }, broken);
	expect(other).toMatchObject({ launch_connection: 'JSON_file', cli_args: false, global_config: true });
	expect(other.legacy_connections).toBe(false);
	expect((await describeLaunch({}, {}, storage)).launch_connection).toBe('none');
});
