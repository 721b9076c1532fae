import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { serialize } from '@gannet/bson';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { startDeployment } from './deployment';

const count = 2000;

async function open(port: number): Promise<Socket> {
	const socket = connect(port, '127.0.0.1').setNoDelay(true);
	await new Promise(resolve => socket.once('connect', resolve));
	return socket;
}

/** Sends the message once for each answer, one after the other. */
function exchange(socket: Socket, message: Buffer): Promise<void> {
	return new Promise(resolve => {
		let left = count;
		const onData = () => {
			if (--left) return socket.write(message);
			socket.off('data', onData);
			resolve();
		};
		socket.on('data', onData).write(message);
	});
}

function findMessage(command: object) {
	const body = serialize(command);
	const message = Buffer.concat([Buffer.alloc(21), body]);
	for (const [index, value] of [message.length, 1, 0, 2013, 0].entries()) message.writeInt32LE(value, index * 4);
	return message;
}

/** Answers every request with the same bytes. */
async function startEcho(answer: Buffer): Promise<Server> {
	const server = createServer(socket => socket.setNoDelay(true).on('data', () => socket.write(answer)));
	await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
	return server;
}

async function compareFinds() {
	const deployment = await startDeployment();
	const documents = Array.from({ length: 1000 }, (_, _id) => ({ _id, name: `Item ${_id}`, price: _id / 4 }));
	await deployment.run('test', { insert: 'c', documents });
	const message = findMessage({ find: 'c', filter: { _id: 500 }, limit: 1, $db: 'test' });
	const echo = await startEcho(Buffer.alloc(250));
	const client = await open(Number(deployment.servers[0]?.address.split(':')[1]));
	const bare = await open((echo.address() as AddressInfo).port);
	try {
		return await compare(
			() => exchange(client, message),
			() => exchange(bare, message),
		);
	} finally {
		for (const socket of [client, bare]) socket.destroy();
		echo.close();
		await deployment.close();
	}
}

/** A bare exchange takes some 25 µs of an idle machine, and 10,000 finds a second leave 100 µs for each. */
export default [
	{
		name: 'answer 2,000 small finds',
		against: 'as many bytes from a server that does nothing',
		aim: 4,
		run: compareFinds,
	},
] satisfies Benchmark[];
