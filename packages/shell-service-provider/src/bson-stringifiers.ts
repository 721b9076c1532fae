import type { Binary } from '@gannet/bson';
import { type BSONLibrary, bson } from './bson-library';

type Print = (value: unknown, options?: object) => string;
/** Called on a value by whoever prints objects. */
type Stringifier = (this: unknown, depth?: number, options?: object, print?: Print) => string;

const inspectHook = Symbol.for('nodejs.util.inspect.custom');
const listPlainly: Print = values => `[ ${Array.from(values as Iterable<number>).join(', ')} ]`;

/** The library's own text, without the "new " that the shell doesn't need. */
function withoutNew(name: Exclude<keyof BSONLibrary, 'EJSON' | 'calculateObjectSize'>): Stringifier {
	const inspect = bson[name].prototype.inspect as Stringifier;
	return function (...args) {
		return inspect.apply(this, args).replace(/^(\s*)new /, '$1');
	};
}

const stringifyBinary = withoutNew('Binary');

function stringifyVector(value: Binary, options: { maxArrayLength?: number } = {}, print = listPlainly) {
	const [type, padding] = value.bytes;
	const { maxArrayLength, ...rest } = options;
	const list = (values: ArrayLike<number>) => print(values, rest).replace(/^\s*\w+\(\d+\)\s*/, '');
	const { Int8, Float32, PackedBit } = bson.Binary.VECTOR_TYPE;
	if (type === Int8) return `Binary.fromInt8Array(new Int8Array(${list(value.toInt8Array())}))`;
	if (type === Float32) return `Binary.fromFloat32Array(new Float32Array(${list(value.toFloat32Array())}))`;
	if (type !== PackedBit) return undefined;
	return `Binary.fromPackedBits(new Uint8Array(${list(value.toPackedBits())})${padding ? `, ${padding}` : ''})`;
}

/** BSON values as code of the shell, by the names of their types. */
export const bsonStringifiers: Readonly<Record<string, Stringifier>> = {
	ObjectId: withoutNew('ObjectId'),
	ObjectID: withoutNew('ObjectId'),
	DBRef: withoutNew('DBRef'),
	MaxKey: withoutNew('MaxKey'),
	MinKey: withoutNew('MinKey'),
	Timestamp: withoutNew('Timestamp'),
	BSONSymbol: withoutNew('BSONSymbol'),
	Code: withoutNew('Code'),
	Decimal128: withoutNew('Decimal128'),
	Int32: withoutNew('Int32'),
	Long: withoutNew('Long'),
	Double: withoutNew('Double'),
	BSONRegExp: withoutNew('BSONRegExp'),
	Binary(depth, options, print) {
		const value = this as Binary;
		const hex = Array.from(value.bytes, byte => byte.toString(16).padStart(2, '0')).join('');
		const { SUBTYPE_VECTOR, SUBTYPE_MD5, SUBTYPE_UUID } = bson.Binary;
		const isUUID = value.subtype === SUBTYPE_UUID && hex.length === 32;
		if (value.subtype === SUBTYPE_MD5) return `MD5('${hex}')`;
		if (isUUID) return `UUID('${hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')}')`;
		const vector = value.subtype === SUBTYPE_VECTOR ? stringifyVector(value, options, print) : undefined;
		return vector ?? stringifyBinary.call(this, depth, options, print);
	},
};

/**
 * Makes the library print its values as code of the shell. That changes its classes for the whole process, so only a process
 * of a shell's own does it.
 */
export function makePrintableBson(library: Partial<BSONLibrary> = bson): void {
	for (const [name, stringify] of Object.entries(bsonStringifiers)) {
		const type = (library as Record<string, { prototype: object } | undefined>)[name];
		if (!type) continue;
		for (const member of ['inspect', inspectHook]) {
			Object.defineProperty(type.prototype, member, { value: stringify, writable: true, configurable: true });
		}
	}
}
