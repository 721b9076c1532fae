// Stands in for the driver: prints what a program asks it to do. The values are those of the program itself.
import { print } from '../print';

export * from '@gannet/bson';

export class VeltoClient {
	deletedCount = 0;

	constructor(uri) {
		this.calls = [['connect', uri]];
		const names = ['db', 'collection', 'find', 'aggregate', 'deleteMany', 'project', 'sort', 'collation', 'hint'];
		for (const name of [...names, 'limit', 'maxTimeMS'])
			this[name] = (...args) => {
				this.calls.push([name, ...args.map(print)]);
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
