/*
 * Fills a freshly started deployment with invented data: a shop, places on a map, monitoring data,
 * samples of the BSON types and the databases a server keeps for itself. Plain functions build
 * arrays of documents from a seeded number sequence and a fixed starting time, and
 * `startDemoDeployment` sends them through `deployment.run`, so no connection or login is
 * involved. Each generator starts a sequence of its own, so a change to one leaves the data of the
 * others as it was. Collections with options are created before they are filled, and indexes
 * follow the documents they cover.
 */
import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	Decimal128,
	type Document,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
	UUID,
} from '@gannet/bson';
import { type Deployment, type DeploymentOptions, startDeployment } from './deployment';

/**
 * Months count from 0, so this is 1 January 2026 in UTC. Generated times are offsets from it in
 * milliseconds, not from the current time, which keeps them equal from run to run.
 */
const start = Date.UTC(2026, 0, 1);
const minute = 60_000;
const day = 24 * 60 * minute;

/** Always the same numbers, so that every demonstration shows the same data. */
function createRandom(seed: number) {
	let state = seed;
	const next = () => {
		// `Math.imul` gives the low 32 bits as a signed number, and `>>> 0` wraps the sum into 0
		// to 2 ** 32 - 1, so the quotient is at least 0 and below 1. Seed 1 gives 1,015,568,748,
		// or about 0.236, which picks index 1 of the six colours: the first product is blue.
		state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
		return state / 2 ** 32;
	};
	// Each call moves the shared state on by one step. Adding, removing or reordering calls
	// therefore changes every later value drawn from the same generator.
	return {
		/** From `least` to below `limit`. */
		whole: (least: number, limit: number) => least + Math.floor(next() * (limit - least)),
		fraction: (least: number, limit: number) => least + next() * (limit - least),
		// A value listed twice is drawn twice as often. The list must not be empty: the cast would
		// hide an undefined result.
		pick: <T>(values: readonly T[]) => values[Math.floor(next() * values.length)] as T,
	};
}

/**
 * Builds the 24 hex digits of an ObjectId: eight for the seconds, ten that stay fixed and six for
 * the index. `idOf(start, 0)` gives 6955b900a1b2c3d4e5000000. The index keeps ids apart within the
 * same second, and must stay below 2 ** 24 to fit its six digits.
 */
const idOf = (time: number, index: number) =>
	new ObjectId(`${Math.floor(time / 1000).toString(16)}a1b2c3d4e5${index.toString(16).padStart(6, '0')}`);
const many = (count: number, make: (index: number) => Document) =>
	Array.from({ length: count }, (_, index) => make(index));
/**
 * Goes through text so that the decimal keeps exactly two places: 1250 cents become 12.50, not
 * 12.5.
 */
const price = (cents: number) => new Decimal128((cents / 100).toFixed(2));

const firstNames = [
	'Amina',
	'Bram',
	'Chiara',
	'Dmitri',
	'Elif',
	'Farid',
	'Greta',
	'Hugo',
	'Ines',
	'Jonas',
	'Keiko',
	'Liam',
	'Mira',
	'Noor',
	'Olga',
	'Pedro',
];
const lastNames = [
	'Ahlberg',
	'Bianchi',
	'Costa',
	'Dvořák',
	'Eriksen',
	'Fontaine',
	'Gruber',
	'Haddad',
	'Ito',
	'Jansen',
	'Kowalski',
	'Lindqvist',
	'Moreau',
	'Novak',
];
/**
 * Longitude stands before latitude, the order GeoJSON uses for coordinates.
 */
