import { loadWhenDrawn } from '@gannet/gannet-components/page';
import type { FieldCondition } from '../charts/choices';
import type { Coordinates } from '../map/coordinates';
import { loadCoordinatesMap } from '../map/load-map';
import { getShapes } from '../state/shapes';
import { schemaStore } from '../state/store';

const CoordinatesMap = loadWhenDrawn(loadCoordinatesMap);

/** The places of a field. */
export function FieldMap({ field, points, changeQuery }: FieldCondition & { points: readonly Coordinates[] }) {
	const shapes = schemaStore.useDispatch()(getShapes());
	return <CoordinatesMap field={field} points={points} shapes={shapes} changeQuery={changeQuery} />;
}
