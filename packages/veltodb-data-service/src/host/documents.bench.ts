import { deserialize, ObjectId, serialize } from '@gannet/bson';
import { connect, createChannelPair, remote, serve } from '@gannet/ferrule-ipc';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { type DataServiceHost, dataServiceHostName } from '../protocol';
import { RemoteDataService } from '../remote-data-service';
import { streamDocuments } from './pieces';

const documents = Array.from({ length: 25 }, (_, index) =>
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

async function measure() {
	const { ends } = createChannelPair();
	const read = async (take: (document: Uint8Array) => Promise<void> | undefined) => {
		for (const document of documents) await take(document);
	};
	const host: Partial<DataServiceHost> = { run: () => streamDocuments(read) };
	serve(connect(ends[0]), dataServiceHostName, host as DataServiceHost);
	const dataServiceHost = remote(connect(ends[1]), dataServiceHostName);
	const connectionOptions = { connectionString: 'veltodb://localhost' };
	const dataService = new RemoteDataService(0, connectionOptions, {}, dataServiceHost, new Map());
	return compare(
		async () => {
			for (let times = 0; times < 1000; times++) await dataService.find('shop.orders', {});
		},
		() => {
			for (let times = 0; times < 1000; times++) for (const document of documents) deserialize(document);
		},
	);
}

export default [
	{
		name: 'data service: 25 documents from the driver’s reply to the page’s objects, socket aside (ms for 1000)',
		against: 'decoding the same bytes in the host',
		aim: 2,
		run: measure,
	},
] satisfies Benchmark[];