const cities: [name: string, country: string, longitude: number, latitude: number][] = [
	['Lisbon', 'PT', -9.14, 38.72],
	['Hamburg', 'DE', 9.99, 53.55],
	['Oslo', 'NO', 10.75, 59.91],
	['Kraków', 'PL', 19.94, 50.06],
	['Lyon', 'FR', 4.84, 45.76],
	['Nairobi', 'KE', 36.82, -1.29],
	['Osaka', 'JP', 135.5, 34.69],
	['Montréal', 'CA', -73.57, 45.5],
	['Valparaíso', 'CL', -71.62, -33.05],
	['Wellington', 'NZ', 174.78, -41.29],
];
const goods = [
	'Kettle',
	'Lamp',
	'Notebook',
	'Backpack',
	'Teapot',
	'Blanket',
	'Headphones',
	'Umbrella',
	'Vase',
	'Chair',
	'Clock',
	'Scarf',
];
const colours = ['amber', 'blue', 'cream', 'graphite', 'green', 'red'];

function makeShop() {
	const random = createRandom(1);
	const products = many(240, index => ({
		_id: `P-${1000 + index}`,
		name: `${random.pick(colours)} ${random.pick(goods).toLowerCase()}`,
		price: price(random.whole(300, 25_000)),
		stock: random.whole(0, 400),
		tags: [...new Set([random.pick(['home', 'travel', 'office']), random.pick(['new', 'sale', 'classic'])])],
		size: { width: random.whole(5, 90), height: random.whole(5, 120), unit: 'cm' },
	}));
	const customers = many(600, index => {
		const [first, last] = [random.pick(firstNames), random.pick(lastNames)];
		const [city, country] = random.pick(cities);
		return {
			_id: idOf(start - random.whole(1, 900) * day, index),
			name: { first, last },
			email: `${first}.${last}${index}@example.com`
				.toLowerCase()
				.normalize('NFD')
				.replaceAll(/[^\w.@]/g, ''),
			address: { city, country, postcode: String(random.whole(10_000, 99_999)) },
			newsletter: random.whole(0, 3) === 0,
			...(random.whole(0, 4) === 0 && { phone: `+00 555 ${random.whole(100_000, 999_999)}` }),
		};
	});
	const orders = many(5000, index => {
		// The random part is at most 49 minutes and the step is 52, so orders stay in order of
		// time: order 0 comes by minute 49, order 1 no earlier than minute 52.
		const placed = start + index * 52 * minute + random.whole(0, 50) * minute;
		const items = many(random.whole(1, 5), () => {
			// This `price` is the product's own and hides the function of that name inside the
			// callback only; the shipping cost below calls the function again.
			const { _id, price } = random.pick(products);
			return { product: _id, price, quantity: random.whole(1, 4) };
		});
		// Of seven entries three are "sent" and two are "paid", which sets how often each status
		// turns up.
		const status = random.pick(['open', 'paid', 'paid', 'sent', 'sent', 'sent', 'returned']);
		// Only returned orders have a `reason`, and theirs may be null, so the data holds both a
		// null and a missing field.
		return {
			_id: idOf(placed, index),
			number: 100_000 + index,
			customer: random.pick(customers)._id,
			placed: new Date(placed),
			status,
			items,
			shipping: { method: random.pick(['letter', 'parcel', 'courier']), cost: price(random.whole(0, 1500)) },
			...(status === 'returned' && { reason: random.pick(['too small', 'damaged', 'changed mind', null]) }),
		};
	});
	return { products, customers, orders };
}

const makePlaces = () => {
	const random = createRandom(2);
	return many(3000, index => {
		const [city, country, longitude, latitude] = random.pick(cities);
		// Scatters places around the city's centre, by up to 0.12 degrees of longitude and 0.08 of
		// latitude.
		const coordinates = [longitude + random.fraction(-0.12, 0.12), latitude + random.fraction(-0.08, 0.08)];
		return {
			_id: idOf(start, index),
			name: `${random.pick(['Café', 'Museum', 'Library', 'Garden', 'Harbour', 'Market', 'Theatre'])} ${random.pick(lastNames)}`,
			city,
			country,
			location: { type: 'Point', coordinates: coordinates.map(degrees => new Double(Number(degrees.toFixed(5)))) },
			rating: new Double(random.whole(20, 51) / 10),
			open: { from: random.whole(7, 11), until: random.whole(17, 24) },
		};
	});
};

