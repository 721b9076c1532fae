// Stands in for the driver: prints what a program asks it to do.
class Value {
	constructor(...args) {
		this.args = args;
	}
}

export class ObjectId extends Value {}
export class Long extends Value {}
export class Double extends Value {}
export class Decimal128 extends Value {}
export class BSONRegExp extends Value {}
export class BSONSymbol extends Value {}
export class Code extends Value {}
export class DBRef extends Value {}
export class MinKey extends Value {}
export class MaxKey extends Value {}
export class Timestamp extends Value {}
export class UUID extends Value {}

function plain(value) {
	if (value instanceof Date) return { $date: value.getTime() };
	if (value instanceof RegExp) return { $BSONRegExp: [value.source, value.flags].filter(Boolean) };
	if (value instanceof Long) return Number.isSafeInteger(Number(value.args[0])) ? Number(value.args[0]) : value.args[0];
	if (value instanceof Double) return value.args[0];
	if (value instanceof Value) return { [`$${value.constructor.name}`]: value.args.map(plain) };
	if (Array.isArray(value)) return value.map(plain);
	if (!value || typeof value !== 'object') return value;
	return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, plain(member)]));
}

export class VeltoClient {
	deletedCount = 0;

	constructor(uri) {
		this.calls = [['connect', uri]];
		for (const name of ['db', 'collection', 'find', 'aggregate', 'deleteMany', 'project', 'sort', 'limit', 'maxTimeMS'])
			this[name] = argument => {
				this.calls.push([name, plain(argument)]);
				return this;
			};
	}

	toArray() {
		return [];
	}

	close() {
		console.log(JSON.stringify(this.calls));
	}
}
