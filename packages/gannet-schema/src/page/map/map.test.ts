/*
 * Checks the two steps behind the maps: finding places among sampled values, and turning drawn
 * shapes into a filter. The first test sends documents through parseSchema, so detectCoordinates
 * gets types as the parser makes them. The second changes one map of shapes step by step, so its
 * expectations depend on the order of the calls.
 */
import { Double, Int32 } from '@gannet/bson';
import { parseSchema } from '@gannet/veltodb-schema';
import { expect, test } from 'vitest';
import { detectCoordinates } from './coordinates';
import { type DrawnShapes, toGeoFilter } from './geo-filter';

const point = (longitude: number, latitude: number, type = 'Point') => ({
	type,
	coordinates: [new Double(longitude), new Double(latitude)],
});

test.each<[name: string, values: unknown[], places: unknown]>([
	[
		'points of GeoJSON',
		[point(10, 20), point(-180, 90)],
		[
			[10, 20],
			[-180, 90],
		],
	],
	['other shapes among points', [point(10, 20), point(1, 2, 'LineString')], undefined],
	['pairs', [[new Int32(10), new Int32(20)]], [[10, 20]]],
	['a longitude beyond 180°', [[new Double(200), new Double(10)]], undefined],
	['a latitude beyond 90°', [[new Double(10), new Double(95)]], undefined],
	['lists of three', [[1, 2, 3].map(value => new Double(value))], undefined],
	['texts', [['1', '2']], undefined],
	['plain documents', [{ type: 'Point' }], undefined],
])('%s', async (_name, values, places) => {
	// Every value becomes the field x of a document of its own, so all of them are sampled under
	// one field.
	const { fields } = await parseSchema(values.map(x => ({ x })));
	expect(detectCoordinates(fields[0].types[0])).toEqual(places);
});

test('drawn shapes select what lies in any of them', () => {
	const shapes: DrawnShapes = new Map();
	expect(toGeoFilter(shapes)).toEqual({});
	shapes.set(7, { field: 'loc', shape: { center: { lat: 20, lng: 10 }, radius: 1609.344 } });
	const circle = { loc: { $geoWithin: { $centerSphere: [[10, 20], 1 / 3963.2] } } };
	expect(toGeoFilter(shapes)).toEqual(circle);
	// The same id replaces the circle, so there is still no $or. The longitude comes back by one
	// turn: -350 + 360 = 10.
	shapes.set(7, { field: 'loc', shape: { center: { lat: 20, lng: -350 }, radius: 1609.344 } });
	expect(toGeoFilter(shapes), 'drawn beside the world, where the map repeats it').toEqual(circle);
	const ring = [
		{ lat: 0, lng: 1 },
		{ lat: 2, lng: 3 },
		{ lat: 4, lng: 5 },
	];
	// Id 3 comes second in $or, since a Map goes by insertion and not by the size of its keys.
	shapes.set(3, { field: 'at', shape: { rings: [ring] } });
	// Longitude comes first, and the first position is repeated to close the ring.
	const coordinates = [[1, 0], [3, 2], [5, 4], [1, 0]]; // biome-ignore format: one ring
	const polygon = { at: { $geoWithin: { $geometry: { type: 'Polygon', coordinates: [coordinates] } } } };
	expect(toGeoFilter(shapes)).toEqual({ $or: [circle, polygon] });
});
