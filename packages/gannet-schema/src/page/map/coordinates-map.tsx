/*
 * Shows sampled places on a Leaflet map and turns circles and polygons drawn there into a filter.
 * One effect builds the map and its listeners, and its cleanup removes them. Drawn shapes live in
 * a Map that comes from outside, keyed by Leaflet's layer id, so they outlast the map and are
 * drawn again on the next one. Every change is first written to that Map and then reported,
 * because the filter is made from its content.
 */
import 'leaflet/dist/leaflet.css';
import 'leaflet-draw/dist/leaflet.draw.css';
import type { ChangeQuery } from '@gannet/collection-tab-contracts';
import { css, cx, Link, palette, useDarkMode } from '@gannet/gannet-components/page';
import L from 'leaflet';
import debounce from 'lodash/debounce';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { chartColors } from '../charts/chart';
import type { Coordinates } from './coordinates';
import { type DrawnShapes, type Shape, toGeoFilter } from './geo-filter';
import { findAttributions, tileAddresses } from './map-service';

interface CoordinatesMapProps {
	field: string;
	/**
	 * Longitude comes before latitude. A new array builds the map anew, so it should keep its
	 * identity between renders.
	 */
	points: readonly Coordinates[];
	/** What is drawn on all maps of the tab. Shapes of this map are added to it and taken out. */
	shapes: DrawnShapes;
	/** Missing where the filter can't name the field: then nothing can be drawn. */
	changeQuery?: ChangeQuery;
}

const { black, gray, white } = palette;
/**
 * The zIndex makes a stacking context, which keeps the high layers of Leaflet's panes and controls
 * from covering the page around them.
 */
const frameStyle = css({ position: 'relative', zIndex: 0 });
const mapStyle = css({
	height: 384,
	width: '100%',
	// The library's own grey is too light for its white text.
	'& .leaflet-draw-actions a': { backgroundColor: gray.dark2 },
});
/**
 * The second class in the selector outweighs the library's own rule for the background.
 */
const grounds = {
	light: css({ '&.leaflet-container': { background: gray.light2 } }),
	dark: css({ '&.leaflet-container': { background: gray.dark3 } }),
};
const attributionStyle = css({ marginTop: 2, fontSize: 11, lineHeight: '16px', textAlign: 'right' });
const attributionColors = { light: css({ color: black }), dark: css({ color: white }) };

/** Metres around a single place. */
const surroundings = 800;
/** Degrees by which a view without an extent is widened. */
const margin = 0.1;

/**
 * Needs at least one place. A single one gets a square 800 metres wide, 400 to each side. Several
 * places on the same spot have no extent to fit, so a corner to the north-west is added: 52.5,
 * 13.4 gets 52.6, 13.3.
 */
function findBounds(places: readonly L.LatLng[]): L.LatLngBounds {
	if (places.length === 1) return places[0].toBounds(surroundings);
	const bounds = L.latLngBounds([...places]);
	if (!bounds.getNorthEast().equals(bounds.getSouthWest())) return bounds;
	return bounds.extend([bounds.getNorth() + margin, bounds.getWest() - margin]);
}

function toShape(layer: L.Layer): Shape | undefined {
	if (layer instanceof L.Polygon) return { rings: layer.getLatLngs() as L.LatLng[][] };
	if (layer instanceof L.Circle) return { center: layer.getLatLng(), radius: layer.getRadius() };
}

const toLayer = (shape: Shape) =>
	'rings' in shape ? L.polygon(shape.rings.map(ring => [...ring])) : L.circle(shape.center, { radius: shape.radius });

