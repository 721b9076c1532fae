/*
 * Shows the map with three fixed places and working drawing tools, for the gallery.
 */
import { loadWhenDrawn } from '@gannet/gannet-components/page';
import type { Coordinates } from './coordinates';
import { loadCoordinatesMap } from './load-map';

const CoordinatesMap = loadWhenDrawn(loadCoordinatesMap);

const places: Coordinates[] = [
	[13.4, 52.5],
	[2.35, 48.86],
	[-0.12, 51.5],
];
/**
 * Kept outside the story: another shapes object would make the map build itself anew.
 */
const shapes = new Map();
const changeQuery = () => {};

export default {
	'Places, and tools to draw around them': () => (
		<CoordinatesMap field="location" points={places} shapes={shapes} changeQuery={changeQuery} />
	),
};
