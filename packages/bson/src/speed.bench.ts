/*
 * Builds 10,000 orders in memory and sets BSON's `serialize` and `deserialize` against JSON and
 * msgpackr on them. The orders are encoded in all three formats while the module loads, so that a
 * decoding run contains no encoding. Each `run` then hands `compare` two functions that go through
 * the same orders, one for each format.
 */
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { Packr } from 'msgpackr';
import { deserialize, ObjectId, serialize } from './index';

const words = 'Amberg Bolton Cadiz Dover Évora Faro Genoa Hull Ismir Jena'.split(' ');

/** Orders as a shop keeps them, once with BSON's own values and once with what JSON has for them. */
const orders = Array.from({ length: 10_000 }, (_, i) => {
	// A step that shares a factor with the ten words reaches fewer of them: for order 7, `pick(3)`
	// is word 21 % 10 = 1, Bolton, while `pick(5)` gives nothing but Amberg or Faro.
	const pick = (step: number) => words[(i * step) % words.length];
	const fields = {
		number: 100_000 + i,
		customer: {
			name: `${pick(3)} ${pick(7)}`,
			email: `customer${i}@example.com`,
			city: pick(1),
			newsletter: i % 3 === 0,
		},
		items: Array.from({ length: 1 + (i % 4) }, (_, k) => ({
			sku: `SKU-${i % 997}-${k}`,
			title: `${pick(k + 1)} deluxe`,
			quantity: k + 1,
			price: (i % 500) + 0.99,
		})),
		total: (i % 5000) * 1.07,
		tags: [pick(2), pick(5)],
		note: i % 5 ? null : `Please leave the parcel with the neighbours in ${pick(1)} when nobody opens the door.`,
	};
	const id = new ObjectId(i);
	const date = new Date(1.7e12 + i * 60_000);
	return { document: { _id: id, date, ...fields }, plain: { _id: id.hex, date: date.toISOString(), ...fields } };
});
const documents = orders.map(order => order.document);
const plain = orders.map(order => order.plain);

/**
 * Without records msgpackr writes the names of the fields into every order, as BSON and JSON do.
 */
const packr = new Packr({ useRecords: false });
const bytes = documents.map(document => serialize(document));
const texts = plain.map(document => JSON.stringify(document));
const packed = plain.map(document => packr.pack(document));

/**
 * Only prepares the loop, which runs when the returned function is called.
 */
const each =
	<Item>(items: Item[], use: (item: Item) => unknown) =>
	() => {
		for (const item of items) use(item);
	};
const decode = each(bytes, item => deserialize(item));
const encode = each(documents, item => serialize(item));
const encoder = new TextEncoder();

const [decoding, encoding] = ['10,000 documents from BSON', '10,000 documents to BSON'];
const aim = 2;

/** Measured in Node and, from a file below `page`, in Chromium. */
export const benchmarks: Benchmark[] = [
	{
		name: decoding,
		against: 'JSON.parse',
		aim,
		run: () =>
			compare(
				decode,
				each(texts, item => JSON.parse(item)),
			),
	},
	{
		name: decoding,
		against: 'msgpackr',
		aim,
		run: () =>
			compare(
				decode,
				each(packed, item => packr.unpack(item)),
			),
	},
	{
		name: encoding,
		against: 'JSON.stringify with TextEncoder',
		aim,
		// BSON ends as bytes, so the JSON text is turned into UTF-8 as well; otherwise the other
		// side would have a step less.
		run: () =>
			compare(
				encode,
				each(plain, item => encoder.encode(JSON.stringify(item))),
			),
	},
	{
		name: encoding,
		against: 'msgpackr',
		aim,
		run: () =>
			compare(
				encode,
				each(plain, item => packr.pack(item)),
			),
	},
	{
		name: '10,000 documents in one to BSON',
		against: 'JSON.stringify',
		aim,
		// One call with one large document, so the cost of starting a call hardly counts.
		run: () =>
			compare(
				() => serialize({ documents }),
				() => JSON.stringify({ documents: plain }),
			),
	},
];

/** The same one by one: each text or piece of bytes is a result of its own. */
export const oneByOne: Benchmark = {
	name: encoding,
	against: 'JSON.stringify',
	aim,
	run: () =>
		compare(
			encode,
			each(plain, item => JSON.stringify(item)),
		),
};

export default [...benchmarks, oneByOne];
