import { BSONError } from './bson-error';
import { BSONValue } from './bson-value';
import { fromBase64, fromHex, toHex } from './text-encoding';

const hexForm = /^[\da-f]{24}$/i;

// Ids made here: the second, five bytes of this process, and a number that counts up from a random start.
const processBytes = toHex(crypto.getRandomValues(new Uint8Array(5)));
let counter = crypto.getRandomValues(new Uint32Array(1))[0] & 0xffffff;

const hexOf = (value: number, digits: number) => value.toString(16).padStart(digits, '0');

export class ObjectId extends BSONValue {
	readonly _bsontype = 'ObjectId';
	/** 24 lower-case digits. Text is quicker to make, compare and keep than twelve bytes in an array of their own. */
	readonly hex: string;

	/** A new id, or that of the digits, of the twelve bytes, or a new one made for a time in seconds since 1970. */
	constructor(id?: string | number | Uint8Array | ObjectId) {
		super();
		if (typeof id === 'string' && hexForm.test(id)) this.hex = id.toLowerCase();
		else if (id instanceof Uint8Array && id.length === 12) this.hex = toHex(id);
		else if (id instanceof ObjectId) this.hex = id.hex;
		else if (id === undefined || typeof id === 'number') this.hex = ObjectId.generate(id);
		else throw new BSONError('An ObjectId is 24 hexadecimal digits, 12 bytes or a whole number of seconds');
	}

	/** Only known to scripts: an id always keeps its digits. */
	static readonly cacheHexString = true;

	static isValid(id: unknown): boolean {
		try {
			return id !== undefined && Boolean(new ObjectId(id as string));
		} catch {
			return false;
		}
	}

	/** The digits of a new id. */
	static generate(seconds = Math.floor(Date.now() / 1000)): string {
		counter = (counter + 1) & 0xffffff;
		return hexOf(seconds >>> 0, 8) + processBytes + hexOf(counter, 6);
	}

	/** The smallest id of a second, to compare others with. */
	static createFromTime(seconds: number): ObjectId {
		return new ObjectId(`${hexOf(seconds >>> 0, 8)}0000000000000000`);
	}

	static createFromHexString(hex: string): ObjectId {
		return new ObjectId(fromHex(hex));
	}

	static createFromBase64(base64: string): ObjectId {
		return new ObjectId(fromBase64(base64));
	}

	/** When the id was made, to the second. */
	getTimestamp(): Date {
		return new Date(Number.parseInt(this.hex.slice(0, 8), 16) * 1000);
	}

	equals(other: unknown): boolean {
		return other instanceof ObjectId
			? other.hex === this.hex
			: typeof other === 'string' && other.toLowerCase() === this.hex;
	}

	toHexString(): string {
		return this.hex;
	}

	override toString(): string {
		return this.hex;
	}

	toJSON(): unknown {
		return { $oid: this.hex };
	}

	inspect(): string {
		return `new ObjectId("${this.hex}")`;
	}
}
