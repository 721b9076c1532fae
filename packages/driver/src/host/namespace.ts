import { SYSTEM_COMMAND_COLLECTION } from '../constants';
import { VeltoRuntimeError } from '../errors';

/** The full name of a collection, or of a database alone. */
export class VeltoDBNamespace {
	constructor(
		readonly db: string,
		readonly collection?: string,
	) {}

	static fromString(text: string): VeltoDBNamespace {
		const dot = text.indexOf('.');
		if (!text || dot === 0) throw new VeltoRuntimeError(`"${text}" is no namespace`);
		return dot === -1 ? new VeltoDBNamespace(text) : new VeltoDBNamespace(text.slice(0, dot), text.slice(dot + 1));
	}

	toString(): string {
		return this.collection ? `${this.db}.${this.collection}` : this.db;
	}

	withCollection(collection: string): VeltoDBNamespace {
		return new VeltoDBNamespace(this.db, collection);
	}
}

/** Where commands go that concern the whole deployment. */
export const adminCommands = new VeltoDBNamespace('admin', SYSTEM_COMMAND_COLLECTION);
