/*
 * Narrows a list of server descriptions to those an operation may run on; an empty result means
 * that none fits now. Selectors are built once from a read preference or a description, then
 * called with the candidates and a context. For replica set reads the path runs through staleness,
 * then tags, then round trip time. Staleness is judged against the whole topology in the context,
 * not just the candidates passed in.
 */
import { VeltoInvalidArgumentError } from '../../errors';
import type { ReadPreference, TagSet } from '../../read-preference';
import type { ServerDescription } from './server-description';
import type { TopologyDescription } from './topology-description';

interface SelectionContext {
	topology: TopologyDescription;
	heartbeatFrequencyMS: number;
	/** How much slower than the nearest a server may be. */
	localThresholdMS: number;
}

/** The servers that an operation may run on. */
export type ServerSelector = (servers: ServerDescription[], context: SelectionContext) => ServerDescription[];

const minimumStalenessSeconds = 90;
/** A primary that has nothing to write takes over an empty write this often. */
const idleWritePeriodMS = 10_000;

const writableServerSelector: ServerSelector = (servers, context) =>
	nearest(
		servers.filter(({ isWritable }) => isWritable),
		context,
	);

/**
 * Compares addresses, not objects, because each check of a server creates a new description.
 */
export const sameServerSelector =
	({ address }: ServerDescription): ServerSelector =>
	servers =>
		servers.filter(server => server.address === address && server.type !== 'Unknown');

/** For reads with a stage that writes: secondaries take them since 5.0. */
export function secondaryWritableServerSelector(readPreference: ReadPreference): ServerSelector {
	const selectReadable = readPreferenceServerSelector(readPreference);
	return (servers, context) => {
		const { commonWireVersion } = context.topology;
		// A common wire version of 12 sends the operation to a writable server, 13 follows the
		// read preference, and so does one that is missing or 0.
		return (commonWireVersion && commonWireVersion < 13 ? writableServerSelector : selectReadable)(servers, context);
	};
}

export function readPreferenceServerSelector(readPreference: ReadPreference): ServerSelector {
	const { mode } = readPreference;
	return (servers, context) => {
		const { type } = context.topology;
		// Mode, tags and staleness play no part here, so even a too small maxStalenessSeconds
		// passes without an error.
		if (type === 'Single' || type === 'LoadBalanced') return servers.filter(server => server.type !== 'Unknown');
		if (type === 'Sharded') {
			return nearest(
				servers.filter(server => server.type === 'Veltos'),
				context,
			);
		}
		checkStaleness(readPreference, context);
		const primary = servers.filter(server => server.type === 'RSPrimary');
		// The order matters: a tag set that only stale servers match must not win over the next
		// set, and a near server that doesn't fit must not set the bar for the others.
		const fitting = (candidates: ServerDescription[]) =>
			nearest(withTags(readPreference.tags, freshEnough(readPreference, candidates, context)), context);
		const secondaries = () => fitting(servers.filter(server => server.type === 'RSSecondary'));
		switch (mode) {
			case 'primary':
				return primary;
			case 'primaryPreferred':
				return primary.length ? primary : secondaries();
			case 'secondary':
				return secondaries();
			case 'secondaryPreferred': {
				const found = secondaries();
				// The primary as a fallback is tested for neither tags nor staleness; under
				// 'nearest' it does have to match the tags.
				return found.length ? found : primary;
			}
			case 'nearest':
				return fitting(servers.filter(server => server.type === 'RSPrimary' || server.type === 'RSSecondary'));
		}
	};
}

/** The first set of tags that any server has decides. */
function withTags(tagSets: readonly TagSet[] | undefined, servers: ServerDescription[]): ServerDescription[] {
	if (!tagSets?.length) return servers;
	for (const tags of tagSets) {
		// An empty tag set matches every server, so putting one last accepts whatever is left.
		const fitting = servers.filter(server =>
			Object.entries(tags).every(([name, value]) => Object.hasOwn(server.tags, name) && server.tags[name] === value),
		);
		if (fitting.length) return fitting;
	}
	return [];
}

function checkStaleness({ maxStalenessSeconds }: ReadPreference, { heartbeatFrequencyMS }: SelectionContext): void {
	if (maxStalenessSeconds === undefined) return;
	// A heartbeat of 10000 ms gives max(90, 20) = 90 seconds, one of 120000 ms gives 130.
	const smallest = Math.max(minimumStalenessSeconds, (heartbeatFrequencyMS + idleWritePeriodMS) / 1000);
	if (maxStalenessSeconds < smallest) {
		throw new VeltoInvalidArgumentError(`maxStalenessSeconds must be at least ${smallest} seconds`);
	}
}

/** Estimates how far each secondary lags behind the primary, or behind the newest secondary when there is none. */
function freshEnough(
	{ maxStalenessSeconds }: ReadPreference,
	servers: ServerDescription[],
	{ topology, heartbeatFrequencyMS }: SelectionContext,
): ServerDescription[] {
	if (maxStalenessSeconds === undefined) return servers;
	const all = [...topology.servers.values()];
	const primary = all.find(({ type }) => type === 'RSPrimary');
	const newestWrite = Math.max(
		...all.filter(({ type }) => type === 'RSSecondary').map(({ lastWriteDate }) => lastWriteDate),
	);
	return servers.filter(server => {
		if (server.type !== 'RSSecondary') return true;
		// The two fields count from different origins, which cancels out in the subtraction. With
		// 5000 - 1000 for the secondary and 6000 - 5000 for the primary, the lag is 3000 ms.
		const lag = primary
			? server.lastUpdateTime - server.lastWriteDate - (primary.lastUpdateTime - primary.lastWriteDate)
			: newestWrite - server.lastWriteDate;
		// The lag may grow by another heartbeat before the next check, so that is added.
		return lag + heartbeatFrequencyMS <= maxStalenessSeconds * 1000;
	});
}

function nearest(servers: ServerDescription[], { localThresholdMS }: SelectionContext): ServerDescription[] {
	if (servers.length < 2) return servers;
	// Round trips of 5, 12 and 30 ms with a threshold of 15 give a limit of 20, which keeps the
	// first two.
	const shortest = Math.min(...servers.map(({ roundTripTime }) => roundTripTime));
	return servers.filter(({ roundTripTime }) => roundTripTime <= shortest + localThresholdMS);
}
