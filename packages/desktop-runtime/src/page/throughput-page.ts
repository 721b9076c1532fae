// Sends bytes to the benchmark's server, by the runtime's messages and by a bare socket, and reports how long each took.
import { connect, remote } from '@gannet/ferrule-ipc';
import { throughputServiceName } from '../test-service';
import { createSocketChannel } from './socket-channel';

const rounds = 9;
const messages = 64;
const bytes = new Uint8Array(2 ** 20).fill(7);

const receiver = remote(connect(createSocketChannel('/ours')), throughputServiceName);

const bare = new WebSocket('/bare');
await new Promise(resolve => bare.addEventListener('open', resolve));
/**
 * Takes the next message for the reply, so only one send may be under way at a time.
 */
const sendBare = () =>
	new Promise(resolve => {
		bare.addEventListener('message', resolve, { once: true });
		bare.send(bytes);
	});

async function measure(send: () => Promise<unknown>) {
	const start = performance.now();
	// One after another: a measurement is the time of 64 round trips with 1 MiB sent in each.
	for (let i = 0; i < messages; i++) await send();
	return performance.now() - start;
}

const times = { ours: [] as number[], beside: [] as number[] };
// Both ways take turns, so that a machine that slows down meanwhile affects both.
for (let round = 0; round < rounds; round++) {
	times.beside.push(await measure(sendBare));
	times.ours.push(await measure(() => receiver.take(bytes)));
}
/**
 * Sorts the array in place; with 9 rounds the index is 9 >> 1 = 4, the fifth and middle value.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[rounds >> 1] as number;
await receiver.report({ ours: median(times.ours), beside: median(times.beside) });
