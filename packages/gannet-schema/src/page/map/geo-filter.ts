import type { Document } from '@gannet/bson';

type Place = { lat: number; lng: number };

/** What the user has drawn on a map. */
export type Shape = { center: Place /** Metres */; radius: number } | { rings: readonly (readonly Place[])[] };

/** What a filter asks for to find the documents in a shape. */
export type ShapeCondition = Document;

const metresInMile = 1609.344;
const milesInRadian = 3963.2;

export function toCondition(field: string, shape: Shape): ShapeCondition {
	if ('center' in shape) {
		const { center, radius } = shape;
		const $centerSphere = [[center.lng, center.lat], radius / metresInMile / milesInRadian];
		return { [field]: { $geoWithin: { $centerSphere } } };
	}
	const coordinates = shape.rings.map(ring => [...ring, ...ring.slice(0, 1)].map(({ lng, lat }) => [lng, lat]));
	return { [field]: { $geoWithin: { $geometry: { type: 'Polygon', coordinates } } } };
}

/** The filter for what lies in any of the shapes. */
export function toFilter(conditions: Iterable<ShapeCondition>): Document {
	const $or = [...conditions];
	return $or.length > 1 ? { $or } : ($or[0] ?? {});
}
