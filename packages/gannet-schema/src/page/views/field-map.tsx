/*
 * Passes a field's points and query handler to the map, together with the shapes of the services'
 * current value.
 */
import { loadWhenDrawn } from '@gannet/gannet-components/page';
import type { FieldCondition } from '../charts/choices';
import type { Coordinates } from '../map/coordinates';
import { loadCoordinatesMap } from '../map/load-map';
import { schemaStore } from '../state/store';

/**
 * Made once for the module: a component created during rendering would mount afresh each time.
 */
const CoordinatesMap = loadWhenDrawn(loadCoordinatesMap);

/** The places of a field. */
export function FieldMap({ field, points, changeQuery }: FieldCondition & { points: readonly Coordinates[] }) {
	const { current } = schemaStore.useServices();
	return <CoordinatesMap field={field} points={points} shapes={current.shapes} changeQuery={changeQuery} />;
}