/** Sampled places. A circle or polygon drawn on the map selects what lies inside. */
export function CoordinatesMap({ field, points, shapes, changeQuery }: CoordinatesMapProps) {
	const element = useRef<HTMLDivElement>(null);
	const tiles = useRef<L.TileLayer>(undefined);
	const [labels, setLabels] = useState<string[]>([]);
	const theme = useDarkMode() ? 'dark' : 'light';

	// An effect event sees the latest changeQuery without being a dependency of the effect. The
	// filter is made from the shapes of all fields, not just this one.
	const report = useEffectEvent(() => changeQuery?.('mergeGeoQuery', toGeoFilter(shapes)));
	const record = useEffectEvent((layer: L.Layer) => {
		const shape = toShape(layer);
		if (shape) shapes.set(L.stamp(layer), { field, shape });
	});
	/** What was drawn before the map left the screen. */
	const restore = useEffectEvent((drawn: L.FeatureGroup) => {
		// Loops over a copy, because each turn deletes an entry and adds one under the id of the
		// new layer. In the Map itself the loop would meet its own additions and not end.
		for (const [id, { field: shapeField, shape }] of [...shapes]) {
			if (shapeField !== field) continue;
			shapes.delete(id);
			const layer = toLayer(shape).addTo(drawn);
			record(layer);
		}
	});
	// The effect depends on this boolean and not on the function, so a new function in each render
	// doesn't rebuild the map.
	const canDraw = changeQuery !== undefined;

	useEffect(() => {
		if (!element.current) return;
		const map = L.map(element.current, {
			minZoom: 1,
			center: [0, 0],
			zoom: 1,
			attributionControl: false,
			preferCanvas: true,
		});
		tiles.current = L.tileLayer('').addTo(map);
		const drawn = new L.FeatureGroup().addTo(map);
		restore(drawn);
		if (canDraw) {
			// With the others switched off, polygon and circle remain, the two that toShape can
			// read. Only layers in the drawn group can be edited, so the sampled places stay as
			// they are.
			map.addControl(
				new L.Control.Draw({
					position: 'topright',
					draw: { rectangle: false, polyline: false, marker: false, circlemarker: false },
					edit: { featureGroup: drawn },
				}),
			);
		}
		map.on(L.Draw.Event.CREATED, ({ layer }) => {
			drawn.addLayer(layer);
			record(layer);
			report();
		});
		// An edited layer keeps its id, so recording it again overwrites its old shape.
		map.on(L.Draw.Event.EDITED, event => {
			(event as L.DrawEvents.Edited).layers.eachLayer(record);
			report();
		});
		map.on(L.Draw.Event.DELETED, event => {
			(event as L.DrawEvents.Deleted).layers.eachLayer(layer => shapes.delete(L.stamp(layer)));
			report();
		});

		const showAttribution = debounce(async () => {
			const view = map.getBounds();
			const box = { south: view.getSouth(), west: view.getWest(), north: view.getNorth(), east: view.getEast() };
			// A failure isn't told: without the service there are no pictures either. The next move asks again.
			await findAttributions(box, map.getZoom()).then(setLabels, () => {});
		}, 100);
		// Registered before the view is fitted to the places, so that this first move already asks
		// for the attributions.
		map.on('moveend', showAttribution);

		// Leaflet wants the latitude first: [13.4, 52.5] becomes latLng(52.5, 13.4). It throws on
		// NaN, so such points are dropped before.
		const places = points.filter(point => point.every(Number.isFinite)).map(([lng, lat]) => L.latLng(lat, lng));
		const marker = { radius: 5, weight: 1, fillOpacity: 0.6, color: chartColors.plain };
		for (const place of places) {
			// Leaflet reads a string as HTML; in an element's textContent the field's name appears
			// exactly as it is.
			const text = document.createElement('span');
			text.textContent = `${field}: [Lat = ${place.lat}, Long = ${place.lng}]`;
			L.circleMarker(place, marker)
				.bindPopup(text, { closeButton: false })
				.on('mouseover', ({ target }) => target.openPopup())
				.on('mouseout', ({ target }) => target.closePopup())
				.addTo(map);
		}
		if (places.length) map.fitBounds(findBounds(places), { animate: false });
		// Leaflet remembers the size of its container and has to be told when that changes.
		const observer = new ResizeObserver(() => map.invalidateSize({ animate: false }));
		observer.observe(element.current);
		return () => {
			observer.disconnect();
			showAttribution.cancel();
			map.remove();
		};
	}, [field, points, shapes, canDraw]);
	// A change of theme just swaps the pictures; position and zoom stay.
	useEffect(() => void tiles.current?.setUrl(tileAddresses[theme]), [theme]);

	return (
		<div className={frameStyle}>
			<div ref={element} className={cx(mapStyle, grounds[theme])} data-testid="coordinates-map" />
			<div className={cx(attributionStyle, attributionColors[theme])}>
				<Link href="https://leafletjs.com/" target="_blank" hideExternalIcon>
					Leaflet
				</Link>
				{` | © 1987-${new Date().getFullYear()} HERE${labels.map(label => `, ${label}`).join('')} | `}
				<Link href="https://legal.here.com/terms" target="_blank" hideExternalIcon>
					Terms of Use
				</Link>
			</div>
		</div>
	);
}
