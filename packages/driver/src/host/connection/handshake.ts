import type { Document } from '@gannet/bson';
import { VeltoCompatibilityError } from '../../errors';
import type { AuthContext } from '../auth/auth-provider';
import type { AuthMechanism, VeltoCredentials } from '../auth/credentials';
import type { VeltoClientAuthProviders } from '../auth/providers';
import type { ClientOptions, ServerApi } from '../client-options';
import { LEGACY_HELLO_COMMAND } from '../command-events';
import type { HostAddress } from '../host-address';
import { availableCompressors, type CompressorName } from '../wire/compression';
import { MIN_SUPPORTED_SERVER_VERSION, MIN_SUPPORTED_WIRE_VERSION } from '../wire/constants';
import type { Connection } from './connection';
import { readGreeting } from './greeting';

export const apiFields = (serverApi: ServerApi | undefined): Document => {
	if (!serverApi) return {};
	const { version, strict, deprecationErrors } = serverApi;
	return {
		apiVersion: version,
		...(strict !== undefined && { apiStrict: strict }),
		...(deprecationErrors !== undefined && { apiDeprecationErrors: deprecationErrors }),
	};
};

/** The first command on every connection, without which the server wouldn't know who speaks. */
function firstHello(options: ClientOptions): { command: Document; asQuery: boolean } {
	const { serverApi, loadBalanced, metadata, compressors } = options;
	// a server of any age understands the old form; who asks for an API version or a load balancer needs a new one anyway
	const isNew = serverApi !== undefined || loadBalanced === true;
	const command = {
		...(isNew ? { hello: 1 } : { [LEGACY_HELLO_COMMAND]: 1 }),
		helloOk: true,
		client: metadata,
		compression: compressors.filter(name => availableCompressors.includes(name)),
		...(loadBalanced && { loadBalanced: true }),
		...apiFields(serverApi),
	};
	return { command, asQuery: !isNew };
}

/** Who leaves the mechanism open takes the best that the server knows for the user. */
export function chooseMechanism({ mechanism }: VeltoCredentials, hello: Document): AuthMechanism {
	if (mechanism !== 'DEFAULT') return mechanism;
	return hello.saslSupportedMechs?.includes('SCRAM-SHA-256') ? 'SCRAM-SHA-256' : 'SCRAM-SHA-1';
}

/** Introduces a connection on which only the server's state is asked for. */
export async function introduce(connection: Connection, options: ClientOptions): Promise<Document> {
	const { command, asQuery } = firstHello(options);
	connection.hello = readGreeting(await connection.command('admin', command, { asQuery }));
	connection.throwIfClosed(); // by something that came right behind the greeting
	return connection.hello;
}

/** Makes a new connection ready for the client's commands: agrees on compression and signs in. */
export async function handshake(
	connection: Connection,
	hostAddress: HostAddress,
	options: ClientOptions,
	providers: VeltoClientAuthProviders,
): Promise<void> {
	const { credentials } = options;
	const { command, asQuery } = firstHello(options);
	const context: AuthContext = { connection, credentials, options: { hostAddress }, reauthenticating: false };
	let prepared: Document = command;
	// the login begins with the greeting, which saves a round trip if the guess is right
	const guessed = credentials?.mechanism === 'DEFAULT' ? 'SCRAM-SHA-256' : credentials?.mechanism;
	if (credentials && guessed) {
		const { mechanism, source, username } = credentials;
		if (mechanism === 'DEFAULT') prepared = { ...command, saslSupportedMechs: `${source}.${username}` };
		prepared = await providers.getOrCreateProvider(guessed, credentials).prepare(prepared, context);
	}
	const hello = readGreeting(await connection.command('admin', prepared, { asQuery }));
	connection.hello = hello;
	if ((hello.maxWireVersion ?? 0) < MIN_SUPPORTED_WIRE_VERSION) {
		throw new VeltoCompatibilityError(
			`The server at ${connection.address} is older than VeltoDB ${MIN_SUPPORTED_SERVER_VERSION}, the first version that this driver can speak to`,
		);
	}
	if (options.loadBalanced) {
		if (!hello.serviceId) {
			throw new VeltoCompatibilityError('The server doesn’t stand behind a load balancer');
		}
		connection.serviceId = hello.serviceId;
	}
	const agreedCompressor = (hello.compression as CompressorName[] | undefined)?.find(name =>
		command.compression.includes(name),
	);
	if (agreedCompressor) {
		connection.compression = { agreedCompressor, zlibCompressionLevel: options.zlibCompressionLevel };
	}
	if (!credentials || hello.arbiterOnly) return; // an arbiter keeps no users
	const mechanism = chooseMechanism(credentials, hello);
	if (mechanism === guessed) context.response = hello;
	await providers.getOrCreateProvider(mechanism, credentials).auth(context);
}
