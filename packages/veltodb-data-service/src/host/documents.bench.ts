/*
 * Measures what it costs to bring documents from a host to the page, and how far the host reads
 * ahead meanwhile. A channel pair joins both ends in this process, and the host's reader is a loop
 * over documents serialized beforehand, so no server takes part. Two benchmarks time `find`
 * against plain decoding of the same bytes; the third compares counts of documents instead of
 * times.
 */
import { deserialize, ObjectId, serialize } from '@gannet/bson';
import { connect, createChannelPair, remote, serve } from '@gannet/ferrule-ipc';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { type DataServiceHost, dataServiceHostName } from '../protocol';
import { RemoteDataService } from '../remote-data-service';
import { streamDocuments } from './pieces';

const orders = Array.from({ length: 25 }, (_, index) =>
	serialize({
		_id: new ObjectId(),
		number: 100_000 + index,
		placed: new Date(1_700_000_000_000 + index),
		customer: { name: `Customer ${index}`, email: `customer${index}@example.com`, city: 'Lisbon', newsletter: true },
		items: [1, 2, 3].map(quantity => ({ sku: `SKU-${index}-${quantity}`, quantity, price: quantity + 0.99 })),
		total: index * 1.07,
		tags: ['new', 'gift'],
		note: 'Please leave the parcel with the neighbours when nobody opens the door.',
	}),
);

/** 10,000 documents of 10 kB. What is the same in all of them is there once. */
const createMany = () => {
	const parts = Array.from({ length: 100 }, (_, index) => ({ index, text: 'x'.repeat(56), size: 0.5 }));
	// `fill` puts the same buffer in all 10,000 places, so about 10 kB are held instead of 100 MB.
	// One document takes 10,124 bytes, just above the limit by which `countReadAhead` tells
	// messages with documents from small ones.
	return Array<Uint8Array>(10_000).fill(serialize({ _id: new ObjectId(), parts }));
};

/** The page's end of a host that reads these documents from its driver. */
function openPage(documents: readonly Uint8Array[]) {
	const { ends } = createChannelPair();
	let readCount = 0;
	const read = async (take: (document: Uint8Array) => Promise<void> | undefined) => {
		for (const document of documents) {
			// Counted before the handover, so a document whose `take` is still pending is
			// included. Awaiting `take` lets the receiver hold the loop back; without it the whole
			// array would be read at once.
			readCount++;
			await take(document);
		}
	};
	// Whatever is asked for, the answer is these documents, so the namespace and filter given to
	// `find` don't matter.
	const host: Partial<DataServiceHost> = { run: () => streamDocuments(read) };
	serve(connect(ends[0]), dataServiceHostName, host as DataServiceHost);
	const dataServiceHost = remote(connect(ends[1]), dataServiceHostName);
	const connectionOptions = { connectionString: 'veltodb://localhost' };
	const dataService = new RemoteDataService(0, connectionOptions, {}, dataServiceHost, new Map());
	return { dataService, channel: ends[1], getReadCount: () => readCount };
}

function measure(documents: readonly Uint8Array[], times: number, rounds?: number) {
	// Opened once, outside both timed functions, so the set-up doesn't count.
	const { dataService } = openPage(documents);
	return compare(
		async () => {
			for (let time = 0; time < times; time++) await dataService.find('shop.orders', {});
		},
		() => {
			for (let time = 0; time < times; time++) documents.map(document => deserialize(document));
		},
		rounds,
	);
}

/** How many documents the host has read when the first ones come to the page. */
async function countReadAhead(): Promise<number> {
	const { dataService, channel, getReadCount } = openPage(createMany());
	let count = 0;
	channel.onMessage(({ length }) => {
		// `||=` keeps the count of the first large message; later ones leave it alone.
		if (length > 10_000) count ||= getReadCount();
	});
	const found = await dataService.find('shop.orders', {});
	if (found.length !== 10_000 || count === 0) throw new Error('The documents have not come in pieces');
	return count;
}

export default [
	{
		name: 'data service: 25 documents from the driver’s reply to the page’s objects, socket aside (ms for 1000)',
		against: 'decoding the same bytes in the host',
		aim: 2,
		run: () => measure(orders, 1000),
	},
	{
		name: 'data service: 10,000 documents of 10 kB from the driver’s reply to the page’s objects, socket aside',
		against: 'decoding the same bytes in the host',
		aim: 1.5,
		run: () => measure(createMany(), 1, 5),
	},
	{
		name: 'data service: documents of 10,000 that are read before the first are sent',
		against: '10 MB of them',
		aim: 1,
		// 1000 documents of about 10 kB make up the 10 MB.
		run: async () => ({ ours: await countReadAhead(), beside: 1000 }),
	},
] satisfies Benchmark[];
