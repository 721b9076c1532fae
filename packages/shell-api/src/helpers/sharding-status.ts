/*
 * Builds the sharding report from the `config` database, with a few questions to the server
 * itself. The version document is checked first, since without it there is nothing to report; then
 * come routers, settings and balancer, and finally the databases with their sharded collections.
 * Reads that don't depend on each other run side by side, as separate queries and not as one
 * snapshot. The `verbose` flag is handed down to the router and row listings, which otherwise
 * shorten what they show.
 */
import type { Document } from '@gannet/bson';
import { ShellApiErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import type { AggregationCursor, Cursor } from '../cursors';
import type { Database } from '../database/database';
import { addHiddenDataProperty, inspectHook } from '../framework/markers';
import { buildConfigChunksCollectionMatch, onlyShardedCollectionsInConfigFilter } from './sharding';

/** Routers tell the cluster every few seconds that they are there. */
const routerPatienceMS = 60_000;
/** As many chunks and zones of a collection as are shown unless somebody wants all. */
const shownRows = 20;

const yesOrNo = (value: unknown) => (value ? 'yes' : 'no');
/**
 * Gives a promise of a cursor, so that callers can add a limit in `then` or pass it straight to
 * `toArray`, which awaits it.
 */
const find = async (config: Database, collection: string, query: Document, sort: Document) =>
	(await config.getCollection(collection).find(query)).sort(sort);
const toArray = async (cursor: Promise<Cursor>) => (await cursor).toArray();

async function aggregate(config: Database, collection: string, pipeline: Document[]): Promise<Document[]> {
	return ((await config.getCollection(collection).aggregate(pipeline)) as AggregationCursor).toArray();
}

const findSetting = (config: Database, _id: string) => config.getCollection('settings').findOne({ _id });

/** What a cluster knows of itself, as users get to see it. */
export async function getPrintableShardStatus(config: Database, verbose: boolean): Promise<Document> {
	// The newest ping comes first, so a limit of one finds the router heard from last, or null
	// when there is none.
	const [version, shards, lastRouter] = await Promise.all([
		config
			.getCollection('version')
			.findOne({}, { minCompatibleVersion: 0, excluding: 0, upgradeId: 0, upgradeState: 0 }),
		toArray(find(config, 'shards', {}, { _id: 1 })),
		find(config, 'veltos', {}, { ping: -1 }).then(cursor => cursor.limit(1).tryNext()),
	]);
	// This has to precede the destructuring below, which would fail on null.
	if (!version) {
		throw new VeltoshInvalidInputError(
			'This db does not have sharding enabled. Be sure you are connecting to a veltos from the shell and not to a veltod.',
			ShellApiErrors.NotConnectedToVeltos,
		);
	}
	// `currentVersion` is kept out of the printed version, but it decides below whether the
	// balancer's history is read.
	const { currentVersion, ...shardingVersion } = version;
	const routers = await describeRouters(config, lastRouter, verbose);
	const [autosplit, automerge, balancer] = await Promise.all([
		findSetting(config, 'autosplit'),
		findSetting(config, 'automerge'),
		describeBalancer(config, Number(currentVersion ?? 0)),
	]);
	const [databases, collections, shardedDataDistribution] = await Promise.all([
		toArray(find(config, 'databases', {}, { _id: 1 })),
		toArray(find(config, 'collections', { ...onlyShardedCollectionsInConfigFilter }, { _id: 1 })),
		findDataDistribution(config),
	]);
	// Without an `autosplit` document the answer is yes, because `!autosplit` is true; a document
	// that lacks `enabled` gives no. The `automerge` section is left out altogether when it has no
	// document.
	return {
		shardingVersion,
		shards,
		...routers,
		autosplit: { 'Currently enabled': yesOrNo(autosplit?.enabled ?? !autosplit) },
		...(automerge && { automerge: { 'Currently enabled': yesOrNo(automerge.enabled) } }),
		balancer,
		shardedDataDistribution,
		databases: await describeDatabases(config, databases, collections, verbose),
	};
}

async function describeRouters(config: Database, last: Document | null, verbose: boolean): Promise<Document> {
	if (!last) return { 'most recently active veltoses': 'none' };
	const lastPing = Number(last.ping);
	const state = Date.now() - lastPing <= routerPatienceMS ? 'active' : 'most recently active';
	// The window is counted back from the last ping, not from now. If the last one came at
	// 12:00:00 yesterday, routers heard from after 11:59:00 that day are still listed, under the
	// key "most recently active".
	const isRecent = { ping: { $gt: new Date(lastPing - routerPatienceMS) } };
	const key = `${state} veltoses`;
	if (verbose) return { [key]: await toArray(find(config, 'veltos', isRecent, { ping: -1 })) };
	// Without `verbose` the routers are only counted by version, the most common version first.
	const versions = await aggregate(config, 'veltos', [
		{ $match: isRecent },
		{ $group: { _id: '$veltoVersion', num: { $sum: 1 } } },
		{ $sort: { num: -1 } },
	]);
	return { [key]: versions.map(({ _id, num }) => ({ [_id]: num })) };
}

async function describeBalancer(config: Database, currentVersion: number): Promise<Document> {
	const [balancer, isRunning, locks, history] = await Promise.all([
		findSetting(config, 'balancer'),
		isBalancerRunning(config),
		config
			.getCollection('locks')
			.find({ state: { $eq: 2 } })
			.then(cursor => cursor.toArray()),
		keepsHistory(config, currentVersion).then(keeps => (keeps ? describeHistory(config) : {})),
	]);
	const { activeWindow } = balancer ?? {};
	// A missing settings document means enabled, since nothing says `stopped`. Spreading 0 or
	// undefined adds no keys, so the window and the migrations appear just when there are some.
	return {
		'Currently enabled': yesOrNo(!balancer?.stopped),
		'Currently running': isRunning,
		...(activeWindow && {
			'Balancer active window is set between': `${activeWindow.start} and ${activeWindow.stop} server local time`,
		}),
		...(locks.length && {
			'Collections with active migrations': locks.map(({ _id, when }) => `${_id} started at ${when}`),
		}),
		...history,
	};
}

async function isBalancerRunning(config: Database): Promise<string> {
	try {
		// The `await` must stay inside the `try`: a refused command then gives "unknown" and
		// doesn't fail the whole report.
		return yesOrNo((await config.adminCommand({ balancerStatus: 1 })).inBalancerRound);
	} catch {
		return 'unknown';
	}
}

/** Whether the cluster writes down what its balancer does. */
async function keepsHistory(config: Database, currentVersion: number): Promise<boolean> {
	// Only version 5 needs a question to the server. A missing version arrives here as 0 and
	// counts as yes, 4 is a no and 6 a yes.
	if (currentVersion !== 5) return !currentVersion || currentVersion > 5;
	const [major, minor] = (await config.serverBuildInfo()).versionArray;
	return major === 2 && minor > 6;
}

async function describeHistory(config: Database): Promise<Document> {
	const rounds = await toArray(
		find(config, 'actionlog', { what: 'balancer.round' }, { time: -1 }).then(cursor => cursor.limit(5)),
	);
	const failed = rounds.filter(({ details }) => details?.errorOccured);
	// The rounds are sorted newest first and filtering keeps that order, so the first failure is
	// the latest.
	const [lastFailure] = failed;
	const yesterday = new Date();
	// On the first of a month this sets day 0, which `Date` turns into the last day of the month
	// before.
	yesterday.setDate(yesterday.getDate() - 1);
	return {
		'Failed balancer rounds in last 5 attempts': failed.length,
		...(lastFailure && {
			'Last reported error': lastFailure.details.errmsg,
			'Time of Reported error': lastFailure.time,
		}),
		'Migration Results for the last 24 hours': await describeMigrations(config, yesterday),
	};
}

async function describeMigrations(config: Database, since: Date): Promise<string | Document> {
	const began = { time: { $gt: since }, what: 'moveChunk.from' };
	// The two filters are complements: an entry with an error message, or with a note other than
	// "success" or none at all, is a failure. Failures without a message are named "aborted" and
	// are grouped by source and target shard as well.
	const [succeeded, failed] = await Promise.all([
		aggregate(config, 'changelog', [
			{ $match: { ...began, 'details.errmsg': { $exists: false }, 'details.note': 'success' } },
			{ $group: { _id: { msg: '$details.errmsg' }, count: { $sum: 1 } } },
			{ $project: { _id: { $ifNull: ['$_id.msg', 'Success'] }, count: '$count' } },
		]),
		aggregate(config, 'changelog', [
			{
				$match: { ...began, $or: [{ 'details.errmsg': { $exists: true } }, { 'details.note': { $ne: 'success' } }] },
			},
			{
				$group: {
					_id: { msg: '$details.errmsg', from: '$details.from', to: '$details.to' },
					count: { $sum: 1 },
				},
			},
			{
				$project: { _id: { $ifNull: ['$_id.msg', 'aborted'] }, from: '$_id.from', to: '$_id.to', count: '$count' },
			},
		]),
	]);
	// The count is the key of the result, so outcomes that happened equally often must share one
	// text. Three successes and three aborted moves from a to b give `3: "Success; Failed with
	// error 'aborted', from a to b"`.
	const texts = new Map<number, string[]>();
	const add = (count: unknown, text: string) => {
		// A `Map` compares objects by identity, so equal counts that arrive as BSON objects would
		// not meet under one key.
		const number = Number(count);
		texts.set(number, [...(texts.get(number) ?? []), text]);
	};
	for (const { count } of succeeded) add(count, 'Success');
	for (const { _id, from, to, count } of failed) add(count, `Failed with error '${_id}', from ${from} to ${to}`);
	if (!texts.size) return 'No recent migrations';
	return Object.fromEntries(Array.from(texts, ([count, lines]) => [count, lines.join('; ')]));
}

async function findDataDistribution(config: Database): Promise<Document[] | undefined> {
	try {
		const cursor = await config.getSiblingDB('admin').aggregate([{ $shardedDataDistribution: {} }]);
		// Awaited here so that an error while reading the cursor is caught too, not just one from
		// starting the aggregation.
		return await (cursor as AggregationCursor).toArray();
	} catch {
		return undefined; // older clusters can't tell
	}
}

/** Also databases that the cluster doesn't list although it has sharded their collections. */
async function describeDatabases(
	config: Database,
	listed: Document[],
	collections: Document[],
	verbose: boolean,
): Promise<Document[]> {
	const databases = new Map(listed.map(database => [String(database._id), database]));
	// Replaces whatever the list says of `config`, so it is shown once and even when it isn't
	// listed.
	databases.set('config', { _id: 'config', primary: 'config', partitioned: true });
	for (const { _id: namespace } of collections) {
		// Only the part before the first dot is the database: `shop.orders.old` belongs to `shop`.
		const [name] = namespace.split('.');
		if (!databases.has(name)) databases.set(name, { _id: name });
	}
	const sorted = [...databases].sort(([one], [other]) => one.localeCompare(other));
	return Promise.all(
		sorted.map(async ([name, database]) => {
			// The dot keeps `shop` from taking the collections of `shop2`.
			const own = collections.filter(({ _id }) => _id.startsWith(`${name}.`));
			// All collections of all databases are described at the same time, so the number of
			// simultaneous queries grows with the number of sharded collections.
			const described = own.map(async entry => [entry._id, await describeCollection(config, entry, verbose)]);
			return { database, collections: Object.fromEntries(await Promise.all(described)) };
		}),
	);
}

/** With the stored value beside it where that is something else than yes or no. */
const readFlag = (entry: Document, name: string, meaning: boolean) =>
	entry[name] === undefined || typeof entry[name] === 'boolean' ? meaning : [meaning, { [name]: entry[name] }];

async function describeCollection(config: Database, entry: Document, verbose: boolean): Promise<Document> {
	const match = buildConfigChunksCollectionMatch(entry);
	// Counts the chunks of each shard over the whole collection, also when the list of chunks
	// below is cut short.
	const chunkMetadata = await aggregate(config, 'chunks', [
		{ $match: match },
		{ $group: { _id: '$shard', cnt: { $sum: 1 } } },
		{ $project: { _id: 0, shard: '$_id', nChunks: '$cnt' } },
		{ $sort: { shard: 1 } },
	]);
	// `balancing` is the opposite of the stored `noBalance`: a missing field gives true,
	// `noBalance: true` gives false, and a stored 1 gives `[false, { noBalance: 1 }]`.
	return {
		shardKey: entry.key,
		unique: readFlag(entry, 'unique', Boolean(entry.unique)),
		balancing: readFlag(entry, 'noBalance', !entry.noBalance),
		chunkMetadata,
		chunks: await listRows(config, 'chunks', match, describeChunk, verbose),
		tags: await listRows(config, 'tags', { ns: entry._id }, ({ tag, min, max }) => ({ tag, min, max }), verbose),
	};
}

function describeChunk({ min, max, shard, lastmod, jumbo }: Document): Document {
	const row = { min, max, 'on shard': shard, 'last modified': lastmod, ...(jumbo && { jumbo: 'yes' }) };
	// on one line, however long
	const print = (_: number, options: object, inspect: (value: unknown, options: object) => string) =>
		inspect({ ...row }, { ...options, breakLength: Number.POSITIVE_INFINITY, compact: 3 });
	// The row keeps its fields for scripts; the one-line form is attached as a hook for display.
	return addHiddenDataProperty(row, inspectHook, print);
}

async function listRows(
	config: Database,
	collection: 'chunks' | 'tags',
	match: Document,
	describe: (row: Document) => Document,
	verbose: boolean,
): Promise<unknown[]> {
	const cursor = await find(config, collection, match, { min: 1 });
	// One row more than is shown tells whether there are others without counting them: 20 rows are
	// listed as they are, while 21 become the first 20, in order of `min`, and a note. The result
	// can therefore end in a string.
	const rows = await (verbose ? cursor : cursor.limit(shownRows + 1)).toArray();
	if (verbose || rows.length <= shownRows) return rows.map(describe);
	return [
		...rows.slice(0, shownRows).map(describe),
		`too many ${collection} to print, use verbose if you want to force print`,
	];
}
