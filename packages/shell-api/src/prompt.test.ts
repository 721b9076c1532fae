/*
 * Checks the default prompt against a table of connection details and topologies. A small builder
 * makes the topologies, and one test body runs for each row with the database name test.
 */
import type { ConnectExtraInfo, TopologyDescription } from '@gannet/shell-service-provider';
import { expect, test } from 'vitest';
import { makeDefaultPrompt } from './prompt';

/**
 * Servers are keyed host0, host1 and so on, and share the set name of the topology. Without server
 * types the map stays empty, which is enough for the types that the prompt judges by the topology
 * alone.
 */
const topology = (type: string, setName: string | null = null, ...servers: string[]): TopologyDescription => ({
	type,
	setName,
	servers: new Map(servers.map((type, index) => [`host${index}`, { type, setName }])),
});

// A row holds the extra info, the topology and the expected prompt. The row with two servers under
// Single shows that the direct part needs exactly one server.
test.each<[Partial<ConnectExtraInfo>, TopologyDescription | undefined, string]>([
	[{}, topology('Single', null, 'Standalone'), 'test> '],
	[{ is_enterprise: true }, topology('ReplicaSetWithPrimary', 'rs0'), 'Enterprise rs0 [primary] test> '],
	[{}, topology('ReplicaSetNoPrimary', 'rs0'), 'rs0 [secondary] test> '],
	[{}, topology('Single', 'rs0', 'RSSecondary'), 'rs0 [direct: secondary] test> '],
	[{}, topology('Single', null, 'Veltos'), '[direct: veltos] test> '],
	[{}, topology('Single', 'rs0', 'RSPrimary', 'RSPrimary'), 'rs0 test> '],
	[{}, topology('Sharded'), '[veltos] test> '],
	[{ is_skyloft: true, skyloft_version: '1' }, topology('Sharded'), 'Skyloft test> '],
	[{ is_skyloft: true, is_data_federation: true }, topology('LoadBalanced', 'rs0'), 'SkyloftDataFederation test> '],
	[{ is_stream: true }, undefined, 'SkyloftStreamProcessing> '],
])('%j on %j', (extraInfo, description, prompt) => {
	// The build info is empty, so Enterprise can come from the is_enterprise flag alone here.
	const info = { buildInfo: {}, extraInfo: extraInfo as ConnectExtraInfo };
	expect(makeDefaultPrompt(info, description, 'test')).toBe(prompt);
});
