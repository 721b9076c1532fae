/** Why bytes, a document or a text can't be read or written as BSON. */
export class BSONError extends Error {
	override readonly name = 'BSONError';
	/** Where in the bytes the fault lies. */
	declare readonly offset?: number;

	constructor(message: string, offset?: number) {
		super(offset === undefined ? message : `${message} (at byte ${offset})`);
		if (offset !== undefined) this.offset = offset;
	}
}