const makeReadings = () => {
	const random = createRandom(3);
	// Ten readings in a row share one time, one for each sensor id, and the next ten come 15
	// minutes later. The sine and the noise keep temperatures between 11 and 25.
	return many(10_000, index => ({
		time: new Date(start + Math.floor(index / 10) * 15 * minute),
		sensor: { id: index % 10, room: ['cellar', 'hall', 'office', 'roof'][index % 4] },
		temperature: new Double(Number((18 + 6 * Math.sin(index / 960) + random.fraction(-1, 1)).toFixed(2))),
		humidity: random.whole(30, 70),
	}));
};

/**
 * Makes one portion of a longer series. `first` is the number of requests before it: it seeds the
 * sequence, so portions differ, and it carries ids and times on. With `first` at 1000 the portion
 * begins 20,000 seconds after `start`.
 */
const makeRequests = (first: number, count: number) => {
	const random = createRandom(first + 4);
	return many(count, place => {
		const index = first + place;
		const time = start + index * 20_000;
		return {
			_id: idOf(time, index),
			time: new Date(time),
			method: random.pick(['GET', 'GET', 'GET', 'POST', 'PUT', 'DELETE']),
			path: `/${random.pick(['orders', 'products', 'customers', 'search'])}/${random.whole(1, 5000)}`,
			status: random.pick([200, 200, 200, 200, 201, 304, 404, 500]),
			milliseconds: random.whole(1, 900),
			bytes: new Long(random.whole(120, 80_000)),
			agent: { name: random.pick(['web', 'app', 'script']), version: `${random.whole(1, 5)}.${random.whole(0, 10)}` },
		};
	});
};

/** One document for each type, and one that holds them all. */
function makeTypes(): Document[] {
	// The wrapper classes fix the BSON type where a plain number would leave it open, as with the
	// double 3. The long is 2 ** 53 + 1, which a JavaScript number can't hold, so it is given as a
	// bigint.
	const values: Document = {
		double: new Double(3.25),
		wholeDouble: new Double(3),
		notANumber: new Double(Number.NaN),
		string: 'A text with "quotes", ünïcödé and 🐦',
		object: { nested: { deeper: true }, empty: {} },
		array: [1, 'two', [3], { four: 4 }, null],
		binary: new Binary(Uint8Array.from({ length: 16 }, (_, index) => index * 16)),
		uuid: new UUID('0f0e0d0c-0b0a-4908-8706-050403020100'),
		vector: Binary.fromFloat32Array(Float32Array.of(0.5, -1, 2)),
		objectId: new ObjectId('65920080a1b2c3d4e5000001'),
		bool: true,
		date: new Date(start),
		dateBefore1970: new Date(-1),
		null: null,
		regex: new BSONRegExp('^gan+et$', 'i'),
		javascript: new Code('function () { return 1; }'),
		javascriptWithScope: new Code('function () { return x; }', { x: 1 }),
		symbol: new BSONSymbol('symbol'),
		int: new Int32(42),
		timestamp: new Timestamp({ t: Math.floor(start / 1000), i: 1 }),
		long: new Long(9007199254740993n),
		decimal: new Decimal128('1234567890.123456789012345678901234'),
		minKey: new MinKey(),
		maxKey: new MaxKey(),
		reference: { $ref: 'orders', $id: new ObjectId('65920080a1b2c3d4e5000000'), $db: 'shop' },
	};
	// Ids count from 1 in the order of the keys above, so a new entry in the middle shifts those
	// after it. The combined document has a text as its id and can't clash with them.
	const single = Object.entries(values).map(([type, value], index) => ({ _id: index + 1, type, value }));
	return [{ _id: 'all', ...values }, ...single];
}

