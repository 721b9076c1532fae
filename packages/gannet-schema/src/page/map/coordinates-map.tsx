import type { ChangeQuery } from '@gannet/collection-tab-contracts';
import type { Coordinates } from './coordinates';

export interface CoordinatesMapProps {
	field: string;
	points: readonly Coordinates[];
	changeQuery?: ChangeQuery;
}

export const CoordinatesMap = (_props: CoordinatesMapProps) => null;
