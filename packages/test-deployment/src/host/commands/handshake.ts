import type { Document } from '@gannet/bson';
import { wireVersionOf } from '../versions';
import { compressors, maxMessageSize } from '../wire';
import type { Command, Commands, Context } from './context';
import { speculate, supportedMechanisms } from './login';

async function hello(command: Document, context: Context): Promise<Document> {
	const { deployment, connection } = context;
	const { topology, servers, primary, version } = deployment;
	const isPrimary = connection.server === primary;
	const isLegacy = !('hello' in command);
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
			...(primary && { primary: primary.address }),
			...(isPrimary && { electionId: deployment.id }),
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
		...(Array.isArray(command.compression) && {
			compression: command.compression.filter(name => compressors.includes(name)),
		}),
		...supportedMechanisms(command.saslSupportedMechs, context),
		...(await speculate(command.speculativeAuthenticate, context)),
	};
}

const greeting: Command = { beforeLogin: true, run: hello };

export const handshake: Commands = {
	hello: greeting,
	ismaster: greeting,
	isMaster: greeting,
	ping: { beforeLogin: true, run: () => ({}) },
};
