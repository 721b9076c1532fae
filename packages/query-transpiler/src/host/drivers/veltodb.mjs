// Stands in for the driver: prints what a program asks it to do. The values are those of the program itself.
import { print } from '../print';

export * from '@gannet/bson';

export class VeltoClient {
	deletedCount = 0;

	constructor(uri) {
		this.calls = [['connect', uri]];
		for (const name of ['db', 'collection', 'find', 'aggregate', 'deleteMany', 'project', 'sort', 'limit', 'maxTimeMS'])
			this[name] = argument => {
				this.calls.push([name, print(argument)]);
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
