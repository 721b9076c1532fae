/*
 * Signs users in, by a conversation of several steps or by the certificate of the connection.
 * saslStart picks a mechanism, whose function either finishes at once or leaves the next step in
 * connection.continueLogin, where saslContinue finds it. Both ways of signing in end in signIn,
 * which sets the connection's user. The greeting uses this code as well, to carry a first step and
 * to tell which mechanisms a user has.
 */
import { Binary, type Document, deserialize, serialize } from '@gannet/bson';
import { describeUser, type User } from '../access';
import { authenticationFailed, type ScramMechanism, scramMechanisms, startScram } from '../authentication';
import type { LoginStep } from '../connection';
import { CommandError } from '../errors';
import { acceptKerberos } from '../kerberos';
import type { Commands, Context } from './context';

/**
 * Takes the name separately, so that a mechanism can hand on the lookup before it knows who is
 * signing in. Name and database must both match: the same name in two databases means two users.
 */
const findUser =
	({ deployment }: Context, database: string) =>
	(name: string | undefined) =>
		deployment.users.find(user => user.name === name && describeUser(user).db === database);

/**
 * Fails without a user, so callers can pass on the result of a lookup as it is.
 */
const signIn = ({ connection }: Context, user: User | undefined): LoginStep => {
	if (!user) throw authenticationFailed();
	connection.user = user;
	return { done: true, payload: Buffer.alloc(0) };
};

type Mechanism = (payload: Buffer, context: Context, command: Document) => LoginStep | Promise<LoginStep>;

const scram: Mechanism = (payload, context, { mechanism, options }) => {
	const { connection, database } = context;
	const { user, challenge, finish } = startScram(
		mechanism as ScramMechanism,
		String(payload),
		findUser(context, database),
	);
	// The user is set only after finish has returned for the client's answer. With
	// skipEmptyExchange, the signature and the end of the login travel in one reply, two steps in
	// all; otherwise the client gets the signature first and sends a third message, which signs it
	// in.
	connection.continueLogin = answer => {
		const signature = Buffer.from(finish(String(answer)));
		if (options?.skipEmptyExchange) return { ...signIn(context, user), payload: signature };
		connection.continueLogin = () => signIn(context, user);
		return { done: false, payload: signature };
	};
	return { done: false, payload: Buffer.from(challenge) };
};

const plain: Mechanism = (payload, context) => {
	// The message has three parts with zero bytes between them, and the first is passed over:
	// \0ann\0secret gives the name ann and the password secret.
	const [, name, password] = String(payload).split('\0');
	const user = findUser(context, context.database)(name);
	return signIn(context, user?.password === password ? user : undefined);
};

/** Who comes without a token learns where to get one. */
const oidc: Mechanism = async (payload, context) => {
	const { identityProvider } = context.deployment;
	if (!identityProvider) throw new CommandError('AuthenticationFailed', 'The deployment has no identity provider');
	const { jwt } = deserialize(payload);
	// userOf is a function for use on this side, so it is taken out before the rest is sent to the
	// client.
	const { userOf, ...information } = identityProvider;
	if (jwt) return signIn(context, findUser(context, '$external')(await userOf(jwt)));
	// The answer goes through the same function again, which now looks for a token in it.
	context.connection.continueLogin = answer => oidc(Buffer.from(answer), context, {});
	return { done: false, payload: serialize(information) };
};

const kerberos: Mechanism = async (payload, context) => {
	const { connection, deployment } = context;
	if (!deployment.keyFile) throw new CommandError('AuthenticationFailed', 'The deployment has no keys for Kerberos');
	const { answer, offer, finish } = await acceptKerberos(deployment.keyFile, payload);
	// Two more messages follow the first. What the second says is not looked at, it only brings
	// the offer; the third holds the client's choice, from which finish gets the name to look up.
	connection.continueLogin = () => {
		connection.continueLogin = choice => signIn(context, findUser(context, '$external')(finish(Buffer.from(choice))));
		return { done: false, payload: offer() };
	};
	return { done: false, payload: answer };
};

const mechanisms: Record<string, Mechanism> = {
	GSSAPI: kerberos,
	'SCRAM-SHA-1': scram,
	'SCRAM-SHA-256': scram,
	PLAIN: plain,
	'VELTODB-OIDC': oidc,
};

/** Who sends text gets text. */
const bytesOf = (payload: unknown) =>
	payload instanceof Binary ? Buffer.from(payload.bytes) : Buffer.from(String(payload), 'base64');
/**
 * The number can be fixed, as a connection keeps just one next step and thus one conversation at a
 * time.
 */
const describeStep = ({ done, payload }: LoginStep, sent: unknown) => ({
	conversationId: 1,
	done,
	payload: typeof sent === 'string' ? Buffer.from(payload).toString('base64') : new Binary(payload),
});

async function start(command: Document, context: Context): Promise<Document> {
	const { mechanism, payload } = command;
	// Asks for own keys only, so that an inherited name such as constructor isn't taken for a
	// mechanism.
	if (!Object.hasOwn(mechanisms, mechanism))
		throw new CommandError(
			'AuthenticationFailed',
			`Received authentication for mechanism ${mechanism} which is unknown or not enabled`,
		);
	return describeStep(await (mechanisms[mechanism] as Mechanism)(bytesOf(payload), context, command), payload);
}

/** By the certificate of the connection. */
function authenticate({ mechanism, user }: Document, context: Context): Document {
	const { certified } = context.connection;
	// The name may be left out, but if given it must be the one in the certificate.
	if (mechanism !== 'VELTODB-X509' || (user && user !== certified)) throw authenticationFailed();
	signIn(context, findUser(context, '$external')(certified));
	return { dbname: '$external', user: certified };
}

/** The first step may travel with the greeting. Where it fails, the client tries again in the open. */
export async function speculate(first: Document | undefined, context: Context): Promise<Document> {
	if (!first) return {};
	try {
		// The login names its own database, which may differ from the one that the greeting was
		// sent to.
		const own = { ...context, database: first.db ?? context.database };
		return { speculativeAuthenticate: 'saslStart' in first ? await start(first, own) : authenticate(first, own) };
	} catch {
		return {};
	}
}

export function supportedMechanisms(name: unknown, context: Context): Document {
	if (typeof name !== 'string') return {};
	// Only the first dot separates, since user names may contain dots: admin.ann.b means the user
	// ann.b in admin. An unknown user gets the same empty list as one without a password.
	const [database = '', ...rest] = name.split('.');
	const isKnown = findUser(context, database)(rest.join('.'))?.password !== undefined;
	return { saslSupportedMechs: isKnown ? scramMechanisms : [] };
}

export const login: Commands = {
	saslStart: { beforeLogin: true, run: start },
	saslContinue: {
		beforeLogin: true,
		async run({ payload }, { connection }) {
			const { continueLogin } = connection;
			if (!continueLogin) throw new CommandError('ProtocolError', 'No SASL session state found');
			// Cleared before the step runs, so that each step serves once. Clearing it afterwards
			// would wipe out the next step, which the running one may just have set.
			connection.continueLogin = undefined;
			return describeStep(await continueLogin(bytesOf(payload)), payload);
		},
	},
	authenticate: { beforeLogin: true, run: authenticate },
	logout: {
		beforeLogin: true,
		run(_, { connection }) {
			connection.user = undefined;
			return {};
		},
	},
};
