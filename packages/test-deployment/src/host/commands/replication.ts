/*
 * Answers what a client may ask about the replica set, its status and its configuration, from the
 * state of the deployment alone: no member is contacted. Both commands first refuse any topology
 * but a replica set, then build a fresh document. Member ids are positions in the server list, so
 * a member has the same `_id` in both replies.
 */
import { type Document, Long } from '@gannet/bson';
import { CommandError } from '../errors';
import type { Commands, Context } from './context';

function requireReplicaSet({ deployment }: Context) {
	if (deployment.topology !== 'replicaSet')
		throw new CommandError('NoReplicationEnabled', 'not running with --replSet');
}

function status({ deployment, connection }: Context): Document {
	const { servers, primary } = deployment;
	const now = deployment.now();
	const optime = { ts: deployment.clusterTime, t: Long.fromNumber(1) };
	// Compared by identity: the primary must be the very object that stands in `servers`.
	const stateOf = (server: unknown) =>
		server === primary ? { state: 1, stateStr: 'PRIMARY' } : { state: 2, stateStr: 'SECONDARY' };
	// A majority is more than half: 3 servers give 1 + 1 = 2, and 4 give 3.
	return {
		set: 'rs0',
		date: now,
		myState: stateOf(connection.server).state,
		term: Long.fromNumber(1),
		heartbeatIntervalMillis: Long.fromNumber(2000),
		majorityVoteCount: Math.floor(servers.length / 2) + 1,
		votingMembersCount: servers.length,
		members: servers.map((server, _id) => ({
			_id,
			name: server.address,
			health: 1,
			...stateOf(server),
			uptime: Math.floor((now.getTime() - server.usage.startedAt) / 1000),
			optime,
			optimeDate: now,
			...(server === connection.server && { self: true }),
		})),
	};
}

const configOf = ({ servers }: Context['deployment']): Document => ({
	_id: 'rs0',
	version: 1,
	term: 1,
	members: servers.map(({ address }, _id) => ({ _id, host: address, arbiterOnly: false, priority: 1, votes: 1 })),
	protocolVersion: Long.fromNumber(1),
	settings: { heartbeatIntervalMillis: 2000, electionTimeoutMillis: 10_000 },
});

export const replication: Commands = {
	replSetGetStatus: {
		action: 'replSetGetStatus',
		on: 'cluster',
		run(_, context) {
			requireReplicaSet(context);
			return status(context);
		},
	},
	replSetGetConfig: {
		action: 'replSetGetConfig',
		on: 'cluster',
		run(_, context) {
			requireReplicaSet(context);
			return { config: configOf(context.deployment) };
		},
	},
};
