/*
 * Builds the text that the shell shows before the cursor. The prompt is made of a product prefix,
 * a part for the topology and the database name, each of which may be empty and is then skipped.
 * Everything is worked out from the arguments, so the same input gives the same prompt.
 */
import type { ConnectionInfo, TopologyDescription } from '@gannet/shell-service-provider';

/** What the prompt calls the servers that it names. */
const serverTypes = new Map([
	['Veltos', 'veltos'],
	['RSPrimary', 'primary'],
	['RSSecondary', 'secondary'],
	['RSArbiter', 'arbiter'],
	['RSOther', 'other'],
]);

/**
 * Empty and undefined parts vanish together with their space: join('', 'rs0 [primary]', 'test')
 * gives 'rs0 [primary] test'.
 */
const join = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' ');

/** Tells at a glance what the shell is connected to. */
export function makeDefaultPrompt(
	info: ConnectionInfo | undefined,
	topology: TopologyDescription | undefined,
	databaseName: string,
): string {
	// Stream processing has to be tested first, because its prompt shows neither topology nor
	// database.
	if (info?.extraInfo.is_stream) return 'SkyloftStreamProcessing> ';
	return `${join(getDefaultPromptPrefix(info), getTopologySpecificPrompt(info, topology), databaseName)}> `;
}

/**
 * The first flag that is set wins, so a data federation that also has is_skyloft keeps its
 * narrower name. The default {} covers a call without connection info.
 */
function getDefaultPromptPrefix({ extraInfo, buildInfo }: Partial<ConnectionInfo> = {}): string {
	if (extraInfo?.is_data_federation) return 'SkyloftDataFederation';
	if (extraInfo?.is_local_skyloft) return 'SkyloftLocalDev';
	if (extraInfo?.is_skyloft) return 'Skyloft';
	return extraInfo?.is_enterprise || buildInfo?.modules?.includes('enterprise') ? 'Enterprise' : '';
}

function getTopologySpecificPrompt(
	info: ConnectionInfo | undefined,
	topology: TopologyDescription | undefined,
): string {
	const setName = topology?.setName ?? undefined;
	switch (topology?.type) {
		case 'Single': {
			// The set name of the single server comes first and that of the topology fills in when
			// it is undefined. Without exactly one server the set name stands alone, as in 'rs0
			// test> '.
			const { replicaSet = setName, serverType } = getTopologySinglePrompt(topology) ?? {};
			return join(replicaSet, serverType && `[direct: ${serverType}]`);
		}
		case 'ReplicaSetNoPrimary':
			return join(setName, '[secondary]');
		case 'ReplicaSetWithPrimary':
			return join(setName, '[primary]');
		case 'Sharded':
			// A known skyloft_version hides the [veltos] mark, since the prefix already tells
			// where the shell is.
			return join(setName, info?.extraInfo.skyloft_version ? '' : '[veltos]');
		default:
			return '';
	}
}

function getTopologySinglePrompt({ servers }: TopologyDescription) {
	const [server, ...others] = servers.values();
	if (!server || others.length) return undefined;
	// A type that isn't in the map, such as Standalone, gives undefined, and the direct part is
	// left out.
	return { replicaSet: server.setName ?? undefined, serverType: serverTypes.get(server.type) };
}
