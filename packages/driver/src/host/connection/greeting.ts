import { type Document, ObjectId, Timestamp } from '@gannet/bson';

type Reader = (value: unknown) => unknown;

/** Names stand in the log, and no real one is longer. */
const isName = (value: unknown) => typeof value === 'string' && value.length <= 1000;
const text: Reader = value => (isName(value) ? value : undefined);
const texts: Reader = value => (Array.isArray(value) ? value.filter(isName) : undefined);
const id: Reader = value => (value instanceof ObjectId ? value : undefined);
const record = (isSound: (value: Document) => boolean) => (value: unknown) =>
	typeof value === 'object' && value !== null && isSound(value) ? value : undefined;
const number: Reader = value => {
	const isNumber = typeof value === 'number' || typeof value === 'bigint';
	return isNumber && value >= 0 ? Number(value) : undefined;
};
/** A limit of nothing would let no batch come to its end. */
const limit: Reader = value => number(value) || undefined;

const fields = new Map<string, Reader>([
	...['hosts', 'passives', 'arbiters', 'compression', 'saslSupportedMechs'].map(name => [name, texts] as const),
	...['msg', 'setName', 'me', 'primary'].map(name => [name, text] as const),
	...['minWireVersion', 'maxWireVersion', 'setVersion', 'logicalSessionTimeoutMinutes'].map(
		name => [name, number] as const,
	),
	...['maxBsonObjectSize', 'maxMessageSizeBytes', 'maxWriteBatchSize'].map(name => [name, limit] as const),
	...['electionId', 'serviceId'].map(name => [name, id] as const),
	['tags', record(() => true)],
	['lastWrite', record(({ lastWriteDate }) => lastWriteDate instanceof Date)],
	['$clusterTime', record(({ clusterTime }) => clusterTime instanceof Timestamp)],
	[
		'topologyVersion',
		record(({ processId, counter }) => processId instanceof ObjectId && /^\d+$/.test(String(counter))),
	],
]);

/**
 * A server's answer to `hello`, without the fields that hold something else than they should: what is built on them would
 * fail much later, where nobody thinks of the greeting.
 */
export function readGreeting(hello: Document): Document {
	const read = Object.entries(hello).map(([name, value]) => [name, (fields.get(name) ?? (() => value))(value)]);
	return Object.fromEntries(read.filter(([, value]) => value !== undefined));
}
