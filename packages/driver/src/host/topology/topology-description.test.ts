/*
 * Feeds made-up hello answers to a TopologyDescription and checks what it concludes. The small
 * builders at the top make the answers, and each update returns a new description, so a test folds
 * a list of answers over a starting one and looks at the last result. The table covers how types
 * and members are discovered and how primaries replace each other. The two tests after it check
 * the wire version limits and which servers a read preference leaves from a finished description.
 */
import { type Document, ObjectId } from '@gannet/bson';
import { expect, test } from 'vitest';
import { ReadPreference } from '../../read-preference';
import type { TopologyType } from '../../topology-constants';
import { ServerDescription } from './server-description';
import { readPreferenceServerSelector } from './server-selection';
import { TopologyDescription } from './topology-description';

/**
 * With neither a set name nor a router's message this alone reads as a standalone. It has no
 * topologyVersion, so two such answers count as possibly one server.
 */
const wire = { ok: 1, minWireVersion: 0, maxWireVersion: 21 };
/**
 * The given fields come last and so override the defaults, as when a row shortens the list of
 * hosts.
 */
const member = (fields: Document) => ({ ...wire, setName: 'rs', hosts: ['a:1', 'b:1', 'c:1'], ...fields });
const primary = (fields = {}) =>
	member({ isWritablePrimary: true, setVersion: 1, electionId: new ObjectId(1), ...fields });
/**
 * A higher number gives a later election: after elected(5) a claim of elected(1) is outdated. As
 * maxWireVersion is 21, elections are compared before set versions.
 */
const elected = (election: number, fields = {}) => primary({ electionId: new ObjectId(election), ...fields });
const secondary = (fields = {}) => member({ secondary: true, ...fields });
const router = { ...wire, msg: 'isdbgrid' };

const start = (type: TopologyType, addresses: string[], setName?: string) =>
	new TopologyDescription(type, new Map(addresses.map(address => [address, new ServerDescription(address)])), setName);

/** Type and servers after each answer. */
function follow(topology: TopologyDescription, answers: [address: string, hello?: Document][]) {
	let current = topology;
	// An address without a hello gives a description of type Unknown, which stands for a failed
	// check.
	for (const [address, hello] of answers) current = current.update(new ServerDescription(address, hello));
	return {
		type: current.type,
		servers: Object.fromEntries([...current.servers].map(([key, { type }]) => [key, type])),
	};
}

// Each row has a title, the start, the answers in order, and the type and servers expected at the
// end. Order matters. In the row where the last primary names another, a:1 sets the newest
// election to 5, so the first claim of b:1 with election 1 is refused. Once a:1, the last accepted
// primary, names b:1, the same claim is accepted and the newest election falls back to 1; election
// 2 then counts as newer.
test.each<[string, TopologyDescription, [string, Document?][], TopologyType, Record<string, string>]>([
	['one server alone', start('Unknown', ['a:1']), [['a:1', wire]], 'Single', { 'a:1': 'Standalone' }],
	[
		'one of several that stands alone',
		start('Unknown', ['a:1', 'b:1']),
		[['a:1', wire]],
		'Unknown',
		{ 'b:1': 'Unknown' },
	],
	[
		'two names of a server that doesn’t name its process',
		start('Unknown', ['a:1', 'b:1']),
		[
			['a:1', wire],
			['b:1', wire],
		],
		'Single',
		{ 'b:1': 'Standalone' },
	],
	[
		'routers',
		start('Unknown', ['a:1', 'b:1']),
		[
			['a:1', router],
			['b:1', wire],
		],
		'Sharded',
		{ 'a:1': 'Veltos' },
	],
	[
		'members that the first one names',
		start('Unknown', ['b:1']),
		[
			['b:1', secondary()],
			['a:1', primary()],
		],
		'ReplicaSetWithPrimary',
		{ 'b:1': 'RSSecondary', 'a:1': 'RSPrimary', 'c:1': 'Unknown' },
	],
	[
		'a primary that has been replaced',
		start('ReplicaSetNoPrimary', ['a:1', 'b:1']),
		[
			['a:1', primary()],
			['b:1', primary({ electionId: new ObjectId(2) })],
			['a:1', primary()],
		],
		'ReplicaSetWithPrimary',
		{ 'a:1': 'Unknown', 'b:1': 'RSPrimary', 'c:1': 'Unknown' },
	],
	[
		'a set made anew, whose first primary is the old one’s last',
		start('ReplicaSetNoPrimary', ['a:1', 'b:1']),
		[['a:1', elected(5)], ['b:1', secondary()], ['a:1'], ['a:1', elected(1)]],
		'ReplicaSetWithPrimary',
		{ 'a:1': 'RSPrimary', 'b:1': 'RSSecondary', 'c:1': 'Unknown' },
	],
	[
		'a set made anew with another primary, which the last one names',
		start('ReplicaSetNoPrimary', ['a:1', 'b:1']),
		[
			['a:1', elected(5)],
			['b:1', elected(1)],
			['a:1', secondary({ primary: 'B:1' })],
			['b:1', elected(1)],
			['b:1', elected(2)],
		],
		'ReplicaSetWithPrimary',
		{ 'a:1': 'RSSecondary', 'b:1': 'RSPrimary', 'c:1': 'Unknown' },
	],
	[
		'a stale primary that comes back while the new one is gone',
		start('ReplicaSetNoPrimary', ['a:1', 'b:1']),
		[['a:1', elected(1)], ['b:1', elected(2)], ['b:1'], ['a:1', elected(1)], ['c:1', secondary({ primary: 'a:1' })]],
		'ReplicaSetNoPrimary',
		{ 'a:1': 'Unknown', 'b:1': 'Unknown', 'c:1': 'RSSecondary' },
	],
	[
		'a member that was emptied and made a set of its own',
		start('ReplicaSetNoPrimary', ['a:1', 'b:1']),
		[['a:1', elected(5)], ['b:1', secondary()], ['a:1'], ['a:1', elected(1, { hosts: ['a:1'] })]],
		'ReplicaSetNoPrimary',
		{ 'a:1': 'Unknown', 'b:1': 'RSSecondary', 'c:1': 'Unknown' },
	],
	[
		'the last host while its set is made anew',
		start('Unknown', ['a:1']),
		[
			['a:1', elected(5, { hosts: ['a:1'] })],
			['a:1', wire],
		],
		'ReplicaSetNoPrimary',
		{ 'a:1': 'Unknown' },
	],
	[
		'a member that the primary no longer names',
		start('ReplicaSetNoPrimary', ['a:1', 'd:1']),
		[
			['d:1', secondary({ hosts: ['d:1'] })],
			['a:1', primary()],
		],
		'ReplicaSetWithPrimary',
		{ 'a:1': 'RSPrimary', 'b:1': 'Unknown', 'c:1': 'Unknown' },
	],
	['another set', start('ReplicaSetNoPrimary', ['a:1'], 'own'), [['a:1', primary()]], 'ReplicaSetNoPrimary', {}],
	[
		'a primary that fails',
		start('Unknown', ['a:1']),
		[['a:1', primary({ hosts: ['a:1'] })], ['a:1']],
		'ReplicaSetNoPrimary',
		{ 'a:1': 'Unknown' },
	],
	['a direct connection', start('Single', ['b:1']), [['b:1', secondary()]], 'Single', { 'b:1': 'RSSecondary' }],
])('follows %s', (_, topology, answers, type, servers) => expect(follow(topology, answers)).toEqual({ type, servers }));

