/** The drawing tools add themselves to the map library, which has to be there before them. */
export async function loadCoordinatesMap() {
	await import('leaflet');
	await import('leaflet-draw');
	return (await import('./coordinates-map')).CoordinatesMap;
}