/** A deployment with a few databases that look like real ones. */
export async function startDemoDeployment(options?: DeploymentOptions): Promise<Deployment> {
	const deployment = await startDeployment(options);
	const fill = async (database: string, collection: string, documents: Document[]) => {
		await deployment.run(database, { insert: collection, documents });
	};
	const index = (database: string, collection: string, ...indexes: Document[]) =>
		deployment.run(database, { createIndexes: collection, indexes });

	const { products, customers, orders } = makeShop();
	const required = ['name', 'email'];
	const email = { bsonType: 'string', pattern: '@', description: 'The address that orders are confirmed to' };
	// Comes before the customers are inserted, so that the validator is already in place for them.
	await deployment.run('shop', {
		create: 'customers',
		validator: { $jsonSchema: { bsonType: 'object', required, properties: { email } } },
	});
	await fill('shop', 'customers', customers);
	await fill('shop', 'products', products);
	await fill('shop', 'orders', orders);
	await index('shop', 'customers', { key: { email: 1 }, name: 'email_1', unique: true });
	await index(
		'shop',
		'orders',
		{ key: { customer: 1, placed: -1 }, name: 'customer_1_placed_-1' },
		{ key: { number: 1 }, name: 'number_1', unique: true },
	);
	await deployment.run('shop', {
		create: 'open_orders',
		viewOn: 'orders',
		pipeline: [{ $match: { status: 'open' } }, { $sort: { placed: 1 } }],
	});

	await fill('travel', 'places', makePlaces());
	await index(
		'travel',
		'places',
		{ key: { location: '2dsphere' }, name: 'location_2dsphere' },
		{ key: { city: 1 }, name: 'city_1' },
	);

	// `timeField` and `metaField` must name the fields that `makeReadings` writes.
	await deployment.run('monitoring', {
		create: 'readings',
		timeseries: { timeField: 'time', metaField: 'sensor', granularity: 'minutes' },
	});
	await fill('monitoring', 'readings', makeReadings());
	// The messages that follow are exactly as many as `max` allows.
	await deployment.run('monitoring', { create: 'last_messages', capped: true, size: 65_536, max: 100 });
	await fill(
		'monitoring',
		'last_messages',
		many(100, _id => ({ _id, text: `Message ${_id}` })),
	);
	// Sends the 100,000 requests in 100 inserts, so that only one portion has to be built and sent
	// at a time. The total must be a multiple of the portion, or the last one goes beyond it.
	const portion = 1000;
	for (let first = 0; first < 100_000; first += portion)
		await fill('monitoring', 'requests', makeRequests(first, portion));
	await index(
		'monitoring',
		'requests',
		{ key: { time: 1 }, name: 'time_1' },
		{ key: { status: 1, path: 1 }, name: 'status_1_path_1' },
	);

	await fill('examples', 'types', makeTypes());
	// What every server keeps for itself.
	await fill('admin', 'system.version', [{ _id: 'featureCompatibilityVersion', version: '7.0' }]);
	await fill('config', 'settings', [{ _id: 'balancer', stopped: false }]);
	// A refusal counts as having no configuration, and then the replica set's collections in
	// `local` are left out instead of the start failing.
	const { config } = await deployment.run('admin', { replSetGetConfig: 1 }).catch(() => ({ config: undefined }));
	if (config) {
		// `ts` and `wall` come from the same time, so the two entries below mark the log's
		// beginning at `start` and its end at the deployment's present time.
		const entryOf = (time: Date, msg: string) => ({
			ts: deployment.changes.timestampOf(time),
			wall: time,
			op: 'n',
			o: { msg },
		});
		await fill('local', 'system.replset', [config]);
		await deployment.run('local', { create: 'oplog.rs', capped: true, size: 990 * 2 ** 20 });
		await fill('local', 'oplog.rs', [entryOf(new Date(start), 'begins'), entryOf(deployment.now(), 'goes on')]);
	}
	await fill('local', 'startup_log', [{ _id: 'demo', startTime: new Date(start) }]);
	return deployment;
}
