import { Binary, type Document, Int32 } from '@gannet/bson';
import type { User } from '../access';
import { authenticationFailed, type ScramMechanism, scramMechanisms, startScram } from '../authentication';
import { CommandError } from '../errors';
import { wireVersionOf } from '../versions';
import { maxMessageSize } from '../wire';
import type { Command, Commands, Context } from './context';

const findUser =
	({ deployment }: Context, database: string) =>
	(name: string) =>
		deployment.users.find(user => user.name === name && (user.db ?? 'admin') === database);

const mechanismsOf = (user: User | undefined) => (user?.password && user.db !== '$external' ? scramMechanisms : []);

function hello(command: Document, context: Context): Document {
	const { deployment, connection } = context;
	const { topology, servers, primary, version } = deployment;
	const isPrimary = connection.server === primary;
	const isLegacy = !('hello' in command);
	const [database, ...name] = String(command.saslSupportedMechs ?? '').split('.');
	return {
		helloOk: true,
		[isLegacy ? 'ismaster' : 'isWritablePrimary']: isPrimary,
		...(topology === 'router' && { msg: 'isdbgrid' }),
		...(topology === 'replicaSet' && {
			setName: 'rs0',
			setVersion: 1,
			secondary: !isPrimary,
			hosts: servers.map(({ address }) => address),
			me: connection.server.address,
			primary: primary?.address,
			electionId: isPrimary ? deployment.id : undefined,
			lastWrite: { opTime: { ts: deployment.clusterTime, t: 1 }, lastWriteDate: deployment.now() },
		}),
		maxBsonObjectSize: 16 * 1024 * 1024,
		maxMessageSizeBytes: maxMessageSize,
		maxWriteBatchSize: 100_000,
		localTime: deployment.now(),
		logicalSessionTimeoutMinutes: 30,
		connectionId: connection.id,
		minWireVersion: 0,
		maxWireVersion: wireVersionOf(version),
		readOnly: false,
		...(command.saslSupportedMechs && {
			saslSupportedMechs: mechanismsOf(findUser(context, database as string)(name.join('.'))),
		}),
		...speculate(command.speculativeAuthenticate, context),
	};
}

/** The first step of the login travels with the greeting. Where it fails, the client tries again in the open. */
function speculate(start: Document | undefined, context: Context): Document {
	if (!start || !('saslStart' in start)) return {};
	try {
		return { speculativeAuthenticate: startLogin(start, { ...context, database: start.db ?? context.database }) };
	} catch {
		return {};
	}
}

const textOf = (payload: unknown) =>
	payload instanceof Binary ? Buffer.from(payload.bytes).toString() : String(payload);
const payloadOf = (text: string) => new Binary(Buffer.from(text));

function startLogin(command: Document, context: Context): Document {
	const { connection, database } = context;
	const payload = textOf(command.payload);
	const id = 1;
	if (command.mechanism === 'PLAIN') {
		const [, name = '', password] = payload.split('\0');
		const user = findUser(context, database)(name);
		if (!user?.password || user.password !== password) throw authenticationFailed();
		connection.user = user;
		return { conversationId: id, done: true, payload: payloadOf('') };
	}
	if (!scramMechanisms.includes(command.mechanism))
		throw new CommandError('AuthenticationFailed', `Unsupported mechanism: ${command.mechanism}`);
	const { user, challenge, finish } = startScram(
		command.mechanism as ScramMechanism,
		payload,
		findUser(context, database),
	);
	connection.conversation = { id, user, finish, mayStopEarly: command.options?.skipEmptyExchange === true };
	return { conversationId: id, done: false, payload: payloadOf(challenge) };
}

function continueLogin(command: Document, { connection }: Context): Document {
	const { conversation } = connection;
	if (!conversation || Number(command.conversationId) !== conversation.id)
		throw new CommandError('ProtocolError', 'No SASL session state found');
	const { id, finish, mayStopEarly, user } = conversation;
	connection.conversation = undefined;
	const payload = finish ? finish(textOf(command.payload)) : '';
	const done = !finish || mayStopEarly;
	if (done) connection.user = user;
	else connection.conversation = { id, user, mayStopEarly };
	return { conversationId: new Int32(id), done, payload: payloadOf(payload) };
}

const greeting: Command = { beforeLogin: true, run: hello };

export const handshake: Commands = {
	hello: greeting,
	ismaster: greeting,
	isMaster: greeting,
	ping: { beforeLogin: true, run: () => ({}) },
	saslStart: { beforeLogin: true, run: startLogin },
	saslContinue: { beforeLogin: true, run: continueLogin },
	logout: {
		beforeLogin: true,
		run(_, { connection }) {
			connection.user = undefined;
			return {};
		},
	},
};
