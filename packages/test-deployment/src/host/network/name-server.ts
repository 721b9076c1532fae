/*
 * Answers DNS queries over UDP on the loopback interface from a table of names. Each datagram goes
 * to answer, which reads the question, looks the name up and builds the reply from the query's own
 * header and question plus the records found. Nothing is kept between queries.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';

/** What is known of a name: servers with their ports, and texts. */
export type Names = Record<string, { srv?: [host: string, port: number][]; txt?: string[] }>;

const queryTypes = { 16: 'txt', 33: 'srv' } as const;

/** A server for the domain name system that knows a few names. */
export async function startNameServer(names: Names): Promise<{ address: string; close(): Promise<void> }> {
	const socket = createSocket('udp4');
	socket.on('message', (query, { address, port }) => socket.send(answer(query, names), port, address));
	// Port 0 lets the system choose, so the port is known only after 'listening'.
	socket.bind(0, '127.0.0.1');
	await once(socket, 'listening');
	return {
		address: `127.0.0.1:${socket.address().port}`,
		async close() {
			socket.close();
			await once(socket, 'close');
		},
	};
}

function answer(query: Buffer, names: Names): Buffer {
	const labels: string[] = [];
	let offset = 12;
	// A label is a length byte and its characters; a zero ends the name. The offset then rests on
	// that zero, with the type right behind it.
	for (let length = query.readUInt8(offset); length; length = query.readUInt8(offset)) {
		labels.push(query.toString('latin1', offset + 1, offset + 1 + length));
		offset += 1 + length;
	}
	const type = queryTypes[query.readUInt16BE(offset + 1) as keyof typeof queryTypes];
	// Lookup is in lower case, so the table's keys must be too.
	const known = names[labels.join('.').toLowerCase()];
	const records =
		type === 'srv'
			? known?.srv?.map(([host, port]) => Buffer.concat([numbers(0, 0, port), encodeName(host)]))
			: known?.txt?.map(encodeText);

	const header = Buffer.from(query.subarray(0, 12));
	header.writeUInt16BE(known ? 0x8180 : 0x8183, 2); // an answer, or "no such name"
	header.writeUInt16BE(records?.length ?? 0, 6);
	header.writeUInt16BE(0, 10);
	const question = query.subarray(12, offset + 5);
	// 0xc00c points back to offset 12, where the question's name starts. The question's last four
	// bytes repeat type and class, and 0, 60 is a lifetime of 60 seconds.
	const body = (records ?? []).map(data =>
		Buffer.concat([numbers(0xc00c), question.subarray(-4), numbers(0, 60, data.length), data]),
	);
	return Buffer.concat([header, question, ...body]);
}

const numbers = (...values: number[]) => Buffer.concat(values.map(value => Buffer.of(value >> 8, value & 255)));
const encodeText = (text: string) => Buffer.concat([Buffer.of(Buffer.byteLength(text)), Buffer.from(text)]);
const encodeName = (name: string) => Buffer.concat([...name.split('.').map(encodeText), Buffer.of(0)]);
