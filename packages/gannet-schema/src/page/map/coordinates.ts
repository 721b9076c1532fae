import type { AnalyzedType } from '@gannet/veltodb-schema';

export type Coordinates = readonly [longitude: number, latitude: number];

const numberTypes = ['Number', 'Double', 'Int32', 'Decimal128'];

/** The places that sampled values stand for: points of GeoJSON, or pairs of longitude and latitude. */
export function detectCoordinates({ bsonType, fields = [], ...type }: AnalyzedType): Coordinates[] | undefined {
	if (bsonType === 'Array') return readPairs(type);
	if (bsonType !== 'Document') return;
	const [kind, coordinates] = ['type', 'coordinates'].map(name => fields.find(field => field.name === name)?.types);
	if (kind?.length !== 1 || coordinates?.length !== 1) return;
	const isPoint = kind[0].name === 'String' && kind[0].values?.every(value => value === 'Point');
	return isPoint && coordinates[0].name === 'Array' ? readPairs(coordinates[0]) : undefined;
}

/** The values of lists of two numbers stand in the order of the documents. */
function readPairs({ lengths = [], types = [] }: Pick<AnalyzedType, 'lengths' | 'types'>): Coordinates[] | undefined {
	const isPairs = lengths.every(length => length === 2) && types.length === 1 && numberTypes.includes(types[0].name);
	if (!isPairs) return;
	const numbers = (types[0].values ?? []).map(Number);
	const pairs = lengths.map((_, index): Coordinates => [numbers[2 * index], numbers[2 * index + 1]]);
	const isOnEarth = pairs.every(([longitude, latitude]) => Math.abs(longitude) <= 180 && Math.abs(latitude) <= 90);
	return isOnEarth ? pairs : undefined;
}

/** A type as a card shows it: with `isEnabled`, one that stands for places becomes "Coordinates". */
export function withCoordinates(type: AnalyzedType, isEnabled: boolean): AnalyzedType {
	const values = isEnabled ? detectCoordinates(type) : undefined;
	return values ? { ...type, name: 'Coordinates', values } : type;
}
