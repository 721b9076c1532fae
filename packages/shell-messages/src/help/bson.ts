import { makerPage } from '@gannet/gannet-build-settings';

const describe = (description: string, example?: string) => ({
	help: { description, ...(example && { link: makerPage('/docs/drivers/bson/'), example }), attributes: {} },
});

/** What scripts make values with. */
export const bsonHelp = {
	DBRef: describe(
		'The DBRef BSON Class',
		'new DBRef(collection: string, id: any, db: string [optional], fields: object [optional])',
	),
	MaxKey: describe('The MaxKey BSON Class', 'new MaxKey()'),
	MinKey: describe('The MinKey BSON Class', 'new MinKey()'),
	ObjectId: describe('The ObjectId BSON Class', 'new ObjectId(id: string|number [optional])'),
	BSONSymbol: describe('The BSONSymbol BSON Class', 'new BSONSymbol(value: string)'),
	BSONRegExp: describe('The BSONRegExp BSON Class', 'new BSONRegExp(pattern: string, options: string [optional])'),
	Timestamp: describe('The Timestamp BSON Class', 'new Timestamp({ t: number, i: number })'),
	Code: describe('The Code BSON Class', 'new Code(code: string|function, scope: object [optional])'),
	NumberDecimal: describe('A helper method that constructs a Decimal128 BSON Class', 'NumberDecimal(value: string)'),
	Decimal128: describe('The Decimal128 BSON Class', 'new Decimal128(value: string)'),
	NumberInt: describe('A helper method that constructs an Int32 BSON Class from a string', 'NumberInt(value: string)'),
	Int32: describe('The Int32 BSON Class', 'new Int32(value: string|number)'),
	Long: describe('The Long BSON Class', 'Long.fromString(value: string)'),
	Double: describe('The Double BSON Class', 'new Double(value: string|number)'),
	NumberLong: describe('A helper method that constructs a Long BSON Class from a string', 'NumberLong(value: string)'),
	Date: describe('The Date Class'),
	ISODate: describe('Helper method for creating dates using ISO'),
	BinData: describe(
		'A helper method that constructs a Binary BSON Class from base64 text',
		'BinData(subtype: number, data: string)',
	),
	Binary: describe('The Binary BSON Class', 'new Binary(bytes: array, subtype: number [optional])'),
	HexData: describe(
		'A helper method that constructs a Binary BSON Class from hexadecimal text',
		'HexData(subtype: number, data: string)',
	),
	UUID: describe('A helper method that constructs a Binary BSON Class with a UUID', 'UUID(id: string [optional])'),
	MD5: describe('A helper method that constructs a Binary BSON Class with an MD5 digest', 'MD5(digest: string)'),
	EJSON: describe('Helper methods for Extended JSON', 'EJSON.stringify(value: any)'),
	bsonsize: describe('Helper method to calculate BSON object size', 'bsonsize(document: object)'),
	Map: describe('The Map Class'),
};