test('refuses servers that are too old or too new', () => {
	// The type Single without a set name keeps whatever the server answers, so only the version
	// check is at work here.
	const after = (hello: Document) => start('Single', ['a:1']).update(new ServerDescription('a:1', hello));
	expect(after({ ...wire, maxWireVersion: 7 }).compatibilityError?.message).toContain('4.2');
	// The lowest version of the server is what counts here: 26 lies above all that the driver
	// speaks.
	expect(after({ ...wire, minWireVersion: 26 }).compatibilityError?.message).toContain('8.0');
	expect(after(wire).compatibilityError).toBe(undefined);
});

test('reads where the read preference allows', () => {
	// One fixed moment for all write dates keeps the lag between members exact.
	const now = Date.now();
	// The longer list replaces the default of three hosts, so that d:1 is a member that the
	// primary names too.
	const known = (address: string, hello: Document, roundTripTime: number) =>
		new ServerDescription(address, { ...hello, hosts: ['a:1', 'b:1', 'c:1', 'd:1'] }, { roundTripTime });
	const written = (ago: number) => ({ lastWrite: { lastWriteDate: new Date(now - ago) } });
	let topology = start('ReplicaSetNoPrimary', ['a:1']);
	for (const server of [
		known('a:1', primary({ tags: { dc: 'ny' }, ...written(0) }), 5),
		known('b:1', secondary({ tags: { dc: 'ny' }, ...written(0) }), 10),
		known('c:1', secondary({ tags: { dc: 'sf' }, ...written(200_000) }), 12),
		known('d:1', secondary({ tags: { dc: 'sf' }, ...written(0) }), 90),
	]) {
		// The primary comes first and names the others, whose own answers then replace the Unknown
		// entries.
		topology = topology.update(server);
	}
	// Runs the selector on the servers of the finished topology and keeps the first letter of each
	// address, so 'a:1' becomes 'a'.
	const select = (...settings: ConstructorParameters<typeof ReadPreference>) =>
		readPreferenceServerSelector(new ReadPreference(...settings))([...topology.servers.values()], {
			topology,
			heartbeatFrequencyMS: 10_000,
			localThresholdMS: 15,
		}).map(({ address }) => address[0]);
	expect(select('primary')).toEqual(['a']);
	expect(select('primaryPreferred')).toEqual(['a']);
	// The latency window starts at the fastest server that is eligible: 10 + 15 = 25 ms lets in b
	// (10) and c (12) but not d (90).
	expect(select('secondary')).toEqual(['b', 'c']);
	// Here the primary is the fastest, so the window ends at 5 + 15 = 20 ms.
	expect(select('nearest')).toEqual(['a', 'b', 'c']);
	// Tag sets are tried in order. No server has 'la', so 'sf' decides between c and d, and d
	// falls outside 12 + 15 = 27 ms.
	expect(select('secondary', [{ dc: 'la' }, { dc: 'sf' }])).toEqual(['c']);
	expect(select('secondary', [{ dc: 'la' }])).toEqual([]);
	// An empty tag set matches any server, so the secondaries still serve when 'la' finds none.
	expect(select('secondaryPreferred', [{ dc: 'la' }, {}])).toEqual(['b', 'c']);
	// The last write of c is 200 s behind that of the primary, more than 120 s; d is fresh enough
	// but too slow.
	expect(select('secondary', undefined, { maxStalenessSeconds: 120 })).toEqual(['b']);
	expect(() => select('secondary', undefined, { maxStalenessSeconds: 10 })).toThrow('at least 90');
});
