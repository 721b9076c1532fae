/*
 * Answers the greeting by which a client learns what kind of server it has reached and what that
 * server supports. The reply is put together from the state of the deployment and the connection,
 * with fields that depend on the topology and the version. Before that, the greeting may wait for
 * an election, and at the end the login helpers add their parts. The commands here may run before
 * login.
 */
import { type Document, Long, ObjectId } from '@gannet/bson';
import { CommandError } from '../errors';
import { toNumber } from '../query/numbers';
import { isAtLeast, wireVersionOf } from '../versions';
import { compressors, maxMessageSize } from '../wire';
import { type Command, type Commands, type Context, numberOr } from './context';
import { speculate, supportedMechanisms } from './login';

/** A client that knows how things are may ask to hear only of a change, or after a while. */
async function waitForNews({ topologyVersion, maxAwaitTimeMS }: Document, { deployment, operation }: Context) {
	// Only a client whose counter equals the present number of elections has to wait. With counter
	// 2 after 3 elections it has missed a change and is answered at once, as is one that sends no
	// topologyVersion.
	if (!topologyVersion || toNumber(topologyVersion.counter) !== deployment.elections) return;
	// The timer is unreferenced so that a waiting greeting doesn't keep the process alive.
	const timeIsUp = new Promise(resolve => setTimeout(resolve, numberOr(maxAwaitTimeMS, 0)).unref());
	await operation.wait(Promise.race([deployment.nextElection(), timeIsUp]));
}

/** The first of a set is the same everywhere, so a set that is made anew begins with old ones. */
const electionId = (elections: number) => new ObjectId(`7fffffff${(elections + 1).toString(16).padStart(16, '0')}`);

async function hello(command: Document, context: Context): Promise<Document> {
	const { deployment, connection } = context;
	const { topology, servers, primary, version } = deployment;
	const isLegacy = !('hello' in command);
	const knowsHello = isAtLeast(version, '4.4.2');
	// Versions before 4.4.2 refuse hello but still answer the older names, then without helloOk.
	// The check comes before the wait, so a refused client hears of it at once.
	if (!isLegacy && !knowsHello) throw new CommandError('CommandNotFound', "no such command: 'hello'");
	await waitForNews(command, context);
	const isPrimary = deployment.isWritable(connection.server);
	return {
		...(knowsHello && { helloOk: true }),
		[isLegacy ? 'ismaster' : 'isWritablePrimary']: isPrimary,
		...(topology === 'router' && { msg: 'isdbgrid' }),
		...(topology === 'replicaSet' && {
			setName: 'rs0',
			setVersion: 1,
			secondary: !isPrimary,
			hosts: servers.map(({ address }) => address),
			me: connection.server.address,
			...(primary && { primary: primary.address }),
			...(isPrimary && { electionId: electionId(deployment.elections) }),
			lastWrite: { opTime: { ts: deployment.clusterTime, t: 1 }, lastWriteDate: deployment.now() },
		}),
		maxBsonObjectSize: 16 * 1024 * 1024,
		maxMessageSizeBytes: maxMessageSize,
		maxWriteBatchSize: 100_000,
		localTime: deployment.now(),
		logicalSessionTimeoutMinutes: 30,
		connectionId: connection.id,
		...(isAtLeast(version, '4.4') && {
			topologyVersion: { processId: deployment.id, counter: Long.fromNumber(deployment.elections) },
		}),
		minWireVersion: 0,
		maxWireVersion: wireVersionOf(version),
		readOnly: false,
		...(Array.isArray(command.compression) && {
			compression: command.compression.filter(name => compressors.includes(name)),
		}),
		...supportedMechanisms(command.saslSupportedMechs, context),
		...(await speculate(command.speculativeAuthenticate, context)),
	};
}

/**
 * The three names share one command; which spelling was used is read from the key in the command
 * itself.
 */
const greeting: Command = { beforeLogin: true, run: hello };

export const handshake: Commands = {
	hello: greeting,
	ismaster: greeting,
	isMaster: greeting,
	ping: { beforeLogin: true, run: () => ({}) },
};
