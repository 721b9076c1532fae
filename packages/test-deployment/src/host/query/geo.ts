/*
 * Turns the shape given to `$geoWithin` into a test on values. `compileGeoTest` first compiles the
 * shape into an `Area`, a function that tells whether one position lies inside; the returned test
 * then collects the positions of a value and asks that area about them. Shapes and values are both
 * read through `positionsOf`, so the two sides accept the same notations. Unknown operators and
 * shapes are refused while compiling, before a value is tested.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { toNumber } from './numbers';
import { isDocument, isNumeric } from './values';

type Position = [x: number, y: number];
type Area = (position: Position) => boolean;

/** All positions of a GeoJSON value or of a plain pair of coordinates. */
export function positionsOf(value: unknown): Position[] {
	// Without a `coordinates` array the field values stand in their own order, so `{ lng: 5, lat:
	// 50 }` gives `[5, 50]` whatever the fields are called.
	if (isDocument(value))
		return positionsOf(Array.isArray(value.coordinates) ? value.coordinates : Object.values(value));
	if (!Array.isArray(value)) return [];
	const [x, y] = value;
	// Two leading numbers end the recursion, and whatever follows them is dropped: `[5, 50, 7]` is
	// one position. Other lists are flattened, and items that hold no pair add nothing.
	return isNumeric(x) && isNumeric(y) ? [[toNumber(x), toNumber(y)]] : value.flatMap(positionsOf);
}

/** Whether a line from the position to the right crosses the ring's edges an odd number of times. */
function isInRing(ring: Position[], [x, y]: Position): boolean {
	let isInside = false;
	for (const [index, [x1, y1]] of ring.entries()) {
		// For index 0 this is the last position, so a ring closes itself. If its first position is
		// repeated at the end, that edge has no length and crosses nothing.
		const [x2, y2] = ring.at(index - 1) as Position;
		// An edge counts only if its ends lie on different sides of `y`, which also keeps the
		// divisor from being 0. For the edge from (4, 0) to (4, 4) and the position (1, 2), the
		// crossing is at x = 4, right of 1, so the answer flips.
		if (y1 > y !== y2 > y && x < ((x2 - x1) * (y - y1)) / (y2 - y1) + x1) isInside = !isInside;
	}
	return isInside;
}

/** The first ring bounds the polygon, the others are holes in it. */
function polygon([outer = [], ...holes]: Position[][]): Area {
	return position => isInRing(outer, position) && !holes.some(hole => isInRing(hole, position));
}

function checkPositions(positions: readonly Position[]) {
	const outside = positions.find(([x, y]) => Math.abs(x) > 180 || Math.abs(y) > 90);
	if (!outside) return;
	const [x, y] = outside;
	throw new CommandError('BadValue', `Longitude/latitude is out of bounds, lng: ${x} lat: ${y}`);
}

/** Edges take the shorter way round the earth, also across its 180th meridian. */
function polygonOnEarth(coordinates: unknown[]): Area {
	const rings = coordinates.map(positionsOf);
	checkPositions(rings.flat());
	let last: number | undefined;
	const continued = rings.map(ring =>
		ring.map(([x, y]): Position => {
			// Picks the turn nearest to the previous longitude: after 170, -170 becomes 190, an
			// edge of 20 degrees instead of 340. `last` runs on from ring to ring, so holes land
			// on the same turn as the outer ring.
			last = x + 360 * Math.round(((last ?? x) - x) / 360);
			return [last, y];
		}),
	);
	const area = polygon(continued);
	// Continued longitudes can pass 180, so the position is also tried one turn to either side:
	// -175 is found as 185 between 170 and 190.
	return ([x, y]) => [x - 360, x, x + 360].some(turned => area([turned, y]));
}

/** In radians, on a sphere. */
function distance([x1, y1]: Position, [x2, y2]: Position): number {
	const radians = (degrees: number) => (degrees * Math.PI) / 180;
	const half = (degrees: number) => Math.sin(radians(degrees) / 2) ** 2;
	// The haversine formula. A full turn in longitude doesn't change its result, so the 180th
	// meridian needs no care here, and the radius of `$centerSphere` must be in radians too.
	return 2 * Math.asin(Math.sqrt(half(y2 - y1) + Math.cos(radians(y1)) * Math.cos(radians(y2)) * half(x2 - x1)));
}

function circle(argument: unknown, measure: (a: Position, b: Position) => number): Area {
	const [center, radius] = Array.isArray(argument) ? argument : [];
	const [middle] = positionsOf(center);
	if (!middle || !isNumeric(radius)) throw new CommandError('BadValue', 'a circle needs a center and a radius');
	return position => measure(middle, position) <= toNumber(radius);
}

function compileArea(shape: unknown): Area {
	// Only the first field of the shape counts. An empty document or another value gets the kind
	// '' and ends in the default case.
	const [[kind, argument] = ['', undefined]] = isDocument(shape) ? Object.entries(shape) : [];
	switch (kind) {
		case '$geometry': {
			const { type, coordinates } = argument as Document;
			if (type === 'Polygon') return polygonOnEarth(coordinates);
			if (type !== 'MultiPolygon')
				throw new CommandError('BadValue', `$geoWithin not supported with provided geometry: ${type}`);
			const areas: Area[] = coordinates.map(polygonOnEarth);
			return position => areas.some(area => area(position));
		}
		case '$centerSphere':
			// Only the center is checked. If there is none, the list is empty and `circle` throws
			// instead.
			checkPositions(positionsOf(argument).slice(0, 1));
			return circle(argument, distance);
		case '$center':
			return circle(argument, ([x1, y1], [x2, y2]) => Math.hypot(x2 - x1, y2 - y1));
		case '$polygon':
			return polygon([positionsOf(argument)]);
		case '$box': {
			const [[left, bottom], [right, top]] = positionsOf(argument) as [Position, Position];
			return ([x, y]) => x >= left && x <= right && y >= bottom && y <= top;
		}
		default:
			throw new CommandError('BadValue', `unknown geo specifier: ${kind}`);
	}
}

/** Edges count as straight lines between their coordinates, which is right for areas that a map shows whole. */
export function compileGeoTest(operator: string, shape: unknown): (value: unknown) => boolean {
	if (operator !== '$geoWithin')
		throw new CommandError(291, `error processing query: unable to find index for ${operator} query`);
	const area = compileArea(shape);
	return value => {
		const positions = positionsOf(value);
		// `every` is true for an empty list, so a value without positions has to be ruled out
		// first.
		return positions.length > 0 && positions.every(area);
	};
}
