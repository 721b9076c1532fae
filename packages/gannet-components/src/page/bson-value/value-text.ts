import { Binary, BSONRegExp, Code, DBRef, Timestamp, toBase64, toHex, UUID } from '@gannet/bson';
import { plainText } from '@gannet/bson-type-checker';

const maxStringLength = 70;
const maxBinaryLength = 100;
const maxVectorItems = 100;

export const truncateText = (text: string, limit = maxStringLength) =>
	text.length > limit ? `${text.slice(0, limit)}…` : text;

export function dateText(value: unknown): string {
	const date = new Date(value as Date);
	return Number.isNaN(date.getTime()) ? plainText(value) : date.toISOString().replace('Z', '+00:00');
}

/** Eight digits are what a float holds for certain. */
const floatText = (value: number) =>
	value
		.toPrecision(8)
		.replace(/(\.\d*?)0+$/, '$1')
		.replace(/\.$/, '');

const listText = (items: Iterable<number | string>) => truncateText([...items].join(', '), maxBinaryLength);

/** The call that makes the vector again, if it is of a known kind. Only the items that may show are read. */
function vectorText({ bytes }: Binary): string | undefined {
	const start = (itemSize: number) =>
		new Binary(bytes.subarray(0, 2 + itemSize * maxVectorItems), Binary.SUBTYPE_VECTOR);
	const { Int8, Float32, PackedBit } = Binary.VECTOR_TYPE;
	if (bytes[0] === Int8) return `Binary.fromInt8Array(new Int8Array([${listText(start(1).toInt8Array())}]))`;
	if (bytes[0] === PackedBit) return `Binary.fromPackedBits(new Uint8Array([${listText(start(1).toPackedBits())}]))`;
	if (bytes[0] === Float32 && bytes.length % 4 === 2) {
		const items = Array.from(start(4).toFloat32Array(), floatText);
		return `Binary.fromFloat32Array(new Float32Array([${listText(items)}]))`;
	}
}

function binaryText(value: Binary): string {
	const { bytes, subtype } = value;
	if (value instanceof UUID) return `UUID('${value.toHexString()}')`;
	if (subtype === Binary.SUBTYPE_UUID) return `UUID('${truncateText(toHex(bytes.subarray(0, 64)), maxBinaryLength)}')`;
	const vector = subtype === Binary.SUBTYPE_VECTOR && vectorText(value);
	// A few more bytes than can show: they tell that there is more.
	const base64 = () => truncateText(toBase64(bytes.subarray(0, maxBinaryLength)), maxBinaryLength);
	return vector || `Binary.createFromBase64('${base64()}', ${subtype})`;
}

/** A value as the shell writes it. One that isn't of the type it is said to be, as a failed conversion leaves it, stays plain. */
export function valueText(type: string, value: unknown): string {
	if (value instanceof Binary) return binaryText(value);
	if (value instanceof BSONRegExp) return `/${value.pattern}/${value.options}`;
	if (value instanceof Code) return `Code('${value.code}'${value.scope ? `, ${JSON.stringify(value.scope)}` : ''})`;
	if (value instanceof Timestamp) return `Timestamp({ t: ${value.t}, i: ${value.i} })`;
	if (value instanceof DBRef) {
		const { collection, oid, db } = value;
		return `DBRef('${collection}', '${plainText(oid)}'${db ? `, '${db}'` : ''})`;
	}
	switch (type) {
		case 'Date':
			return dateText(value);
		case 'String':
			return `"${truncateText(plainText(value))}"`;
		case 'BSONSymbol':
			return `Symbol('${plainText(value)}')`;
		case 'MinKey':
		case 'MaxKey':
			return `${type}()`;
		case 'Array': {
			const { length } = value as ArrayLike<unknown>;
			return `Array (${length || 'empty'})`;
		}
		case 'Object':
			return 'Object';
		default:
			return plainText(value);
	}
}
