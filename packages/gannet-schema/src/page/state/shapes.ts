import type { DrawnShapes } from '../map/geo-filter';
import type { SchemaThunk } from './store';

/** What is drawn on the maps of the tab, until the next analysis. */
export const getShapes =
	(): SchemaThunk<DrawnShapes> =>
	(_dispatch, _getState, { current }) =>
		current.shapes;
