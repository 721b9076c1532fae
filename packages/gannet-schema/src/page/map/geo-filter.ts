import type { Document } from '@gannet/bson';

interface Place {
	lat: number;
	lng: number;
}

export type Shape = { center: Place /** Metres */; radius: number } | { rings: readonly (readonly Place[])[] };

/** What the user has drawn on the map of a field. */
interface DrawnShape {
	field: string;
	shape: Shape;
}

/** By the ids that the map has given them, in the order of drawing. */
export type DrawnShapes = Map<number, DrawnShape>;

/** A map shows the world several times side by side, and servers know it once. */
const toPosition = ({ lng, lat }: Place) => [Math.abs(lng) > 180 ? lng - 360 * Math.round(lng / 360) : lng, lat];

const metresInMile = 1609.344;
const milesInRadian = 3963.2;

function toCondition({ field, shape }: DrawnShape): Document {
	if ('center' in shape) {
		const { center, radius } = shape;
		const $centerSphere = [toPosition(center), radius / metresInMile / milesInRadian];
		return { [field]: { $geoWithin: { $centerSphere } } };
	}
	const coordinates = shape.rings.map(ring => [...ring, ...ring.slice(0, 1)].map(toPosition));
	return { [field]: { $geoWithin: { $geometry: { type: 'Polygon', coordinates } } } };
}

/** The filter for what lies in any of the shapes. */
export function toGeoFilter(shapes: DrawnShapes): Document {
	const $or = Array.from(shapes.values(), toCondition);
	return $or.length > 1 ? { $or } : ($or[0] ?? {});
}
